import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { PhotoEditHistoryAnswer, PhotoEditVersionRequest } from '#bridge/photo-edit.ts'
import { usePolling } from '#interface/base/use-polling.ts'
import type { PhotoEditFrame, PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'
import type { PhotoEditHistory, PhotoEditVersion } from '#shared/photo-edit/photo-edit-history.ts'
import type { ShaderEffect, ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import type { PhotoEditRecipe } from './photo-edit-recipes.ts'
import { usePhotoNotices } from './use-photo-notices.ts'

const POLL_MS = 1500

// The open photo outlives a visit to another page, with what was marked and set on it.
const history = shallowRef<PhotoEditHistory | null>(null)
const viewedId = ref<string | null>(null)
const regions = shallowRef<PhotoEditRegion[]>([])
const frame = shallowRef<PhotoEditFrame | null>(null)
const recipe = ref<PhotoEditRecipe | null>(null)
const shaderParams = shallowRef<ShaderParams>({})
const isStarting = ref(false)
const reusedFrom = ref<string | null>(null)

/** The photo that the edit page has open, its versions, and what is marked on the one that is shown. */
export function usePhotoEdit() {
  const { report, clearTooLarge } = usePhotoNotices()
  const loading = ref(false)
  /** Answers of earlier openings are dropped, and all of them once the page is left. */
  let turn = 0
  let isLeft = false

  const processing = computed(() => history.value?.versions.find(({ status }) => status === 'processing'))
  const versions = computed(
    () => history.value?.versions.filter(({ status, fileName }) => status === 'completed' && fileName) ?? [],
  )
  const viewed = computed(
    () => versions.value.find(({ id }) => id === viewedId.value) ?? versions.value.at(-1) ?? null,
  )
  const busy = computed(() => isStarting.value || processing.value !== undefined)
  const failure = computed(() => {
    const newest = history.value?.versions.at(-1)
    return newest?.status === 'failed' ? newest : null
  })
  const reusing = computed(() => reusedFrom.value !== null)
  const reusable = computed(() => reusing.value || isMarkedEdit(viewed.value))

  function applyHistory(next: PhotoEditHistory): void {
    const awaited = processing.value?.id
    history.value = next
    if (awaited) viewIfCompleted(awaited)
  }

  /** What failed changes neither view nor marks, so that it can be corrected and tried again. */
  function viewIfCompleted(id: string): void {
    const version = history.value?.versions.find((known) => known.id === id)
    if (version?.status !== 'completed') return
    viewedId.value = id
    clearMarks()
  }

  /** All files of an edit lead to it: the `other` one opens when this one is gone or has outgrown the editor. */
  async function open(fileName: string, keepMarks = false, other = ''): Promise<void> {
    turn += 1
    const asked = turn
    loading.value = true
    clearTooLarge()
    try {
      const answer = await bridge.openPhotoEdit(fileName)
      if (turn !== asked || isLeft) return
      if (!answer.ok) throw new Error(answer.error)
      const isSame = history.value?.id === answer.history.id
      const wasProcessing = isSame && processing.value !== undefined
      applyHistory(answer.history)
      if (!isSame || (!keepMarks && !wasProcessing)) {
        clearMarks()
        reusedFrom.value = null
        viewedId.value = answer.history.versions.find((version) => version.fileName === fileName)?.id ?? null
      }
      showWorkUnderway()
    } catch (error) {
      if (turn !== asked) return
      if (other && other !== fileName) return await open(other, keepMarks)
      report(error, translate('photoEdit.openFailed'))
    } finally {
      if (turn === asked) loading.value = false
    }
  }

  /** The photo that is worked on, with its marks. */
  function showWorkUnderway(): void {
    if (!processing.value) return
    viewedId.value = processing.value.parentVersionId
    loadMarks(processing.value)
  }

  // The version may be in work since an earlier visit.
  usePolling({
    everyMs: POLL_MS,
    during: () => processing.value && `${history.value?.id}/${processing.value.id}`,
    read: readHistory,
    apply: applyHistory,
  })

  async function readHistory(): Promise<PhotoEditHistory | null> {
    const id = history.value?.id
    const asked = turn
    const answer = id ? await bridge.getPhotoEdit(id) : null
    return answer?.ok && turn === asked ? answer.history : null
  }

  onScopeDispose(() => {
    isLeft = true
    turn += 1
  })

  /** Answers whether it has begun. */
  async function start(
    send: (request: PhotoEditVersionRequest, base: PhotoEditVersion) => Promise<PhotoEditHistoryAnswer>,
  ): Promise<boolean> {
    const editId = history.value?.id
    const base = viewed.value
    if (!editId || !base || busy.value) return false
    isStarting.value = true
    const requestId = crypto.randomUUID()
    try {
      const answer = await send({ editId, parentVersionId: base.id, requestId }, base)
      if (!answer.ok) throw new Error(answer.error)
      if (history.value?.id === editId) {
        applyHistory(answer.history)
        // Effects are finished before they are answered.
        viewIfCompleted(requestId)
      }
      return true
    } catch (error) {
      report(error, translate('photoEdit.generateFailed'))
      return false
    } finally {
      isStarting.value = false
      reusedFrom.value = null
    }
  }

  return {
    history,
    regions,
    frame,
    recipe,
    shaderParams,
    loading,
    viewed,
    versions,
    busy,
    failure,
    reusing,
    reusable,
    open,
    selectVersion(id: string): void {
      if (busy.value || id === viewed.value?.id) return
      viewedId.value = id
      clearMarks()
      reusedFrom.value = null
    },
    close(): void {
      history.value = null
      viewedId.value = null
      clearMarks()
      reusedFrom.value = null
    },
    /** The same marks on the same photo once more, to be changed and tried again. */
    toggleReuse(): void {
      if (busy.value) return
      const edit = viewed.value
      if (reusedFrom.value) {
        viewedId.value = reusedFrom.value
        reusedFrom.value = null
        clearMarks()
      } else if (edit && isMarkedEdit(edit)) {
        viewedId.value = edit.parentVersionId
        reusedFrom.value = edit.id
        loadMarks(edit)
      }
    },
    generate: (modelId: string) =>
      start((request) =>
        bridge.startPhotoEdit({
          ...request,
          modelId,
          regions: copyOf(regions.value),
          frame: copyOf(frame.value),
        }),
      ),
    runTool: (tool: string) => start((request) => bridge.runPhotoEditTool({ ...request, tool })),
    applyShader: (tool: string, effect: ShaderEffect, params: ShaderParams) =>
      start(async (request, { fileName }) => {
        // Only who applies an effect needs the renderer.
        const { saveShaderResult } = await import('./effects/shader-results.ts')
        const saved = await saveShaderResult(fileName ?? '', effect, params)
        return bridge.addPhotoEditShader({ ...request, tool, fileName: saved })
      }),
  }
}

export type PhotoEdit = ReturnType<typeof usePhotoEdit>

function isMarkedEdit(version: PhotoEditVersion | null): boolean {
  return Boolean(version?.parentVersionId && (version.regions.length > 0 || version.frame))
}

function loadMarks(version: PhotoEditVersion): void {
  regions.value = copyOf(version.regions)
  frame.value = copyOf(version.frame)
}

function clearMarks(): void {
  regions.value = []
  frame.value = null
}

function copyOf<T>(value: T): T {
  return JSON.parse(JSON.stringify(value))
}
