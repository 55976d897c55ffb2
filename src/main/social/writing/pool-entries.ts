import { readMediaImageForModel } from '#main/media/image-transforms.ts'
import type { ChatAttachment } from '#main/spending/openrouter/chat-completion.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { socialBrandImagePool } from '#shared/social/social-pictures.ts'

/** The longer side of a picture that a model is shown. */
export const SOCIAL_IMAGE_DETAIL_PX = 640

/** One picture of a post as the prompts know it. Its slot is its place in the pool. */
export interface SocialPoolEntry {
  /** Empty while the picture is being drawn. */
  fileName: string
  /** What the brand's board calls it, or what is being drawn. */
  title: string
  width: number | null
  height: number | null
  pending?: boolean
  /** It will arrive without a background. */
  transparent?: boolean
}

/** In the given order. Pictures that can't be read are left out: compare the count where every one is needed. */
export async function describePoolEntries(
  brand: Pick<Brand, 'moodImages'> | null,
  fileNames: readonly string[],
): Promise<SocialPoolEntry[]> {
  const entries = await Promise.all(fileNames.map((fileName) => describeEntry(brand, fileName)))
  return entries.filter((entry) => entry !== null)
}

/** Chosen pictures; without any, a post gets the first one of the brand's board that is still there. */
export async function describeChosenPictures(
  brand: Pick<Brand, 'moodImages'>,
  fileNames: readonly string[],
): Promise<SocialPoolEntry[]> {
  if (fileNames.length > 0) return describePoolEntries(brand, fileNames)
  for (const fileName of socialBrandImagePool(brand)) {
    const entry = await describeEntry(brand, fileName)
    if (entry) return [entry]
  }
  return []
}

async function describeEntry(
  brand: Pick<Brand, 'moodImages'> | null,
  fileName: string,
): Promise<SocialPoolEntry | null> {
  try {
    const { sourceWidth, sourceHeight } = await readMediaImageForModel(fileName, SOCIAL_IMAGE_DETAIL_PX)
    const title = brand?.moodImages?.find((image) => image.fileName === fileName)?.title ?? ''
    return { fileName, title, width: sourceWidth, height: sourceHeight }
  } catch (error) {
    console.warn('[brand-social] skipping unreadable picture', fileName, error)
    return null
  }
}

/** Pictures that are still to come are described to the model, not shown. */
export function poolAttachments(pool: readonly SocialPoolEntry[]): ChatAttachment[] {
  return pool
    .filter(({ fileName, pending }) => fileName && !pending)
    .map(({ fileName }) => ({ kind: 'image', fileName, maxDimension: SOCIAL_IMAGE_DETAIL_PX }))
}
