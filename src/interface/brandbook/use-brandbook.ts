/*
 * Holds the state of one brand's book and carries out what is ordered in it. Opening calls `load`,
 * which fills the copy, the state and the refined pages; theme and plan are computed from them,
 * and later changes to the state go through `save`. Orders can outlast the drawer, so the maps of
 * pages in work and open books live at module level, and a finished order asks `bookToday` which
 * instance should take its result. Failed orders are noted by brand and place, and their words go
 * back to the draft of that place.
 */
import { computed, nextTick, onBeforeUnmount, onMounted, reactive, ref, shallowRef, watch } from 'vue'
import { brandbookOpenFor } from '#interface/brands/brandbook-open-for.ts'
import { isInSight } from '#interface/base/in-sight.ts'
import { failureText, keptFailureText, useNotify } from '#interface/base/use-notify.ts'
import { bridge, optionalBridge } from '#interface/bridge.ts'
import { translate } from '#interface/messages.ts'
import { brandDraft, giveBack, takeBack } from '#interface/prompt/prompt-draft.ts'
import type { PromptSubmit } from '#interface/prompt/prompt-submit.ts'
import type { BrandbookCopy } from '#shared/brandbook/brandbook-copy.ts'
import {
  brandbookFileRef,
  type BrandbookState,
  EMPTY_BRANDBOOK_STATE,
  SLOT_IMAGES_MAX,
} from '#shared/brandbook/brandbook-state.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import { pageWishes, pageWishId } from './brandbook-editing.ts'
import { type FailedBookOrder, failedOrdersOf, forgetFailedOrder, noteFailedOrder } from './failed-orders.ts'
import { keepUnchangedPages, pageVariantCount } from './brandbook-pages.ts'
import { findDeletedPictures } from './deleted-pictures.ts'
import { type BrandbookPlan, planBrandbookPages } from './plan-brandbook.ts'
import { leaveOutPictures } from './slot-pictures.ts'
import { useBrandbookTheme } from './use-brandbook-theme.ts'

export type BrandbookDrawerView = 'loading' | 'choose' | 'boosting' | 'book'

/**
 * Brand and pictures come as functions, so computed values follow them and code after an await
 * reads the present ones.
 */
interface BrandbookSource {
  brand: () => Brand
  images: () => readonly MoodImage[]
  patternShots: () => readonly MoodImage[]
  open: () => boolean
  /** Has one picture made for the brand's board. */
  generate: (order: PromptSubmit) => Promise<string[]>
  /** Has a failed picture of the board drawn again. */
  redrawImage: (image: MoodImage) => Promise<void>
}

interface OpenBook {
  showRefined: (pageId: string, html: string) => void
  putFirst: (slotKey: string, id: string) => void
}

/** Pages that are being refined, by brand: the work goes on when its book is left. */
const pagesInWork = reactive(new Map<string, Set<string>>())
/** By brand, the book that is open: it takes over what was ordered before. */
const openBooks = new Map<string, OpenBook>()

