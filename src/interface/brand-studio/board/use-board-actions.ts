/*
 * Carries out orders for pictures and changes to colours, fonts and dislikes on one brand's board.
 * An order first marks what is under way, then goes out through the workspace's `run`; polling
 * starts once it is accepted, and a failed order takes its marks back. Changes to the brand itself
 * go through `changeAtOnce`. The flags are returned because others take part: the refinement sets
 * `isRefining`, and the way to the brand's book waits for it.
 */
import { useTimeoutFn } from '@vueuse/core'
import { computed, reactive, ref } from 'vue'
import { nextOrderNumber } from '#interface/generation/order-number.ts'
import type { PromptSubmit } from '#interface/prompt/prompt-submit.ts'
import { type FontRole, replaceFontFace, selectFontSet } from '#interface/brands/brand-font-sets.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import type { BrandColor } from '#shared/brands/brand-colors.ts'
import { type FontFace, type FontSet, selectedFontSet } from '#shared/brands/brand-fonts.ts'
import type { MoodImage } from '#shared/brands/brands.ts'
import type { BrandBrief } from '../brief/use-brand-brief.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'

/** Orders of new pictures keep this distance, so that an impatient click doesn't pay twice. */
const ORDER_COOLDOWN_MS = 3000
export const MORE_IMAGES = 4

