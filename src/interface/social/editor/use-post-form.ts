import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { SocialCreateRequest } from '#bridge/social.ts'
import { fieldsLike } from '#interface/base/unsent-forms.ts'
import { unsentTable } from '#interface/base/unsent.ts'
import { createArrivingFiles } from '#interface/media/arriving-files.ts'
import { createMentionMemory, type MentionMemory } from '#interface/mentions/use-mention-text.ts'
import { type Brand, isBrandReady } from '#shared/brands/brands.ts'
import { isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'
import { DEFAULT_SOCIAL_FORMAT } from '#shared/social/social-formats.ts'
import { SOCIAL_POOL_MAX, type SocialPostType } from '#shared/social/social-template.ts'
import { useSocialFormats } from '../use-social-formats.ts'
import { useSocialStore } from '../use-social-store.ts'
import { LAYOUT_CENTS } from './post-costs.ts'
import { usePostMentions } from './use-post-mentions.ts'
import { usePostModels } from './use-post-models.ts'

interface PostWishes {
  brandId: string | null
  postType: SocialPostType | 'any'
  /** Ids; the first is designed, the others follow. */
  formats: string[]
  usesImages: boolean
  fileNames: string[]
  generatesImage: boolean
  imageCount: number
  choosesModel: boolean
}

/** A form as it was left, with or without words. */
interface PostDraft {
  wishes: PostWishes
  text: string
  characterId: string | null
  styleId: string | null
  imageModelId: string | undefined
  modelId: string | undefined
  /** What the post was to be hadn't been read yet. */
  awaitsOrder: boolean
}

function noWishes(): PostWishes {
  return {
    brandId: null,
    postType: 'any',
    formats: [DEFAULT_SOCIAL_FORMAT],
    usesImages: false,
    fileNames: [],
    generatesImage: false,
    imageCount: 1,
    choosesModel: false,
  }
}

/** By what they are for. */
const drafts = unsentTable('post', (stored): PostDraft | null => {
  if (!isRecord(stored) || !isRecord(stored['wishes'])) return null
  const { wishes } = stored
  return {
    wishes: { ...fieldsLike(wishes, noWishes()), brandId: trimmedText(wishes['brandId']) },
    text: textOrEmpty(stored['text']),
    characterId: trimmedText(stored['characterId']),
    styleId: trimmedText(stored['styleId']),
    imageModelId: trimmedText(stored['imageModelId']) ?? undefined,
    modelId: trimmedText(stored['modelId']) ?? undefined,
    awaitsOrder: stored['awaitsOrder'] === true,
  }
})
/** What their fields know of them beside the words. */
const memories = new Map<string, MentionMemory>()
/** Pictures that are still being taken in, and the form that was opened last: its page may be another one by then. */
const arriving = createArrivingFiles()
let latest: { subject: string; wishes: PostWishes } | undefined

/** Whom the form is for: a new post, begun on the page of a brand or of all, or one that has failed. */
export interface PostFormSubject {
  id?: string
  brandId: string | null
  formats?: readonly string[]
}

/** What the user wants of a new post. */
export function usePostForm(brands: () => readonly Brand[]) {
  const { getOrder } = useSocialStore()
  const { formats, enabledFormats } = useSocialFormats()
  const models = usePostModels()
  const wishes = reactive(noWishes())
  const mentions = usePostMentions(() => (wishes.generatesImage = true))
  /** They outlast the form. */
  const imageModelId = ref<string>()
  const modelId = ref<string>()
  /** With mentions and without. */
  const text = ref('')
  const brief = ref('')
  const mentionMemory = shallowRef(createMentionMemory())

  const readyBrands = computed(() => brands().filter(isBrandReady))
  const offeredFormats = computed(() =>
    formats.value.filter(
      ({ id }) => enabledFormats.value.some((format) => format.id === id) || wishes.formats.includes(id),
    ),
  )
  const imageLimit = computed(() =>
    Math.max(0, SOCIAL_POOL_MAX - (wishes.generatesImage ? wishes.imageCount : 0)),
  )
  const cents = computed(() => {
    if (!wishes.generatesImage) return LAYOUT_CENTS
    return LAYOUT_CENTS + (models.centsByModel.value.get(imageModelId.value ?? '') ?? 0) * wishes.imageCount
  })

  watch(formats, () => (wishes.formats = knownFormats(wishes.formats)))

  /** Some may have been deleted. */
  function knownFormats(wanted: readonly string[]): string[] {
    const known = wanted.filter((id) => formats.value.some((format) => format.id === id))
    if (known.length > 0) return known
    const offered = enabledFormats.value.map(({ id }) => id)
    return [
      offered.includes(DEFAULT_SOCIAL_FORMAT) ? DEFAULT_SOCIAL_FORMAT : (offered[0] ?? DEFAULT_SOCIAL_FORMAT),
    ]
  }

  let subject = ''
  /** What the post was to be is still being read. */
  const awaitsOrder = ref(false)
  /** What the form shows by itself isn't worth keeping. */
  let untouched = contentKey()
  /** The drawer may have gone on to another post while an answer was on its way. */
  let turn = 0

  /** As it was left, else as the post was to be that has failed, else empty. */
  async function open({ id, brandId, formats: wanted = [] }: PostFormSubject): Promise<void> {
    const opened = ++turn
    subject = id ?? `new/${brandId ?? ''}`
    latest = { subject, wishes }
    Object.assign(wishes, noWishes(), {
      brandId: brandId ?? readyBrands.value[0]?.id ?? null,
      formats: knownFormats(wanted),
    })
    text.value = ''
    mentions.choose({ characterId: null, styleId: null })
    untouched = contentKey()
    const draft = drafts.get(subject)
    mentionMemory.value = (draft && memories.get(subject)) ?? createMentionMemory()
    memories.set(subject, mentionMemory.value)
    if (draft) resume(draft)
    awaitsOrder.value = id !== undefined && draft?.awaitsOrder !== false
    await Promise.all([models.load(wishes.brandId), id && awaitsOrder.value && readOrder(id, opened)])
    modelId.value ??= models.textModels.value[0]?.value
    imageModelId.value ??= models.imageModels.value[0]?.value
  }

  /** With the pictures that are paid for: only the missing ones are drawn. */
  async function readOrder(id: string, opened: number): Promise<void> {
    const answer = await getOrder(id).finally(() => {
      if (opened === turn) awaitsOrder.value = false
    })
    if (opened !== turn || !answer.ok) return
    // Pictures can take a while to come back after a crash. Whoever has written something by then means that.
    const typed = text.value.trim() ? draftNow() : null
    if (answer.order) fill(answer.order)
    untouched = contentKey()
    if (typed) write(typed)
  }

  function fill(order: SocialCreateRequest): void {
    Object.assign(wishes, {
      postType: order.postType ?? 'any',
      usesImages: Boolean(order.fileNames?.length),
      fileNames: order.fileNames ?? [],
      generatesImage: order.generateImage === true,
      imageCount: order.imageCount ?? 1,
      choosesModel: Boolean(order.modelId),
    })
    modelId.value = order.modelId ?? modelId.value
    imageModelId.value = order.imageModelId ?? imageModelId.value
    const { characterId = null, styleId = null } = order
    write({ text: order.text ?? order.brief, characterId, styleId })
  }

  function write(draft: Pick<PostDraft, 'text' | 'characterId' | 'styleId'>): void {
    text.value = draft.text
    mentions.choose(draft)
  }

  function resume(draft: PostDraft): void {
    const { wishes: wanted } = draft
    const isOffered = readyBrands.value.some(({ id }) => id === wanted.brandId)
    const brandId = isOffered ? wanted.brandId : wishes.brandId
    Object.assign(wishes, structuredClone(wanted), { brandId, formats: knownFormats(wanted.formats) })
    modelId.value = draft.modelId ?? modelId.value
    imageModelId.value = draft.imageModelId ?? imageModelId.value
    write(draft)
  }

  function draftNow(): PostDraft {
    return {
      wishes: JSON.parse(JSON.stringify(wishes)),
      text: text.value,
      characterId: mentions.characterId.value,
      styleId: mentions.styleId.value,
      modelId: modelId.value,
      imageModelId: imageModelId.value,
      awaitsOrder: awaitsOrder.value,
    }
  }

  function contentKey(): string {
    return JSON.stringify([wishes, text.value, mentions.characterId.value, mentions.styleId.value])
  }

  /** The form goes out of sight. Answers what forgets it again, once it is sent. */
  function keep(): () => void {
    const kept = subject
    if (contentKey() === untouched) drafts.delete(kept)
    else drafts.set(kept, draftNow())
    return () => drafts.delete(kept)
  }

  /** The user doesn't want it any more. */
  function drop(): void {
    untouched = contentKey()
  }

  /** Nothing is ordered until they are there. The form may have been left by then, and waits with them. */
  function awaitPictures(saving: Promise<string[]>, count: number): void {
    const chosenFor = subject
    arriving.add(saving, count, (saved) => {
      const withSaved = (form: PostWishes) => [...new Set([...form.fileNames, ...saved])]
      if (latest?.subject === chosenFor) latest.wishes.fileNames = withSaved(latest.wishes)
      const draft = drafts.get(chosenFor)
      if (!draft) return
      drafts.set(chosenFor, { ...draft, wishes: { ...draft.wishes, fileNames: withSaved(draft.wishes) } })
    })
  }

  /** False when one of them couldn't be kept, of which its notice tells, or when the form is for another post by then. */
  async function picturesArrived(): Promise<boolean> {
    const asked = turn
    const areKept = await arriving.arrived()
    return asked === turn && areKept
  }

  /** They keep the order of the catalogue, and one always stays. */
  function toggleFormat(id: string, on: boolean): void {
    const chosen = new Set(wishes.formats)
    if (on) chosen.add(id)
    else if (chosen.size > 1) chosen.delete(id)
    wishes.formats = formats.value.map((format) => format.id).filter((known) => chosen.has(known))
  }

  function request(folderId: string | null): SocialCreateRequest | null {
    const { brandId, postType, generatesImage, imageCount } = wishes
    if (!brandId || !brief.value.trim()) return null
    return {
      brandId,
      folderId,
      postType,
      formats: wishes.formats,
      brief: brief.value.trim(),
      text: text.value,
      fileNames: wishes.usesImages ? wishes.fileNames : [],
      generateImage: generatesImage,
      imageModelId: generatesImage ? (imageModelId.value ?? null) : null,
      imageCount,
      modelId: wishes.choosesModel ? (modelId.value ?? null) : null,
      styleId: generatesImage ? mentions.styleId.value : null,
      characterId: generatesImage ? mentions.characterId.value : null,
    }
  }

  return {
    wishes,
    imageModelId,
    modelId,
    text,
    brief,
    awaitsOrder,
    mentionMemory,
    readyBrands,
    offeredFormats,
    imageLimit,
    cents,
    models,
    mentions: mentions.kinds,
    open,
    draftNow,
    keep,
    drop,
    awaitPictures,
    picturesArrived,
    toggleFormat,
    request,
  }
}

export type PostForm = ReturnType<typeof usePostForm>