/** A brand's book as the user has it before them: its texts, its choices and all that runs on it. */
export function useBrandbook({ brand, images, patternShots, open, generate, redrawImage }: BrandbookSource) {
  const { notifyError } = useNotify()
  // `leave` compares this object by identity to tell its own entry in `openBooks` from that of
  // another instance.
  const thisBook: OpenBook = { showRefined, putFirst }
  const view = ref<BrandbookDrawerView>('loading')
  const copy = shallowRef<BrandbookCopy | null>(null)
  const state = shallowRef<BrandbookState>(EMPTY_BRANDBOOK_STATE)
  const aiPages = shallowRef<Record<string, string>>({})
  const deleted = shallowRef<ReadonlySet<string>>(new Set())
  const costs = shallowRef({ boost: 0, pageEdit: 0 })
  const isBoosting = ref(false)
  // The empty set is not part of the map, so adding to it would reach nobody; `editPage` puts a
  // new set into the map instead.
  const aiEditing = computed(() => pagesInWork.get(brand().id) ?? new Set<string>())

  const { theme, logoReady } = useBrandbookTheme(brand, open, () => state.value.dark)
  // Vue hands a computed getter its previous value, which lets the new pages be compared with
  // those before. On the first run there is none.
  const plan = computed((before?: BrandbookPlan) => {
    const planned = planBrandbookPages({
      ...leaveOutPictures(pictures(), deleted.value),
      brand: brand(),
      copy: copy.value,
      labels: theme.value.labels,
      aiPageIds: new Set(Object.keys(aiPages.value)),
      hasLockups: Boolean(theme.value.logo?.lockups),
    })
    return { ...planned, pages: keepUnchangedPages(planned.pages, before?.pages ?? []) }
  })

  function pictures() {
    return { images: images(), patternShots: patternShots(), state: state.value }
  }

  /** The screen never waits for it. */
  function save(changes: Partial<BrandbookState>): void {
    // The screen changes before the answer is there, and a failed save is told but not rolled
    // back. The state sits in a shallowRef, so it must be replaced, not changed in place.
    state.value = { ...state.value, ...changes }
    // The whole state is sent, not just the changes, as a plain copy detached from the one on
    // screen.
    bridge.saveBrandbookState(brand().id, JSON.parse(JSON.stringify(state.value))).then(
      (answer) => answer.ok || notifyError(answer),
      (error: unknown) => notifyError(error),
    )
  }

  async function load(): Promise<void> {
    view.value = 'loading'
    const { id } = brand()
    try {
      const answer = await bridge.getBrandbookCopy(id)
      // The brand may have changed during the await; the late answer must not overwrite the new
      // one's book.
      if (id !== brand().id) return
      if (!answer.ok) throw answer
      copy.value = answer.copy
      state.value = answer.state
      aiPages.value = answer.pages
      costs.value = { boost: answer.boostCostCents, pageEdit: answer.pageEditCostCents }
      // A load can end after the drawer was closed, and `bookToday` also loads for an unmounted
      // one. Neither may register as the open book.
      if (open() && !isGone) openBooks.set(id, thisBook)
      // This comes before the view changes, because showing the book stores the planned layout,
      // and deleted pictures should not get into it.
      deleted.value = await findDeletedPictures(pictures())
      if (id !== brand().id) return
      // With a copy at hand the book is shown, even if the answer says that boosting goes on.
      isBoosting.value = !answer.copy && answer.boosting
      if (isBoosting.value) view.value = 'boosting'
      else view.value = answer.copy || answer.state.basicSeen ? 'book' : 'choose'
    } catch (error) {
      notifyError(error)
      view.value = 'choose'
    }
  }

  function showBasic(): void {
    view.value = 'book'
    if (!state.value.basicSeen) save({ basicSeen: true })
  }

  /** The call of this very drawer is under way: its end is told by the answer, not by the event. */
  let ownBoost = false

  async function boost(): Promise<void> {
    // A second call would order the same work twice.
    if (isBoosting.value) return
    isBoosting.value = true
    ownBoost = true
    view.value = 'boosting'
    try {
      const answer = await bridge.boostBrandbook(brand().id)
      if (!answer.ok) throw answer
      copy.value = answer.copy
      view.value = 'book'
    } catch (error) {
      boostFailed(error)
    } finally {
      ownBoost = false
      isBoosting.value = false
    }
  }

  // Goes back to the book if there was a copy already, otherwise to the choice. A closed drawer
  // stays silent.
  function boostFailed(error: unknown): void {
    if (open()) notifyError(error)
    view.value = copy.value ? 'book' : 'choose'
  }

  let stopListening: (() => void) | undefined
  onMounted(() => {
    stopListening = optionalBridge.onBrandbookBoosted?.((event) => {
      // Only a boost that `load` found under way is ended by the event; `boost` handles its own
      // answer.
      if (event.brandId !== brand().id || ownBoost || !isBoosting.value) return
      isBoosting.value = false
      if (event.ok) void load()
      else boostFailed(event.error ?? translate('common.error'))
    })
  })

  watch(
    open,
    (isOpen) => {
      if (isOpen) {
        brandbookOpenFor.value = brand().id
        void load()
      } else {
        leave()
      }
    },
    { immediate: true },
  )
  // The immediate watcher above has already started `load` when this line runs. That works because
  // `load` reads `isGone` only after an await; a read before it would throw.
  let isGone = false
  onBeforeUnmount(() => {
    isGone = true
    stopListening?.()
    leave()
  })

  function leave(): void {
    // Another instance may have registered for the same brand since, and its entry has to stay.
    if (openBooks.get(brand().id) === thisBook) openBooks.delete(brand().id)
    if (brandbookOpenFor.value === brand().id) brandbookOpenFor.value = null
  }

  // The first showing decides which picture stands where.
  watch(
    () => (view.value === 'book' ? plan.value.layout : null),
    (planned) => {
      if (!planned) return
      const saved = state.value.layout
      // Saved places win over planned ones, and new ones are added: planned {a: 1, b: 2} with
      // saved {a: 9} gives {a: 9, b: 2}.
      const slots = { ...planned.slots, ...saved?.slots }
      const gallery = saved?.gallery.length ? saved.gallery : planned.gallery
      const isKnown =
        saved &&
        Object.keys(slots).length === Object.keys(saved.slots).length &&
        gallery.length === saved.gallery.length
      // Saving changes the state and can run this watcher again. The counts agree then, which ends
      // the round.
      if (!isKnown) save({ layout: { slots, gallery } })
    },
  )

  function turnLook(pageId: string, delta: number): void {
    const count = pageVariantCount(pageId in aiPages.value)
    // Adding `count` keeps a step back from going negative: with 3 looks, -1 from look 0 gives (0
    // - 1 + 3) % 3 = 2.
    const look = ((state.value.variants[pageId] ?? 0) + delta + count) % count
    save({ variants: { ...state.value.variants, [pageId]: look } })
  }

  // A failed order holds the picture as it was when it failed, so the present status is looked up
  // by id. It is undefined once the picture has left the board.
  const statusNow = ({ id }: MoodImage) => images().find((image) => image.id === id)?.status
  /** Without the pictures that have left the board. */
  const failedOrders = computed(() =>
    failedOrdersOf(brand().id).filter(
      (failed) => failed.kind !== 'picture' || statusNow(failed.image) === 'failed',
    ),
  )
  // They can be drawn again on the board as well.
  watch(
    () =>
      failedOrdersOf(brand().id).flatMap((failed) => {
        if (view.value !== 'book' || failed.kind !== 'picture') return []
        return ['processing', 'completed'].includes(statusNow(failed.image) ?? '') ? [failed] : []
      }),
    (drawnAgain) => {
      for (const { place, image } of drawnAgain) {
        takeBack(brandDraft(brand().id, place), image.prompt, image.referenceFileNames)
        putFirst(place, image.id)
      }
    },
  )

  function putFirst(slotKey: string, id: string): void {
    forgetFailedOrder(brand().id, slotKey)
    // An id that is already there moves to the front instead of appearing twice: b put into [a, b]
    // gives [b, a]. Beyond the maximum the last ones drop out.
    const older = (state.value.images[slotKey] ?? []).filter((known) => known !== id)
    save({ images: { ...state.value.images, [slotKey]: [id, ...older].slice(0, SLOT_IMAGES_MAX) } })
  }

  async function redraw(slotKey: string, order: PromptSubmit): Promise<void> {
    // Kept from before the await, as the picture belongs to the brand it was ordered for.
    const { id: brandId } = brand()
    forgetFailedOrder(brandId, slotKey)
    const { prompt, referenceFileNames, ownReferenceCount } = order
    // One picture is ordered whatever the order said, and no id in the answer means that it was
    // refused.
    const [id] = await generate({ ...order, generations: 1, referenceFileNames: [...referenceFileNames] })
    if (id) return (await bookToday(brandId)).putFirst(slotKey, id)
    // Only the first `ownReferenceCount` references go back to the draft: with 3 names and a count
    // of 2, the third is left out.
    giveBack(brandDraft(brandId, slotKey), prompt, referenceFileNames.slice(0, ownReferenceCount))
    const reason = translate('brands.brandbook.imageFailed')
    noteFailedOrder(brandId, { kind: 'refused', place: slotKey, reason, order })
  }

  /** Of a picture. A page is read anew for it, as it stands there now. */
  async function orderAgain(failed: FailedBookOrder): Promise<void> {
    // The picture is not put back here: the watcher on failed orders does that once its status is
    // processing or completed.
    if (failed.kind === 'picture') await redrawImage(failed.image)
    if (failed.kind !== 'refused') return
    const { prompt, referenceFileNames } = failed.order
    takeBack(brandDraft(brand().id, failed.place), prompt, referenceFileNames)
    await redraw(failed.place, failed.order)
  }

  // What could not be drawn, also while nobody looked, leaves its place to the picture before, and its words wait there.
  watch(
    () => (view.value === 'book' ? failedPictures(state.value, images()) : []),
    (failed) => {
      // Saving below takes the failed picture off the front, so the next run finds nothing, unless
      // the one behind it has failed too and is handled in turn.
      if (failed.length === 0) return
      const left = { ...state.value.images }
      for (const { slot, image } of failed) {
        const { prompt, referenceFileNames = [], useLogo } = image
        // With `useLogo` the first reference is held back: [x, a, b] gives back [a, b].
        giveBack(brandDraft(brand().id, slot), prompt, referenceFileNames.slice(useLogo ? 1 : 0))
        const reason = [
          translate('brands.brandbook.imageFailed'),
          image.error && keptFailureText(image.error),
        ]
        noteFailedOrder(brand().id, {
          kind: 'picture',
          place: slot,
          reason: reason.filter(Boolean).join(' '),
          image,
        })
        left[slot] = left[slot]?.slice(1) ?? []
      }
      // A place without pictures loses its key rather than keeping an empty list.
      save({ images: Object.fromEntries(Object.entries(left).filter(([, ids]) => ids.length > 0)) })
    },
  )

  function showRefined(pageId: string, html: string): void {
    aiPages.value = { ...aiPages.value, [pageId]: html }
    // The saved state gets only the choice of look; the html stays in `aiPages`.
    save({ variants: { ...state.value.variants, [pageId]: 3 } })
  }

  /** The one that what was ordered here belongs to by now. */
  async function bookToday(brandId: string): Promise<OpenBook> {
    const opened = openBooks.get(brandId)
    if (opened) return opened
    // Its brand was left meanwhile, and may have been opened again: what was chosen there stays.
    if (isGone) await load()
    // Looked up again, as another instance may have opened during the load. With none open, this
    // one still takes the result and saves it.
    return openBooks.get(brandId) ?? thisBook
  }

  /** Unless the page itself says so, and the user sees it. */
  async function tellOfPage(pageId: string, failure: unknown): Promise<void> {
    // The page needs a render to show the failure just noted; before that it would not be found.
    await nextTick()
    if (!isInSight(`[data-bb-sheet="${CSS.escape(pageId)}"] .bb-failed`)) notifyError(failure)
  }

  async function editPage(pageId: string, instruction: string, html: string): Promise<void> {
    const brandId = brand().id
    if (aiEditing.value.has(pageId)) return
    // A new set replaces the old one, so the end of an edit must fetch the set anew: A starts with
    // {A}, B makes it {A, B}, and A is then deleted from that one.
    pagesInWork.set(brandId, new Set([...aiEditing.value, pageId]))
    forgetFailedOrder(brandId, pageId)
    try {
      const answer = await bridge.editBrandbookPage({ brandId, pageId, html, instruction })
      if (!answer.ok) throw answer
      const wishId = pageWishId(brandId, pageId)
      // Others may have been typed since.
      if (pageWishes.for(wishId).trim() === instruction) pageWishes.keep(wishId, '')
      ;(await bookToday(brandId)).showRefined(pageId, answer.html)
    } catch (error) {
      noteFailedOrder(brandId, { kind: 'page', place: pageId, reason: failureText(error), instruction })
      void tellOfPage(pageId, error)
    } finally {
      pagesInWork.get(brandId)?.delete(pageId)
    }
  }

  return {
    view,
    copy,
    state,
    aiPages,
    costs,
    isBoosting,
    aiEditing,
    theme,
    logoReady,
    plan,
    save,
    showBasic,
    boost,
    turnLook,
    redraw,
    failedOrders,
    orderAgain,
    leaveFailed: ({ place }: FailedBookOrder) => forgetFailedOrder(brand().id, place),
    pick: (slotKey: string, fileName: string) => putFirst(slotKey, brandbookFileRef(fileName)),
    editPage,
  }
}

/** Of what the user has ordered. */
function failedPictures({ images: ordered }: BrandbookState, images: readonly MoodImage[]) {
  // Only the picture at the front counts; an older one that failed stays unnoticed until it gets
  // there. An empty list yields no id and no match.
  return Object.entries(ordered).flatMap(([slot, [id]]) => {
    const image = images.find((known) => known.id === id && known.status === 'failed')
    return image ? [{ slot, image }] : []
  })
}

export type Brandbook = ReturnType<typeof useBrandbook>
