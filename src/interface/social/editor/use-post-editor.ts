import { computed, nextTick, onScopeDispose, type Ref, ref, watch } from 'vue'
import { useEventListener } from '@vueuse/core'
import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '#interface/messages.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { socialFormat } from '#shared/social/social-formats.ts'
import {
  changedBefore,
  finishedFormats,
  hasPicturesUnderway,
  isSocialPostBusy,
  isWaitingForPictures,
  type SocialCreation,
  socialCreationFormats,
} from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { socialExport } from '../social-export.ts'
import { socialPostLook } from '../social-post-look.ts'
import { socialFormatLabel, useSocialFormats } from '../use-social-formats.ts'
import { useSocialStore } from '../use-social-store.ts'
import { formatReference } from './format-reference.ts'
import { formatsCents, LAYOUT_CENTS } from './post-costs.ts'
import { useEditorSelection } from './use-editor-selection.ts'
import { usePostForm } from './use-post-form.ts'
import { usePostWish } from './use-post-wish.ts'
import { usePostWork } from './use-post-work.ts'
import { useWorkingCopy } from './use-working-copy.ts'

/** What the page opens the editor with. */
export interface PostEditorInput {
  mode: 'new' | 'edit'
  brands: readonly Brand[]
  /** The page's posts; it keeps them current. */
  creations: readonly SocialCreation[]
  /** The post to edit. */
  creationId?: string | null
  /** Of a new post. */
  brandId?: string | null
  folderId?: string | null
}

export interface PostEditorEvents {
  created: (post: SocialCreation) => void
  updated: (post: SocialCreation) => void
  removed: (id: string) => void
}

/**
 * Everything about the post in the drawer. It joins parts that don't know each other: the working copy, the work of
 * models, the form, the selection and the export.
 */
