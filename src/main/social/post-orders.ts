import { setTimeout as wait } from 'node:timers/promises'
import { statement } from '#main/core/database/database.ts'
import { pictureFilesOfOrder } from '#main/generation/finished-images.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { mediaFileSizes } from '#main/media/media-files.ts'
import { failure } from '#shared/failures.ts'
import { isFiniteNumber, isRecord, parseRecordOrNull, textOrEmpty } from '#shared/records.ts'
import { idOrNull, isId, onlyFormats, onlyIds } from './social-requests.ts'

const PATIENCE_MS = 20_000

/** What the user wants of a new post. */
export interface SocialCreateOrder {
  brandId: string
  folderId: string | null
  formats: string[]
  /** Empty for a surprise. */
  brief: string
  /** The same as it was written, with its mentions. */
  text?: string
  postType: string | null
  fileNames: string[]
  generateImage: boolean
  imageCount: number
  imageModelId: string | null
  styleId?: string | null
  characterId?: string | null
  /** The designer. */
  modelId: string | null
}

export function readPostOrder(sent: unknown): SocialCreateOrder {
  const request = isRecord(sent) ? sent : {}
  const { brandId, imageCount } = request
  if (!isId(brandId)) throw failure('errors.post.pickBrand')
  const brief = textOrEmpty(request['brief'])
  return {
    brandId,
    folderId: idOrNull(request['folderId']),
    formats: onlyFormats(request['formats']),
    brief,
    text: textOrEmpty(request['text']) || brief,
    postType: idOrNull(request['postType']),
    fileNames: onlyIds(request['fileNames']),
    generateImage: request['generateImage'] === true,
    imageCount: isFiniteNumber(imageCount) ? imageCount : 1,
    imageModelId: idOrNull(request['imageModelId']),
    styleId: idOrNull(request['styleId']),
    characterId: idOrNull(request['characterId']),
    modelId: idOrNull(request['modelId']),
  }
}

/** Stands beside the post until it is written: whoever has to try again doesn't ask for everything again. */
export function keepPostOrder(postId: string, order: SocialCreateOrder | null): void {
  statement('UPDATE social_creations SET wanted = ? WHERE id = ?').run(order && JSON.stringify(order), postId)
}

/** What a post that failed is still to get: its pictures that are paid for are there already. Null when nobody knows. */
export async function findPostOrder(postId: string): Promise<SocialCreateOrder | null> {
  const stored = parseRecordOrNull(
    statement('SELECT wanted FROM social_creations WHERE id = ?').get(postId)?.['wanted'],
  )
  if (!stored) return null
  const order = readPostOrder(stored)
  // Loaded only now, like all that writes posts.
  const [{ postPicture }, { availableLook }] = await Promise.all([
    import('#main/brands/generation/post-pictures.ts'),
    import('./writing/picture-look.ts'),
  ])
  // What the start is still bringing back is paid for too. A cut-out can take longer than anybody waits for a form.
  await Promise.race([earlierPicturesFinished(postPicture), wait(PATIENCE_MS, null, { ref: false })])
  const drawn = pictureFilesOfOrder(postId)
  const missing = order.generateImage ? Math.max(0, order.imageCount - drawn.length) : 0
  const fileNames = [...order.fileNames, ...drawn]
  const left = await mediaFileSizes(fileNames)
  const look = availableLook(order)
  const isComplete = look.styleId === order.styleId && look.characterId === order.characterId
  return {
    ...order,
    ...look,
    // Nobody understands the mention of somebody who is gone. The brief calls them by name.
    text: isComplete ? order.text : order.brief,
    fileNames: fileNames.filter((name) => name in left),
    generateImage: missing > 0,
    imageCount: Math.max(1, missing),
  }
}
