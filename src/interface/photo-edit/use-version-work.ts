import { computed, type Ref } from 'vue'
import { unsentTable } from '#interface/base/unsent.ts'
import { type ArrivingFiles, createArrivingFiles } from '#interface/media/arriving-files.ts'
import type { PhotoEditHistory, PhotoEditVersion } from '#shared/photo-edit/photo-edit-history.ts'
import {
  type PhotoEditMarks,
  photoEditRegionGroup,
  typedPhotoEditRegions,
  unfinishedPhotoEditMarks,
} from '#shared/photo-edit/photo-edit.ts'
import { sanitizeShaderParams, SHADER_EFFECTS, type ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import type { GradedSettings } from './effects/use-grade-assistant.ts'
import { PHOTO_EDIT_RECIPES, type PhotoEditRecipe } from './photo-edit-recipes.ts'

interface Orderable {
  /** The version that was ordered with it. Once that one is completed, this is done. */
  orderId?: string
}

type Marks = PhotoEditMarks & Orderable

const UNMARKED: Marks = { regions: [], frame: null }

// What somebody has begun waits, whatever else is looked at or edited meanwhile.

/** By the version they lie on, or by the edit that was made with them and is changed once more. */
const touchedMarks = unsentTable<Marks>('photoEdit.marks', (value) => {
  const marks = unfinishedPhotoEditMarks(value)
  return marks && { ...marks, ...orderOf(value) }
})
const reusedMarksOf = (editId: string) => `reused/${editId}`
/** By the version that is edited once more, the edit whose marks are taken up again there. */
const reusedEdits = unsentTable('photoEdit.reused', trimmedText)
/** By version. */
const openRecipes = unsentTable<Orderable & { id: PhotoEditRecipe | null }>('photoEdit.recipes', (value) => {
  const id = PHOTO_EDIT_RECIPES.find((known) => isRecord(value) && known === value['id'])
  return id ? { id, ...orderOf(value) } : null
})
/** By version and recipe. */
const settings = unsentTable('photoEdit.settings', (value, key) => {
  const recipe = PHOTO_EDIT_RECIPES.find((known) => key.endsWith(`/${known}`))
  return recipe ? recipeParams(recipe, value) : null
})
/** Files that are still being saved for regions, by where those lie. */
const arriving = new Map<string, ArrivingFiles>()

export function isMarkedEdit(version: PhotoEditVersion | null | undefined): boolean {
  return Boolean(version?.parentVersionId && (version.regions.length > 0 || version.frame))
}

export interface RecipeSettings extends GradedSettings {
  reset: () => void
}

/** What a recipe is set to on a version, whichever is shown by then. */
export function recipeSettings(versionId: string, recipe: PhotoEditRecipe): RecipeSettings {
  const key = `${versionId}/${recipe}`
  const read = () => settings.get(key) ?? recipeParams(recipe)
  return {
    read,
    merge: (changes) => settings.set(key, { ...read(), ...changes }),
    reset: () => settings.delete(key),
  }
}

/** Without a value, as it begins. */
function recipeParams(recipe: PhotoEditRecipe, value?: unknown): ShaderParams {
  const effect = SHADER_EFFECTS.find(({ id }) => id === recipe)
  if (effect) return sanitizeShaderParams(effect, value)
  return { scale: isRecord(value) && value['scale'] === '4' ? '4' : '2' }
}

function orderOf(value: unknown): Orderable {
  const orderId = isRecord(value) ? trimmedText(value['orderId']) : null
  return orderId ? { orderId } : {}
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

  const viewedId = computed(() => viewed.value?.id ?? '')
  const reusedFrom = computed(() => reusedOn(viewedId.value))
  const place = computed(() => (reusedFrom.value ? reusedMarksOf(reusedFrom.value) : viewedId.value))
  const marks = computed(() => marksAt(place.value))

  function reusedOn(versionId: string): string | null {
    const editId = reusedEdits.get(versionId)
    return editId && begun(touchedMarks.get(reusedMarksOf(editId))) ? editId : null
  }

  /** Those that nobody has touched are those of the last edit that was ordered there, unless it is completed. */
  function marksAt(where: string): Marks {
    const touched = touchedMarks.get(where)
    if (touched) return begun(touched) ?? UNMARKED
    const last = versions().findLast((made) => made.parentVersionId === where && isMarkedEdit(made))
    return last && last.status !== 'completed' ? marksOf(last) : UNMARKED
  }

  function touch(changes: Partial<Marks>): void {
    const { regions, frame } = marks.value
    if (viewed.value) touchedMarks.set(place.value, { regions, frame, ...changes })
  }

  return {
    regions: computed({ get: () => marks.value.regions, set: (regions) => touch({ regions }) }),
    frame: computed({ get: () => marks.value.frame, set: (frame) => touch({ frame }) }),
    recipe: computed({
      get: () => begun(openRecipes.get(viewedId.value))?.id ?? null,
      set: (id) => openRecipes.set(viewedId.value, { id }),
    }),
    /** The edit whose marks are taken up again on this version. */
    reusedFrom,

    /** What is ordered stays until it is there: then it is done. */
    orderMarks: (orderId: string) => touch({ orderId }),
    orderRecipe: (orderId: string) => {
      const recipe = openRecipes.get(viewedId.value)
      if (recipe) openRecipes.set(viewedId.value, { ...recipe, orderId })
    },

    /** The regions of the group get the file when it is there, whatever is shown by then. */
    awaitReference: (group: number, saving: Promise<string[]>): void => {
      // The photo, from which they come until they are touched, may be closed by then.
      touch({})
      const where = place.value
      const files = arriving.get(where) ?? createArrivingFiles()
      arriving.set(where, files)
      files.add(saving, 1, ([saved]) => addReference(where, group, saved))
    },
    /** With the files that were still being saved. Null when one couldn't be: its notice tells which. */
    async wholeMarks(): Promise<Marks | null> {
      const where = place.value
      const areKept = (await arriving.get(where)?.arrived()) ?? true
      return areKept ? marksAt(where) : null
    },

    /** On the version before it, whose own marks wait meanwhile. As they were left, if they were changed before. */
    reuseMarksOf(edit: PhotoEditVersion, baseId: string): void {
      const before = begun(touchedMarks.get(reusedMarksOf(edit.id)))
      if (!before || !isMarked(before)) touchedMarks.set(reusedMarksOf(edit.id), marksOf(edit))
      touchedMarks.set(baseId, marksAt(baseId))
      reusedEdits.set(baseId, edit.id)
    },
    stopReusing: () => reusedEdits.delete(viewedId.value),
    /** Something on the version waits to be finished. */
    isBegun: (versionId: string) =>
      reusedOn(versionId) !== null ||
      isMarked(marksAt(versionId)) ||
      Boolean(begun(openRecipes.get(versionId))?.id),
  }

  function addReference(where: string, group: number, reference: string | undefined): void {
    if (reference === undefined) return
    const { regions, ...others } = marksAt(where)
    touchedMarks.set(where, {
      ...others,
      regions: regions.map((region, index) =>
        photoEditRegionGroup(region, index) === group ? { ...region, reference } : region,
      ),
    })
  }
}

function isMarked({ regions, frame }: Marks): boolean {
  return regions.length > 0 || frame !== null
}

function marksOf({ regions, frame }: PhotoEditVersion): Marks {
  return { regions: typedPhotoEditRegions(regions), frame }
}
