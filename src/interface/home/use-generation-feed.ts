import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import { bridge } from '../bridge.ts'
import { useGenerationKillSwitch } from '#interface/account/generation-pause.ts'
import { feedBlockOf, type FeedBlock } from '#interface/generation/feed-blocks.ts'
import { useKnownModels } from '#interface/account/known-models.ts'
import type { PromptSubmit } from '#interface/prompt/prompt-submit.ts'
import { nextOrderNumber } from '#interface/generation/order-number.ts'
import { rememberFeed, seenFeed } from '#interface/generation/seen-feed.ts'
import { startedGeneration } from '#interface/generation/started-generation.ts'
import { QUEUED_POLL_ATTEMPTS, useGenerationPoll } from '#interface/generation/use-generation-poll.ts'
import { failureSentence } from '#shared/failures.ts'

const PAGE_SIZE = 48
/** Older images are fetched before the user reaches the top. */
const LOAD_OLDER_WITHIN_PX = 240

/**
 * The images of orders that the main process is still preparing: it may think about a scene for most of a minute
 * before it starts them. They outlive a visit to the page.
 */
const startingOrders = shallowRef<FeedBlock[][]>([])
/** Shows what has been started in the feed that is open now, whichever has sent the order. */
let showStarted: ((records: GenerationRecord[]) => void) | undefined

/** The wall of generated images, oldest first. Call it while a component is set up. */
export function useGenerationFeed() {
  const blocks = shallowRef(seenFeed())
  let isOpened = false
  const isLoadingMore = ref(false)
  const hasMore = ref(true)
  const { modelNames, refresh: refreshModels } = useKnownModels()
  const { isPaused } = useGenerationKillSwitch()
  const { poll } = useGenerationPoll({ stopWithScope: true, maxAttempts: QUEUED_POLL_ATTEMPTS })
  const allBlocks = computed(() => [...blocks.value, ...startingOrders.value.flat()])

  /** Nobody waits for these any more. */
  const dropped = new Set<string>()
  const stopListening = bridge.onGenerationSettled(({ id, status }) => {
    // Also where something else takes it off the board.
    if (status === 'dismissed') drop(id)
    else if (status === 'completed') void showLate(id)
  })
  onScopeDispose(stopListening)
  showStarted = append
  onScopeDispose(() => {
    if (showStarted === append) showStarted = undefined
    rememberFeed(blocks.value.slice(-PAGE_SIZE))
  })

  async function loadInitial(): Promise<void> {
    const seenBefore = blocks.value
    const [answer] = await Promise.all([bridge.listGenerations({ limit: PAGE_SIZE }), refreshModels()])
    hasMore.value = answer.ok && answer.hasMore
    // What was started meanwhile is here already, and followed.
    blocks.value = blocks.value.filter((block) => !seenBefore.includes(block))
    isOpened = true
    if (!answer.ok) return
    const earlier = answer.images.filter(({ id }) => !hasBlock(id))
    blocks.value = [...blocksOf(earlier), ...blocks.value]
    followRunning(earlier)
  }

  async function loadOlder(): Promise<void> {
    const [oldest] = blocks.value
    const beforeCreatedAt = oldest?.generation?.createdAt
    if (!isOpened || isLoadingMore.value || !hasMore.value || !oldest || !beforeCreatedAt) return
    isLoadingMore.value = true
    try {
      const answer = await bridge.listGenerations({
        limit: PAGE_SIZE,
        beforeCreatedAt,
        beforeId: oldest.id,
      })
      if (!answer.ok) return
      hasMore.value = answer.hasMore
      const older = answer.images.filter(({ id }) => !hasBlock(id))
      blocks.value = [...blocksOf(older), ...blocks.value]
      followRunning(older)
    } finally {
      isLoadingMore.value = false
    }
  }

  /** Older images arrive as the user scrolls up. Answers a function that ends it. */
  function attachScrollRoot(container: HTMLElement | null | undefined): () => void {
    if (!container) return () => {}
    const detached = new AbortController()
    const loadNearTop = () => {
      if (distanceFromTop(container) < LOAD_OLDER_WITHIN_PX) void loadOlder()
    }
    container.addEventListener('scroll', loadNearTop, { passive: true, signal: detached.signal })
    return () => detached.abort()
  }

  async function enqueueGeneration(submit: PromptSubmit): Promise<IpcResult> {
    if (isPaused.value) return { ok: false, error: 'Generations are paused.' }
    const request = batchRequestOf(submit)
    const placeholderIds = Array.from({ length: submit.generations }, () => crypto.randomUUID())
    const placeholders = blocksOf(startedRecords(placeholderIds, submit, request))
    startingOrders.value = [...startingOrders.value, placeholders]
    try {
      await refreshModels()
      if (!submit.modelId) return { ok: false, error: failureSentence('errors.model.required') }
      const answer = await bridge.startGenerationBatch(request)
      if (!answer.ok) return answer
      showStarted?.(startedRecords(answer.jobIds, submit, request))
      return { ok: true }
    } finally {
      startingOrders.value = startingOrders.value.filter((order) => order !== placeholders)
    }
  }

  /** A generation that was started elsewhere joins the others. */
  function trackExternalRow(record: GenerationRecord): void {
    if (hasBlock(record.id)) return
    void refreshModels()
    append([record])
  }

  /** A list that was read meanwhile may have brought them already. */
  function append(records: GenerationRecord[]): void {
    const added = records.filter(({ id }) => !hasBlock(id))
    blocks.value = [...blocks.value, ...blocksOf(added)]
    followRunning(added)
  }

  async function removeBlockById(id: string): Promise<IpcResult> {
    const answer = await bridge.deleteGeneration(id)
    if (answer.ok) drop(id)
    return answer
  }

  /** It was given up, or ordered again, and its picture has come after all: it is paid for. */
  async function showLate(id: string): Promise<void> {
    const wasGivenUp = blocks.value.some(
      (block) => block.id === id && block.generation?.status !== 'processing',
    )
    if (!wasGivenUp && !dropped.has(id)) return
    const answer = await bridge.getGeneration(id)
    if (!answer.ok) return
    append([answer.image])
    show(answer.image)
  }

  function drop(id: string): void {
    dropped.add(id)
    blocks.value = blocks.value.filter((block) => block.id !== id)
  }

  function followRunning(records: GenerationRecord[]): void {
    for (const record of records) {
      if (record.status === 'processing') void poll(record.id, record, show, show)
    }
  }

  function show(record: GenerationRecord): void {
    const current = feedBlockOf(record, modelNames.value)
    blocks.value = blocks.value.map((block) => (block.id === record.id ? current : block))
  }

  function blocksOf(records: GenerationRecord[]): FeedBlock[] {
    return records.map((record) => feedBlockOf(record, modelNames.value))
  }

  function hasBlock(id: string): boolean {
    return blocks.value.some((block) => block.id === id)
  }

  return {
    blocks: allBlocks,
    isLoadingMore,
    hasMore,
    loadInitial,
    loadOlder,
    attachScrollRoot,
    scrollFeedToBottom,
    enqueueGeneration,
    trackExternalRow,
    removeBlockById,
  }
}

