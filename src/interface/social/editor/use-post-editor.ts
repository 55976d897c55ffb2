import { computed, nextTick, onScopeDispose, type Ref, ref, watch } from 'vue'
import { useEventListener } from '@vueuse/core'
import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '#interface/messages.ts'
import type { Brand } from '#shared/brands/brands.ts'
import {
  hasPicturesUnderway,
  isSocialPostBusy,
  isWaitingForPictures,
  type SocialCreation,
  socialCreationFormats,
} from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { socialExport } from '../social-export.ts'
import { socialPostLook } from '../social-post-look.ts'
import { useSocialStore } from '../use-social-store.ts'
import { useEditorSelection } from './use-editor-selection.ts'
import { usePostForm } from './use-post-form.ts'
import { type PostEditorEvents, usePostOrders } from './use-post-orders.ts'
import { usePostWork } from './use-post-work.ts'
import { useShownFormat } from './use-shown-format.ts'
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

/**
 * Everything about the post in the drawer. It joins parts that don't know each other: the working copy, the work of
 * models, the form, the format that is shown, the selection and the export. Orders are given with several of them.
 */
export function usePostEditor(input: PostEditorInput, open: Ref<boolean>, tell: PostEditorEvents) {
  const store = useSocialStore()
  const { notifyError } = useNotify()
  const { exportCreation, exportingIds } = socialExport()

  const postId = ref<string | null>(null)
  const post = computed(() => input.creations.find(({ id }) => id === postId.value) ?? null)

  const form = usePostForm(() => input.brands)
  const selection = useEditorSelection()
  const work = usePostWork()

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

  const shown = useShownFormat(
    () => post.value,
    () => (state.value === 'form' ? form.wishes.formats : undefined),
  )
  const { format } = shown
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

  let isPageLeft = false
  const orders = usePostOrders({
    post,
    brand,
    shown,
    state,
    isReviewed,
    waitsForPictures,
    isOpen: () => open.value && !isPageLeft,
    folderId: () => input.folderId,
    form,
    work,
    copy,
    tell: {
      ...tell,
      created: (created) => {
        tell.created(created)
        postId.value = created.id
        format.value = created.formats[0] ?? ''
      },
    },
  })

  watch(open, (isOpen) => (isOpen ? begin() : leave()), { immediate: true })

  function begin(): void {
    const edited = input.mode === 'edit' ? input.creations.find(({ id }) => id === input.creationId) : null
    if (!edited || edited.id !== postId.value) work.forget()
    postId.value = edited?.id ?? null
    shown.showWhenReady([])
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
    if (!answer.ok) {
      notifyError(answer)
      form.drop()
    }
    open.value = false
  })

  // A change made just before the window closes, too.
  useEventListener(window, 'pagehide', () => tellOpenSheet(null))
  useEventListener(window, 'beforeunload', () => void copy.flush())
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
    ...orders,
    cancel,
    dismissRun,
    exportPost,
    exporting: computed(() => exportingIds.value.length > 0),
    laidOut: computed(() => (post.value ? socialCreationFormats(post.value) : [])),
  }
}

export type PostEditor = ReturnType<typeof usePostEditor>
