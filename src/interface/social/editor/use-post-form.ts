import { computed, reactive, ref } from 'vue'
import type { SocialCreateRequest } from '#bridge/social.ts'
import { type Brand, isBrandReady } from '#shared/brands/brands.ts'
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

/** What the user wants of a new post. */
export function usePostForm(brands: () => readonly Brand[]) {
  const { getOrder } = useSocialStore()
  const { formats, enabledFormats } = useSocialFormats()
  const models = usePostModels()
  const wishes = reactive<PostWishes>({
    brandId: null,
    postType: 'any',
    formats: [DEFAULT_SOCIAL_FORMAT],
    usesImages: false,
    fileNames: [],
    generatesImage: false,
    imageCount: 1,
    choosesModel: false,
  })
  const mentions = usePostMentions(() => (wishes.generatesImage = true))
  /** They outlast the form. */
  const imageModelId = ref<string>()
  const modelId = ref<string>()
  /** With mentions and without. */
  const text = ref('')
  const brief = ref('')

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

  /** The drawer may have gone on to another post while an answer was on its way. */
  let turn = 0

  /** `order` is a new post that was begun earlier. */
  async function reset(retried: {
    id?: string
    brandId: string | null
    formats?: string[]
    order?: SocialCreateRequest
  }): Promise<void> {
    const begun = ++turn
    const [firstEnabled] = enabledFormats.value
    const isOffered = enabledFormats.value.some(({ id }) => id === DEFAULT_SOCIAL_FORMAT)
    const format = isOffered ? DEFAULT_SOCIAL_FORMAT : (firstEnabled?.id ?? DEFAULT_SOCIAL_FORMAT)
    Object.assign(wishes, {
      brandId: retried.brandId ?? readyBrands.value[0]?.id ?? null,
      postType: 'any',
      formats: retried.formats ?? [format],
      usesImages: false,
      fileNames: [],
      generatesImage: false,
      imageCount: 1,
      choosesModel: false,
    })
    text.value = ''
    mentions.choose({ characterId: null, styleId: null })
    if (retried.order) fill(retried.order)
    await Promise.all([models.load(wishes.brandId), retried.id && restore(retried.id, begun)])
    modelId.value ??= models.textModels.value[0]?.value
    imageModelId.value ??= models.imageModels.value[0]?.value
  }

  /** What a post that failed was to be, with the pictures that are paid for: only the missing ones are drawn. */
  async function restore(id: string, begun = ++turn): Promise<void> {
    const answer = await getOrder(id)
    if (begun === turn && answer.ok && answer.order) fill(answer.order)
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
    text.value = order.text ?? order.brief
    mentions.choose({ characterId: order.characterId ?? null, styleId: order.styleId ?? null })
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
    readyBrands,
    offeredFormats,
    imageLimit,
    cents,
    models,
    mentions: mentions.kinds,
    reset,
    restore,
    toggleFormat,
    request,
  }
}

export type PostForm = ReturnType<typeof usePostForm>
