import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { PhotoEditHistoryAnswer, PhotoEditVersionRequest } from '#bridge/photo-edit.ts'
import { unsentTable } from '#interface/base/unsent.ts'
import { usePolling } from '#interface/base/use-polling.ts'
import type { PhotoEditHistory, PhotoEditVersion } from '#shared/photo-edit/photo-edit-history.ts'
import type { ShaderEffect, ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { trimmedText } from '#shared/records.ts'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { usePhotoNotices } from './use-photo-notices.ts'
import { isMarkedEdit, useVersionWork } from './use-version-work.ts'

const POLL_MS = 1500

// The open photo outlives a visit to another page.
const history = shallowRef<PhotoEditHistory | null>(null)
/** By photo, the version that was chosen last. */
const viewedIds = unsentTable('photoEdit.viewed', trimmedText)
const isStarting = ref(false)

interface Opening {
  /** Another file of the photo, for when this one is gone or has outgrown the editor: not just one picture is wanted. */
  other?: string | undefined
  /** The photo is open already, and the version that is shown stays. */
  again?: boolean
}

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
    () => versions.value.find(({ id }) => id === chosenId()) ?? versions.value.at(-1) ?? null,
  )
  const work = useVersionWork(history, viewed)
  const busy = computed(() => isStarting.value || processing.value !== undefined)
  const failure = computed(() => {
    const newest = history.value?.versions.at(-1)
    return newest?.status === 'failed' ? newest : null
  })
  const reusing = computed(() => work.reusedFrom.value !== null)
  const reusable = computed(() => reusing.value || isMarkedEdit(viewed.value))

  function chosenId(): string | undefined {
    return history.value ? viewedIds.get(history.value.id) : undefined
  }

  function view(versionId: string | null | undefined): void {
    if (history.value && versionId) viewedIds.set(history.value.id, versionId)
  }

  function applyHistory(next: PhotoEditHistory): void {
    const awaited = processing.value?.id
    history.value = next
    if (awaited) viewIfCompleted(awaited)
  }

  /** What failed changes nothing, so that it can be corrected and tried again. */
  function viewIfCompleted(id: string): void {
    if (history.value?.versions.find((known) => known.id === id)?.status === 'completed') view(id)
  }

  async function open(fileName: string, { other, again = false }: Opening = {}): Promise<void> {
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
      if (processing.value) view(processing.value.parentVersionId)
      else if (!isSame || (!again && !wasProcessing))
        viewOpened(fileName, Boolean(other) || fileName === answer.history.sourceFileName)
    } catch (error) {
      if (turn !== asked) return
      if (other && other !== fileName) return await open(other, { other, again })
      // The photo was deleted while it is being edited: what comes of it shows by itself.
      if (again && processing.value) return
      report(error, translate('photoEdit.openFailed'))
    } finally {
      if (turn === asked) loading.value = false
    }
  }

  /** Whoever wants the photo, and not one of its versions, finds it where something waits to be finished. */
  function viewOpened(fileName: string, isWhole: boolean): void {
    const places = isWhole ? [chosenId(), failure.value?.parentVersionId] : []
    const begun = places.find((id) => id && work.isBegun(id))
    view(begun ?? versions.value.find((version) => version.fileName === fileName)?.id)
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
    order: (orderId: string) => void,
    /** Null when there is nothing to order after all. */
    send: (
      request: PhotoEditVersionRequest,
      base: PhotoEditVersion,
    ) => Promise<PhotoEditHistoryAnswer | null>,
  ): Promise<boolean> {
    const editId = history.value?.id
    const base = viewed.value
    if (!editId || !base || busy.value) return false
    isStarting.value = true
    const requestId = crypto.randomUUID()
    order(requestId)
    try {
      const answer = await send({ editId, parentVersionId: base.id, requestId }, base)
      if (!answer) return false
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
    }
  }

  return {
    history,
    regions: work.regions,
    frame: work.frame,
    recipe: work.recipe,
    awaitReference: work.awaitReference,
    loading,
    viewed,
    versions,
    busy,
    failure,
    reusing,
    reusable,
    open,
    selectVersion(id: string): void {
      if (!busy.value) view(id)
    },
    close: () => void (history.value = null),
    /** The same marks on the same photo once more, to be changed and tried again. */
    toggleReuse(): void {
      if (busy.value) return
      const edit = viewed.value
      const reusedFrom = work.reusedFrom.value
      if (reusedFrom) {
        work.stopReusing()
        view(reusedFrom)
      } else if (edit?.parentVersionId && isMarkedEdit(edit)) {
        work.reuseMarksOf(edit, edit.parentVersionId)
        view(edit.parentVersionId)
      }
    },
    generate: (modelId: string) =>
      start(work.orderMarks, async (request) => {
        const marks = await work.wholeMarks()
        if (!marks) return null
        const { regions, frame } = copyOf(marks)
        return bridge.startPhotoEdit({ ...request, modelId, regions, frame })
      }),
    runTool: (tool: string) =>
      start(work.orderRecipe, (request) => bridge.runPhotoEditTool({ ...request, tool })),
    applyShader: (tool: string, effect: ShaderEffect, params: ShaderParams) =>
      start(work.orderRecipe, async (request, { fileName }) => {
        // Only who applies an effect needs the renderer.
        const { saveShaderResult } = await import('./effects/shader-results.ts')
        const saved = await saveShaderResult(fileName ?? '', effect, params)
        return bridge.addPhotoEditShader({ ...request, tool, fileName: saved })
      }),
  }
}

function copyOf<T>(value: T): T {
  return JSON.parse(JSON.stringify(value))
}