/** What the user does with a finished board: more pictures, other ones, colours, fonts, dislikes. */
export function useBoardActions(workspace: BrandWorkspace, brief: Pick<BrandBrief, 'take'>) {
  const { brandId, brand, flags, run, runningOp, redrawing } = workspace
  const api = useBrandsApi()

  // Not set in this function: `useBrandRefinement` holds it while a request runs, and the orders
  // for pictures below refuse to begin meanwhile.
  const isRefining = ref(false)
  const isRedoing = ref(false)
  const isOrderingMore = ref(false)
  const customOrders = ref(0)
  const createOpen = ref(false)
  // The callback is empty because only the pending state counts. Starting it again begins the
  // three seconds anew.
  const cooldown = useTimeoutFn(() => {}, ORDER_COOLDOWN_MS, { immediate: false })
  const cooldownHolds = computed(() => cooldown.isPending.value)

  /** Pictures beside a build are part of it; otherwise the page remembers that only some more are drawn. */
  function noteMore(): boolean {
    // The answer tells the caller whether `runningOp` was set here, and so whether it may be
    // cleared after a failure. Otherwise a failed order could wipe out the mark of a build.
    if (flags.value.drawerOwnsScreen) return false
    runningOp.value = 'more'
    return true
  }

  async function requestMoreImages(wish: string | null = null): Promise<boolean> {
    const { mainBuildRunning } = flags.value
    // Two locks cover different times: the cooldown lasts three seconds from the click,
    // `isOrderingMore` until the order is answered. An answer after five seconds keeps the lock
    // for five, one after half a second still for three.
    if (isRefining.value || mainBuildRunning || isOrderingMore.value || cooldownHolds.value) return false
    cooldown.start()
    isOrderingMore.value = true
    const isNoted = noteMore()
    workspace.showPlaceholders('append', MORE_IMAGES)
    try {
      const ordered = await run(() => api.generateMore(brandId, wish, nextOrderNumber()))
      if (ordered) workspace.startPolling()
      else {
        workspace.clearPlaceholders()
        if (isNoted) runningOp.value = null
      }
      return ordered !== null
    } finally {
      isOrderingMore.value = false
    }
  }

  /** Answers the ids of the new pictures; none when nothing was ordered. */
  async function createCustomImages(order: PromptSubmit): Promise<string[]> {
    // Neither the cooldown nor another custom order holds this one back, so several may be under
    // way together.
    if (isRefining.value || !order.modelId || !brand.value) return []
    // Taken before the order goes out, because the brand may hold the new pictures by the time the
    // answer is compared.
    const known = new Set(brand.value.moodImages?.map(({ id }) => id))
    createOpen.value = false
    cooldown.start()
    // A counter instead of a flag, as orders overlap: with two under way, the first to end leaves
    // 1 and `isCreating` stays true.
    customOrders.value += 1
    const isNoted = noteMore()
    const { prompt, enriched, ownReferenceCount, styleId, characterId, modelId, aspectRatio } = order
    const { generations, referenceFileNames, resolution, quality } = order
    const ordered = await run(() =>
      api.generateCustomImages(brandId, {
        prompt,
        enriched,
        ownReferenceCount,
        modelId,
        aspectRatio,
        generations,
        repetition: nextOrderNumber(),
        referenceFileNames: [...referenceFileNames],
        ...(styleId && { styleId }),
        ...(characterId && { characterId }),
        ...(resolution && { resolution }),
        ...(quality && { quality }),
      }),
    )
    customOrders.value -= 1
    if (ordered) workspace.startPolling()
    else if (isNoted && !flags.value.brandBusy && customOrders.value === 0) runningOp.value = null
    // With a and b known and a, b and c in the answer, only c is returned. A failed order gives an
    // empty list.
    return ordered?.moodImages?.map(({ id }) => id).filter((id) => !known.has(id)) ?? []
  }

  async function redoBoardImages(): Promise<boolean> {
    // Single redraws must be over too, since this order concerns the whole board.
    if (flags.value.brandBusy || isRefining.value || isRedoing.value || redrawing.size > 0) return false
    isRedoing.value = true
    runningOp.value = 'regen'
    try {
      const ordered = await run(() => api.redoImages(brandId))
      if (ordered) workspace.startPolling()
      else runningOp.value = null
      return ordered !== null
    } finally {
      isRedoing.value = false
    }
  }

  /** What is under way may change the whole board. */
  const isHeld = computed(() => isRefining.value || isRedoing.value || flags.value.mainBuildRunning)

  /** Without a model on its own, or on another one when that was switched off since. */
  async function redrawImage(imageId: string, modelId?: string): Promise<void> {
    // The set lets different pictures be redrawn side by side, but each only once at a time.
    if (isHeld.value || redrawing.has(imageId)) return
    redrawing.add(imageId)
    // After a successful order the id stays in the set, for the picture is still to come. Only a
    // failed one is released here.
    if (await run(() => api.regenerateImage(brandId, imageId, modelId))) workspace.startPolling()
    else redrawing.delete(imageId)
  }

  /** Shown from the click on; the list is written after the tile has been painted anew. */
  const pendingDislikes = reactive(new Map<string, boolean>())
  const isDisliked = ({ id, disliked }: MoodImage) => pendingDislikes.get(id) ?? disliked ?? false

  async function toggleDislike(tile: MoodImage): Promise<void> {
    // Looked up by id among the stored pictures, so a placeholder, which the brand doesn't know,
    // is passed over.
    const image = brand.value?.moodImages?.find(({ id }) => id === tile.id)
    if (!image) return
    // Starts from what is shown, pending clicks included: a second click before the list is
    // written turns the first one back.
    const disliked = !isDisliked(image)
    pendingDislikes.set(image.id, disliked)
    await nextPaint()
    // Read again after the paint, so that the whole list that is written includes what changed
    // during the wait.
    const moodImages = brand.value?.moodImages?.map((stored) =>
      stored.id === image.id ? withDislike(stored, disliked) : stored,
    )
    pendingDislikes.delete(image.id)
    if (moodImages) await workspace.changeAtOnce({ moodImages }, { moodImages })
  }

  function saveColors(edited: readonly BrandColor[]): void {
    // Only these three fields are passed on, whatever else the edited colours carry.
    const colors = edited.map(({ hex, name, role }) => ({ hex, name, role }))
    void workspace.changeAtOnce({ colors }, { colors })
  }

  function chooseFontSet(index: number): void {
    saveFonts(selectFontSet(brand.value?.fonts ?? [], index))
  }

  function chooseFontFace(index: number, role: FontRole, face: FontFace): void {
    saveFonts(replaceFontFace(brand.value?.fonts ?? [], index, role, face))
  }

  function saveFonts(fonts: FontSet[]): void {
    // A pair of the user's own follows what is chosen here.
    if (brand.value?.preferredFonts) brief.take({ preferredFonts: selectedFontSet(fonts) })
    void workspace.changeAtOnce({ fonts }, { fonts })
  }

  return {
    isRefining,
    isRedoing,
    isOrderingMore,
    isHeld,
    isCreating: computed(() => customOrders.value > 0),
    createOpen,
    cooldownHolds,
    requestMoreImages,
    createCustomImages,
    redoBoardImages,
    redrawImage,
    isDisliked,
    toggleDislike,
    saveColors,
    chooseFontSet,
    chooseFontFace,
  }
}

export type BoardActions = ReturnType<typeof useBoardActions>

function withDislike(image: MoodImage, disliked: boolean): MoodImage {
  // A picture that isn't disliked loses the key altogether instead of carrying false.
  const { disliked: _before, ...others } = image
  return disliked ? { ...others, disliked } : others
}

function nextPaint(): Promise<void> {
  // A frame callback runs before the browser paints; the timeout set inside it lets that paint go
  // first.
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
  })
}