export function usePostEditor(input: PostEditorInput, open: Ref<boolean>, tell: PostEditorEvents) {
  const store = useSocialStore()
  const { notifyError } = useNotify()
  const { enabledFormats } = useSocialFormats()
  const { exportCreation, exportingIds } = socialExport()

  const postId = ref<string | null>(null)
  /** The id of the format that is shown. */
  const format = ref('')
  const post = computed(() => input.creations.find(({ id }) => id === postId.value) ?? null)

  const form = usePostForm(() => input.brands)
  const selection = useEditorSelection()
  const work = usePostWork()
  const copy = useWorkingCopy({
    store,
    post: () => post.value,
    format: () => format.value,
    saved: tell.updated,
    failed: notifyError,
    pictures: (layout) => socialPostLook(brand.value, post.value?.look, layout).pool,
    overtaken: (isShown) => {
      const lost = [postId.value, format.value].join()
      const undo = () => lost === [postId.value, format.value].join() && travel('undo')
      notifyError(translate('social.overtaken.text'), translate('social.overtaken.title'), {
        color: 'warning',
        duration: 15_000,
        actions: isShown ? [{ label: translate('social.layout.undo'), onClick: undo }] : undefined,
      })
    },
  })

  const request = computed(() => form.request(input.folderId ?? post.value?.folderId ?? null))
  const brandId = computed(() => (post.value ? post.value.brandId : form.wishes.brandId))
  const brand = computed(() => input.brands.find(({ id }) => id === brandId.value))
  const primary = computed(() => post.value?.layouts[post.value.formats[0] ?? ''])
  /** A model goes over the finished post, and nobody here has asked for it: whoever is writing goes on. */
  const isReviewed = computed(() => {
    const { run } = post.value ?? {}
    return run?.kind === 'refine' && !run.error && primary.value !== undefined && !work.isOwn(post.value)
  })
  const state = computed((): 'form' | 'working' | 'done' => {
    if (work.sent.value) return 'working'
    if (!post.value) return 'form'
    if (isSocialPostBusy(post.value) && !isReviewed.value) return 'working'
    return primary.value ? 'done' : 'form'
  })
  const locked = computed(
    () => state.value !== 'done' || isReviewed.value || work.preparing.value || exportingIds.value.length > 0,
  )
  const waitsForPictures = computed(() => primary.value !== undefined && isWaitingForPictures(primary.value))
  /** They would be missing in what is exported. */
  const picturesUnderway = computed(() => post.value !== null && hasPicturesUnderway(post.value))
  const hasLayout = computed(() => copy.layout.value !== null)
  /** The same list while layers are edited: what it belongs to isn't drawn anew with every step. */
  const pool = computed(() => copy.layout.value?.pool)
  const look = computed(() =>
    hasLayout.value ? socialPostLook(brand.value, post.value?.look, { pool: pool.value }) : null,
  )

  /** What the review is about: the last picture has just landed. */
  const picturesLanded = ref(false)
  watch([waitsForPictures, isReviewed, postId], ([waits, reviews, id], [waited, reviewed, idBefore]) => {
    if (id !== idBefore || (reviewed && !reviews)) picturesLanded.value = false
    else if (waited && !waits) picturesLanded.value = true
  })

  const { instruction, changesAllFormats, forgetWords } = usePostWish(() => post.value)
  /** Formats that were added last: the first that is ready will be shown. */
  let added: string[] = []

  watch(open, (isOpen) => (isOpen ? begin() : leave()), { immediate: true })

  function begin(): void {
    const edited = input.mode === 'edit' ? input.creations.find(({ id }) => id === input.creationId) : null
    if (!edited || edited.id !== postId.value) work.forget()
    postId.value = edited?.id ?? null
    added = []
    selection.clear()
    openForm(edited)
    format.value = edited?.formats[0] ?? form.wishes.formats[0] ?? ''
  }

  function openForm(failed: SocialCreation | null | undefined): void {
    form.open(failed ?? { brandId: input.brandId ?? null }).catch(notifyError)
  }

  function cancel(): void {
    if (state.value === 'form') form.drop()
    open.value = false
  }

  function leave(): void {
    if (state.value === 'form') form.keep()
    void copy.flush()
    selection.clear()
  }

  // Nobody hears of a kill.
  watch(form.draftNow, () => open.value && state.value === 'form' && form.keep())

  // What was selected belongs to what was shown.
  watch([postId, format, state], selection.clear)
  watch(locked, (isLocked) => isLocked && selection.clear())

  /** What the sheet covers is out of reach. */
  const isSheetOpen = computed(
    () => !locked.value && (selection.gridOpen.value || selection.selection.value !== null),
  )
  // A review would close the sheet in the middle of a word: it waits until all words are stored.
  watch([isSheetOpen, postId], ([isOpen, id]) => tellOpenSheet(isOpen ? id : null))

  function tellOpenSheet(id: string | null): void {
    if (id === null) void copy.flush()
    store.tellOpenSheet(id)
  }

  watch(
    () => form.wishes.formats,
    (chosen) => {
      if (state.value === 'form' && !chosen.includes(format.value)) format.value = chosen[0] ?? ''
    },
  )
  watch(
    () => post.value?.formats,
    (formats) => {
      if (formats && !formats.includes(format.value)) format.value = formats[0] ?? ''
    },
  )
  watch([() => post.value?.run, postId], ([run, shown], [before, shownBefore]) => {
    if (shown !== shownBefore || run !== null || before?.kind !== 'formats' || before.error || !post.value)
      return
    const ready = socialCreationFormats(post.value)
    const wanted = added.length > 0 ? added : post.value.formats.slice(1)
    format.value = wanted.find((id) => ready.includes(id)) ?? format.value
    added = []
  })
  // What has failed is there to be tried again, with the pictures drawn for it.
  watch(
    () => post.value?.run,
    (run, before) => {
      const hasFailed = run?.error && before?.error === null && run.startedAt === before.startedAt
      if (hasFailed && run.kind === 'generate') openForm(post.value)
    },
  )
  // Deleted elsewhere.
  watch(post, async (now, before) => {
    if (now || !before || before.id !== postId.value || !open.value) return
    const answer = await store.getCreation(before.id)
    if (!answer.ok) notifyError(answer)
    cancel()
  })

  // A change made just before the window closes, too.
  useEventListener(window, 'pagehide', () => tellOpenSheet(null))
  useEventListener(window, 'beforeunload', () => void copy.flush())
  let isPageLeft = false
  onScopeDispose(() => {
    isPageLeft = true
    if (open.value) leave()
    tellOpenSheet(null)
  })

  /** The canvas finishes what is under way first. */
  let finishGesture = () => {}

  /** The layout with everything that the user has done until now, stored and drawn. */
  async function settleLayout(): Promise<SocialTemplate | null> {
    finishGesture()
    await copy.settle()
    await nextTick()
    return copy.layout.value
  }

  function travel(direction: 'undo' | 'redo'): void {
    if (locked.value) return
    finishGesture()
    copy[direction]()
  }

  const canAct = computed(() => {
    if (work.preparing.value || isReviewed.value || state.value === 'working') return false
    // Its pictures that are paid for would be bought again.
    if (state.value === 'form') return request.value !== null && !form.awaitsOrder.value
    return copy.layout.value !== null && instruction.value.trim() !== '' && !waitsForPictures.value
  })

  /** The post whose next change was sent while its last edit, or a picture for it, is still being saved. */
  const settling = ref<string | null>(null)
  /** The button waits for something before it can act. */
  const isGettingReady = computed(() =>
    state.value === 'form'
      ? work.preparing.value || form.awaitsOrder.value
      : settling.value !== null && settling.value === postId.value,
  )

  /** What the primary button does. */
  async function act(): Promise<void> {
    if (!canAct.value) return
    await (state.value === 'form' ? work.prepare(create) : refine())
  }

  /** The failed attempt goes once there is a new one: a refusal loses nothing. */
  async function create(): Promise<void> {
    if (!(await form.picturesArrived())) return
    // Then the form waits with all that it has.
    if (isPageLeft || !open.value) return
    const wanted = request.value
    const failed = post.value
    if (!wanted) return
    const forgetForm = form.keep()
    const begun = await work.begin(
      { kind: 'generate', text: wanted.brief },
      () => store.create(wanted),
      (created) => {
        forgetForm()
        tell.created(created)
        postId.value = created.id
        format.value = created.formats[0] ?? ''
      },
    )
    if (!begun || !failed) return
    const answer = await store.deleteCreation(failed.id)
    if (answer.ok) tell.removed(failed.id)
  }

  const refinesAll = computed(() => {
    const { approved = false, formats = [] } = post.value ?? {}
    return changesAllFormats.value && approved && formats.length > 1
  })
  /** Each format is changed by itself. */
  const refineCents = computed(() => {
    if (!post.value || !refinesAll.value) return LAYOUT_CENTS
    const changed = changedBefore(post.value, instruction.value.trim())
    const missing = finishedFormats(post.value, format.value).filter((id) => !changed.includes(id))
    return missing.length * LAYOUT_CENTS
  })

  async function refine(): Promise<void> {
    const { id } = post.value ?? {}
    if (!id) return
    const text = instruction.value.trim()
    const order = { id, format: format.value, instruction: text, allFormats: refinesAll.value }
    // While a review holds the last edit back, the user may go on to another post with words of its own.
    settling.value = id
    const isStored = await copy.settle()
    if (settling.value === id) settling.value = null
    if (!isStored) return
    await work.begin(
      { kind: 'refine', text },
      () => store.refine(order),
      (refined) => {
        forgetWords(id)
        tell.updated(refined)
      },
    )
  }

  /** The post as it is stored, with all that was changed until now. */
  async function storedPost(id: string): Promise<SocialCreation> {
    if (!(await copy.settle())) throw new Error(translate('social.referenceFailed'))
    const answer = await store.getCreation(id)
    if (!answer.ok) throw new Error(answer.error)
    return answer.creation
  }

  /** Not laid out yet: they wait for the approval, or have failed. */
  const missingFormats = computed(() => {
    const { formats = [], layouts = {} } = post.value ?? {}
    return formats.slice(1).filter((id) => !layouts[id])
  })
  const approvalCents = computed(() => formatsCents(missingFormats.value.length, true))

  async function approve(): Promise<void> {
    const { id } = post.value ?? {}
    if (!id || waitsForPictures.value) return
    const [itsBrand, missing] = [brand.value, missingFormats.value]
    await work.prepare(async () => {
      const approved = await storedPost(id)
      const reference = await formatReference(approved, itsBrand)
      added = missing
      const text = formatLabels(missing)
      await work.begin({ kind: 'formats', text }, () => store.approve(id, reference), tell.updated)
    })
  }

  /** Those that the post could still get. */
  const addableFormats = computed(() =>
    enabledFormats.value.filter(({ id }) => !post.value?.formats.includes(id)),
  )

  async function addFormats(formats: string[]): Promise<void> {
    const { id, approved } = post.value ?? {}
    if (!id || formats.length === 0) return
    const itsBrand = brand.value
    await work.prepare(async () => {
      const stored = await storedPost(id)
      if (!approved) {
        // They are laid out once the user approves the first one.
        const answer = await store.addFormats(id, formats)
        if (!answer.ok) throw new Error(answer.error)
        return tell.updated(answer.creation)
      }
      const reference = await formatReference(stored, itsBrand)
      const send = () => store.addFormats(id, formats, reference)
      added = formats
      const begun = await work.begin({ kind: 'formats', text: formatLabels(formats) }, send, tell.updated)
      if (!begun) added = []
    })
  }

  /** The post is looked over once its last picture is there. */
  const redrawCents = computed(() =>
    (post.value?.missingPictures ?? []).reduce(
      (cents, { modelId }) => cents + (form.models.centsByModel.value.get(modelId) ?? 0),
      LAYOUT_CENTS,
    ),
  )

  async function redrawPictures(): Promise<void> {
    const { id } = post.value ?? {}
    if (!id) return
    await work.prepare(async () => {
      // What the user has just put in by hand isn't bought.
      if (!(await copy.settle())) return
      const answer = await store.redrawPictures(id)
      if (!answer.ok) throw new Error(answer.error)
      tell.updated(answer.creation)
    })
  }

  async function dismissRun(): Promise<void> {
    const { id } = post.value ?? {}
    if (!id) return
    const answer = await store.dismissRun(id)
    if (!answer.ok) notifyError(answer)
  }

  async function exportPost(): Promise<void> {
    const { id } = post.value ?? {}
    if (!id || !(await copy.settle())) return
    await nextTick()
    if (post.value) await exportCreation(post.value, brand.value)
  }

  return {
    post,
    format,
    brand,
    brandId,
    state,
    locked,
    look,
    waitsForPictures,
    picturesUnderway,
    isReviewed,
    picturesLanded,
    form,
    selection,
    isSheetOpen,
    work,
    copy,
    travel,
    settleLayout,
    onTravel: (finish: () => void) => (finishGesture = finish),
    instruction,
    changesAllFormats,
    canAct,
    isGettingReady,
    cancel,
    act,
    approve,
    refineCents,
    approvalCents,
    addableFormats,
    addFormats,
    redrawCents,
    redrawPictures,
    dismissRun,
    exportPost,
    exporting: computed(() => exportingIds.value.length > 0),
    laidOut: computed(() => (post.value ? socialCreationFormats(post.value) : [])),
  }
}

export type PostEditor = ReturnType<typeof usePostEditor>

function formatLabels(ids: readonly string[]): string {
  return ids.map((id) => socialFormatLabel(socialFormat(id))).join(', ')
}
