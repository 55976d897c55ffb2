import { computed, type Ref, ref } from 'vue'
import { translate } from '#interface/messages.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { socialFormat } from '#shared/social/social-formats.ts'
import { changedBefore, finishedFormats, type SocialCreation } from '#shared/social/social-posts.ts'
import { socialFormatLabel, useSocialFormats } from '../use-social-formats.ts'
import { useSocialStore } from '../use-social-store.ts'
import { formatReference } from './format-reference.ts'
import { formatsCents, LAYOUT_CENTS } from './post-costs.ts'
import type { PostForm } from './use-post-form.ts'
import { usePostWish } from './use-post-wish.ts'
import type { usePostWork } from './use-post-work.ts'
import type { useShownFormat } from './use-shown-format.ts'
import type { useWorkingCopy } from './use-working-copy.ts'

export interface PostEditorEvents {
  created: (post: SocialCreation) => void
  updated: (post: SocialCreation) => void
  removed: (id: string) => void
}

interface PostOrdersOptions {
  post: Ref<SocialCreation | null>
  brand: Ref<Brand | undefined>
  shown: ReturnType<typeof useShownFormat>
  state: Ref<'form' | 'working' | 'done'>
  isReviewed: Ref<boolean>
  waitsForPictures: Ref<boolean>
  /** False once the drawer is closed or its page is left. */
  isOpen: () => boolean
  /** Of a new post. */
  folderId: () => string | null | undefined
  form: PostForm
  work: ReturnType<typeof usePostWork>
  copy: ReturnType<typeof useWorkingCopy>
  tell: PostEditorEvents
}

/** What models are paid for on the post in the drawer: each order stands beside its price. */
export function usePostOrders({
  post,
  brand,
  shown: { format, showWhenReady },
  state,
  isReviewed,
  waitsForPictures,
  isOpen,
  folderId,
  form,
  work,
  copy,
  tell,
}: PostOrdersOptions) {
  const store = useSocialStore()
  const { enabledFormats } = useSocialFormats()
  const { instruction, changesAllFormats, forgetWords } = usePostWish(() => post.value)

  const request = computed(() => form.request(folderId() ?? post.value?.folderId ?? null))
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
      : settling.value !== null && settling.value === post.value?.id,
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
    if (!isOpen()) return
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
      showWhenReady(missing)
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
      showWhenReady(formats)
      const begun = await work.begin({ kind: 'formats', text: formatLabels(formats) }, send, tell.updated)
      if (!begun) showWhenReady([])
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

  return {
    instruction,
    changesAllFormats,
    canAct,
    isGettingReady,
    act,
    refineCents,
    approve,
    approvalCents,
    addableFormats,
    addFormats,
    redrawCents,
    redrawPictures,
  }
}

function formatLabels(ids: readonly string[]): string {
  return ids.map((id) => socialFormatLabel(socialFormat(id))).join(', ')
}
