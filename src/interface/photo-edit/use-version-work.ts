import { computed, type Ref, shallowReactive } from 'vue'
import type { PhotoEditHistory, PhotoEditVersion } from '#shared/photo-edit/photo-edit-history.ts'
import {
  type PhotoEditFrame,
  type PhotoEditRegion,
  typedPhotoEditRegions,
} from '#shared/photo-edit/photo-edit.ts'
import { defaultShaderParams, SHADER_EFFECTS, type ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import type { GradedSettings } from './effects/use-grade-assistant.ts'
import type { PhotoEditRecipe } from './photo-edit-recipes.ts'

interface Orderable {
  /** The version that was ordered with it. Once that one is completed, this is done. */
  orderId?: string
}

interface Marks extends Orderable {
  regions: PhotoEditRegion[]
  frame: PhotoEditFrame | null
}

/** What somebody has begun on a version. */
interface VersionWork {
  /** Nobody has touched them yet? Then they are those of the last edit that was ordered here and isn't completed. */
  marks?: Marks
  /** The marks that this version was made with, taken up again on the one before it. */
  reused?: Marks
  /** The version whose marks are taken up again here. */
  reusedFrom?: string | undefined
  recipe?: Orderable & { id: PhotoEditRecipe | null }
}

const UNMARKED: Marks = { regions: [], frame: null }

/** By version. It waits there as long as the window lives, whatever else is looked at or edited meanwhile. */
const works = shallowReactive(new Map<string, VersionWork>())
/** By version and recipe. */
const settings = shallowReactive(new Map<string, ShaderParams>())

function change(versionId: string, changes: VersionWork): void {
  works.set(versionId, { ...works.get(versionId), ...changes })
}

export function isMarkedEdit(version: PhotoEditVersion | null | undefined): boolean {
  return Boolean(version?.parentVersionId && (version.regions.length > 0 || version.frame))
}

export interface RecipeSettings extends GradedSettings {
  reset: () => void
}

/** What a recipe is set to on a version, whichever is shown by then. */
export function recipeSettings(versionId: string, recipe: PhotoEditRecipe): RecipeSettings {
  const key = `${versionId}/${recipe}`
  const read = () => settings.get(key) ?? defaultSettings(recipe)
  return {
    read,
    merge: (changes) => void settings.set(key, { ...read(), ...changes }),
    reset: () => void settings.delete(key),
  }
}

function defaultSettings(recipe: PhotoEditRecipe): ShaderParams {
  const effect = SHADER_EFFECTS.find(({ id }) => id === recipe)
  return effect ? defaultShaderParams(effect) : {}
}

/** What is marked, typed and set on the version that is shown. It belongs to that version, until an edit is made of it. */
export function useVersionWork(
  history: Readonly<Ref<PhotoEditHistory | null>>,
  viewed: Readonly<Ref<PhotoEditVersion | null>>,
) {
  const versions = () => history.value?.versions ?? []
  const isDone = ({ orderId }: Orderable) =>
    versions().some(({ id, status }) => id === orderId && status === 'completed')
  const begun = <Work extends Orderable>(work: Work | undefined) => (work && !isDone(work) ? work : undefined)

  function marksOn(versionId: string): Marks {
    const own = works.get(versionId)?.marks
    if (own) return begun(own) ?? UNMARKED
    const last = versions().findLast((made) => made.parentVersionId === versionId && isMarkedEdit(made))
    return last && last.status !== 'completed' ? marksOf(last) : UNMARKED
  }

  const work = computed(() => works.get(viewed.value?.id ?? '') ?? {})
  const reused = computed(() => begun(works.get(work.value.reusedFrom ?? '')?.reused))
  const marks = computed(() => reused.value ?? (viewed.value ? marksOn(viewed.value.id) : UNMARKED))

  function changeMarks(changes: Partial<Marks>): void {
    if (!viewed.value) return
    const { regions, frame } = marks.value
    const changed = { regions, frame, ...changes }
    if (reused.value && work.value.reusedFrom) change(work.value.reusedFrom, { reused: changed })
    else change(viewed.value.id, { marks: changed })
  }

  return {
    regions: computed({
      get: () => marks.value.regions,
      set: (regions) => changeMarks({ regions }),
    }),
    frame: computed({
      get: () => marks.value.frame,
      set: (frame) => changeMarks({ frame }),
    }),
    recipe: computed({
      get: () => begun(work.value.recipe)?.id ?? null,
      set: (id) => viewed.value && change(viewed.value.id, { recipe: { id } }),
    }),
    /** The version whose marks are taken up again on this one. */
    reusedFrom: computed(() => (reused.value && work.value.reusedFrom) || null),

    /** What is ordered stays until it is there: then it is done. */
    orderMarks: (orderId: string) => changeMarks({ orderId }),
    orderRecipe: (orderId: string) => {
      const { recipe } = work.value
      if (viewed.value && recipe) change(viewed.value.id, { recipe: { ...recipe, orderId } })
    },
    /** On the version before it, whose own marks wait meanwhile. As they were left, if they were changed before. */
    reuseMarksOf(edit: PhotoEditVersion, baseId: string): void {
      const before = begun(works.get(edit.id)?.reused)
      if (!before || !isMarked(before)) change(edit.id, { reused: marksOf(edit) })
      change(baseId, { marks: marksOn(baseId), reusedFrom: edit.id })
    },
    stopReusing: () => viewed.value && change(viewed.value.id, { reusedFrom: undefined }),
    /** Something on the version waits to be finished. */
    isBegun: (versionId: string) =>
      isMarked(marksOn(versionId)) || Boolean(begun(works.get(versionId)?.recipe)?.id),
  }
}

function isMarked({ regions, frame }: Marks): boolean {
  return regions.length > 0 || frame !== null
}

function marksOf({ regions, frame }: PhotoEditVersion): Marks {
  return { regions: typedPhotoEditRegions(regions), frame }
}
