import { computed, reactive, ref } from 'vue'
import type { SocialCreateRequest } from '#bridge/social.ts'
import { type Brand, isBrandReady } from '#shared/brands/brands.ts'
import { DEFAULT_SOCIAL_FORMAT } from '#shared/social/social-formats.ts'
import { SOCIAL_POOL_MAX, type SocialPostType } from '#shared/social/social-template.ts'
import { useSocialFormats } from '../use-social-formats.ts'
import { LAYOUT_CENTS } from './post-costs.ts'
import { usePostMentions } from './use-post-mentions.ts'
import { usePostModels } from './use-post-models.ts'

/** What was asked for each post: who tries again doesn't write it again. */
const briefs = new Map<string, string>()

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

  /** For a post that has failed, `retried` tells what it was to be. */
  async function reset(retried: { id?: string; brandId: string | null; formats?: string[] }): Promise<void> {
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
    text.value = briefs.get(retried.id ?? '') ?? ''
    mentions.reset()
    await models.load(wishes.brandId)
    modelId.value ??= models.textModels.value[0]?.value
    imageModelId.value ??= models.imageModels.value[0]?.value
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
    toggleFormat,
    request,
    remember: (id: string) => briefs.set(id, text.value),
  }
}

export type PostForm = ReturnType<typeof usePostForm>