/**
 * The feed's container grows upwards (`flex-col-reverse`): its scroll position counts from the bottom, so that it
 * opens there and nothing moves when older images join above.
 */
function scrollFeedToBottom(container: HTMLElement): void {
  container.scrollTop = 0
}

function distanceFromTop({ scrollTop, scrollHeight, clientHeight }: HTMLElement): number {
  return scrollHeight - clientHeight + scrollTop
}

function startedRecords(
  ids: string[],
  submit: PromptSubmit,
  request: GenerationBatchRequest,
): GenerationRecord[] {
  const createdAt = Date.now()
  return ids.map((id) => ({
    ...startedGeneration(id, {
      prompt: submit.prompt,
      modelId: submit.modelId,
      aspectRatio: submit.aspectRatio,
      outputFormat: submit.format,
      createdAt,
      referenceFileNames: request.referenceFileNames ?? [],
    }),
    fullPrompt: submit.fullPrompt ?? null,
    brandIds: submit.brandIds,
    promptBar: submit.promptBar ?? null,
  }))
}

function batchRequestOf(submit: PromptSubmit): GenerationBatchRequest {
  const { prompt, enriched, ownReferenceCount, styleId, characterId, modelId, aspectRatio, brandIds } = submit
  const { fullPrompt, resolution, quality, think, transparentBgColor, promptBar, referenceFileNames } = submit
  return {
    prompt,
    enriched,
    ownReferenceCount,
    modelId,
    aspectRatio,
    brandIds,
    count: submit.generations,
    repetition: nextOrderNumber(),
    // Only PNG keeps a transparent background.
    outputFormat: transparentBgColor ? 'png' : submit.format,
    ...(styleId && { styleId }),
    ...(characterId && { characterId }),
    ...(fullPrompt && { fullPrompt }),
    ...(resolution && { resolution }),
    ...(quality && { quality }),
    ...(think && { think }),
    ...(referenceFileNames.length > 0 && { referenceFileNames }),
    ...(transparentBgColor && { transparentBgColor }),
    ...(promptBar && { promptBar }),
  }
}
