/*
 * Logs an image call, then stores a grey 9 by 9 PNG as its first copy. The log row has to come
 * first because the copy is written under its id, and `record: null` leaves the picture without a
 * record.
 */
import sharp from 'sharp'
import { writeFirstCopy } from '#main/generation/paid-pictures/first-copies.ts'
import { insertOpenRouterLogRow } from '#main/spending/account/cost-log.ts'

/** What a studio leaves that is killed when a paid picture has just arrived. */
export async function leavePicture(use: string, stem: string, details: object): Promise<void> {
  const recordId = insertOpenRouterLogRow({ kind: 'image', modelId: 'a/b', prompt: stem })
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#888' } })
    .png()
    .toBuffer()
  await writeFirstCopy(recordId, picture, {
    use,
    details,
    stem,
    ext: 'png',
    transparentBgColor: null,
    transparentNative: false,
    transparentAutoCrop: true,
    aspectRatio: '3:2',
    usage: null,
    bytes: picture.length,
    record: null,
  })
}
