import { useSessionStorage } from '@vueuse/core'
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import type { BrandAnswer, BrandPatch } from '#bridge/brands.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { usePolling } from '#interface/base/use-polling.ts'
import { optionalBridge } from '#interface/bridge.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { type Brand, isBrandBusy, liveInspiration } from '#shared/brands/brands.ts'
import { isFailure } from '#shared/failures.ts'
import { addPlaceholders, boardTiles, dropArrived, type Placeholders } from './board/board-tiles.ts'
import { NEW_BRAND_ID } from './brand-ahead.ts'
import { BRAND_POLL_MS } from './brand-polling.ts'
import { RUNNING_OPS, type RunningOp, workspaceFlags } from './workspace-flags.ts'

/**
 * The brand that the page shows, and what runs on it. Everything that is done to the brand stands on this: records
 * enter through `acceptBrand` alone, so that no late answer brings back what was changed meanwhile.
 */
export function useBrandWorkspace(brandId: string) {
  const api = useBrandsApi()
  const { notifyError } = useNotify()

  const brand = shallowRef<Brand | null>(null)
  /** The page still shows it on the way out. */
  const isDeleted = ref(false)
  /** It was deleted from elsewhere, or never existed. */
  const isMissing = ref(false)
  /** Counts reads and accepted records: an answer that was overtaken by either is dropped. */
  let turn = 0

  function acceptBrand(record: Brand): boolean {
    const held = brand.value
    if (held?.id === record.id && record.updatedAt < held.updatedAt) return false
    turn += 1
    if (held) {
      placeholders.value = dropArrived(placeholders.value, held.moodImages ?? [], record.moodImages ?? [])
    }
    brand.value = record
    return true
  }

  /** As it is stored at this moment. */
  async function ask(): Promise<BrandAnswer> {
    const answer = await api.get(brandId)
    isMissing.value = !answer.ok && !isDeleted.value && isFailure(answer.error, 'errors.missing.brand')
    return answer
  }

  async function readBrand({ report = false } = {}): Promise<Brand | null> {
    turn += 1
    const asked = turn
    const answer = await ask()
    if (turn !== asked) return null
    if (answer.ok) return answer.brand
    // That it is missing, the page says itself.
    if (report && !isMissing.value) notifyError(answer)
    return null
  }

  /** Shows a change before it is stored. What couldn't be stored is told, and the stored state comes back. */
  async function changeAtOnce(change: Partial<Brand>, patch: BrandPatch): Promise<void> {
    if (!brand.value) return
    // A record that was asked for before would take the change back.
    turn += 1
    brand.value = { ...brand.value, ...change }
    try {
      const answer = await api.update(brandId, patch)
      if (answer.ok) return
      notifyError(answer)
    } catch (error) {
      notifyError(error)
    }
    const stored = await readBrand()
    if (stored) acceptBrand(stored)
  }

  /** Answers whether the call was accepted; a refusal is shown. */
  async function run(call: () => Promise<BrandAnswer>): Promise<Brand | null> {
    try {
      const answer = await call()
      if (answer.ok) {
        acceptBrand(answer.brand)
        return answer.brand
      }
      notifyError(answer)
    } catch (error) {
      notifyError(error)
    }
    return null
  }

  /** Outlives a reload of the window, so that the page knows whether a whole build runs or only some pictures. */
  const storedOp = useSessionStorage<string | null>(`brand-running-op:${brandId}`, null)
  const runningOp = computed<RunningOp | null>({
    get: () => RUNNING_OPS.find((op) => op === storedOp.value) ?? null,
    set: (op) => (storedOp.value = op),
  })

  const logoRequested = ref(false)
  /** Tiles that are being drawn again one by one. */
  const redrawing = reactive(new Set<string>())
  const flags = computed(() => workspaceFlags(brand.value, runningOp.value, logoRequested.value))

  const placeholders = shallowRef<Placeholders | null>(null)
  /** From the order of pattern pictures until the brand holds them. */
  const patternShotsOrdered = ref(false)
  const patternShotsRequested = ref(false)
  const tiles = computed(() =>
    boardTiles({
      stored: brand.value?.moodImages ?? [],
      placeholders: placeholders.value,
      isRebuilding: flags.value.boardRebuilding,
      awaitsPatternShots: patternShotsOrdered.value,
    }),
  )
  watch([brand, patternShotsRequested], ([held]) => {
    const hasArrived = held?.moodImages?.some(
      ({ purpose, status }) => purpose === 'pattern' && status === 'processing',
    )
    const isOver = held?.status !== 'generating' && !patternShotsRequested.value
    if (hasArrived || isOver) patternShotsOrdered.value = false
  })

  const polled = new Set<(record: Brand) => void>()
  const polling = usePolling({
    everyMs: BRAND_POLL_MS,
    read: readBrand,
    apply: applyPolled,
    onError: notifyError,
  })

  function applyPolled(record: Brand): void {
    if (acceptBrand(record)) for (const listener of polled) listener(record)
    // More pictures can be ordered while others are drawn: theirs are still being thought up then.
    const isAwaited =
      record.status === 'generating' ||
      (placeholders.value?.mode === 'append' && record.status === 'images_pending')
    if (!isAwaited) placeholders.value = null
    for (const id of redrawing) {
      const image = record.moodImages?.find((stored) => stored.id === id)
      if (image?.status !== 'processing') redrawing.delete(id)
    }
    const { buildWaits, logoGenerating } = flags.value
    const hasEnded = (record.status === 'done' || record.status === 'error') && !isBrandBusy(record)
    const isOver = hasEnded && redrawing.size === 0
    if (logoGenerating || !(isOver || buildWaits)) return
    polling.stop()
    runningOp.value = null
  }

  // Whoever leaves the page now has read how the work ended: no other page tells them. An assistant may have ordered it.
  const stopHearing = optionalBridge.onBrandSettled?.(({ id }) => {
    if (id !== brandId) return
    polling.start()
    polling.hurry()
  })

  // What was given up can come after all. Until the page shows that, it could be bought once more.
  const stopHearingOfPictures = optionalBridge.onGenerationSettled?.(async ({ status }) => {
    const { moodImages, buildState } = brand.value ?? {}
    const ordered = [...(moodImages ?? []), ...(buildState?.logoCandidates ?? [])]
    if (status !== 'completed' || !ordered.some(({ error }) => error)) return
    const record = await readBrand()
    if (record) acceptBrand(record)
  })

  // With the brand's own id it tells that the brand's posts are gone, and mostly the brand with them.
  const stopHearingOfPosts = optionalBridge.onSocialChanged?.((id) => id === brandId && void ask())

  /** The style sheet of the inspiration is drawn beside everything else. */
  usePolling({
    everyMs: BRAND_POLL_MS,
    during: () => brand.value && liveInspiration(brand.value)?.mashupStatus === 'generating',
    read: readBrand,
    apply: acceptBrand,
  })

  onScopeDispose(() => {
    polled.clear()
    stopHearing?.()
    stopHearingOfPictures?.()
    stopHearingOfPosts?.()
  })

  return {
    brandId,
    isNew: brandId === NEW_BRAND_ID,
    brand,
    isDeleted,
    isMissing,
    ask,
    flags,
    tiles,
    runningOp,
    logoRequested,
    redrawing,
    patternShotsOrdered,
    patternShotsRequested,
    acceptBrand,
    readBrand,
    changeAtOnce,
    run,
    startPolling: polling.start,
    stopPolling: polling.stop,
    /** For what has to follow each record that polling brings. */
    onPolled: (listener: (record: Brand) => void) => polled.add(listener),
    showPlaceholders: (mode: Placeholders['mode'], count?: number) => {
      placeholders.value = addPlaceholders(placeholders.value, mode, count)
    },
    clearPlaceholders: () => {
      placeholders.value = null
    },
  }
}

export type BrandWorkspace = ReturnType<typeof useBrandWorkspace>
