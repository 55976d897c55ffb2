/*
 * Checks that a picture paid for before a crash ends up in the order of its post. The test builds
 * the state a crash leaves, an order, a log row and a first copy on disk, then runs the two steps
 * of a start and reads the order.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import sharp from 'sharp'
import { postPicture } from '#main/brands/generation/post-pictures.ts'
import { failOrphanedGenerations } from '#main/generation/generation-records.ts'
import { writeFirstCopy } from '#main/generation/paid-pictures/first-copies.ts'
import { takeUpPaidPictures } from '#main/generation/paid-pictures/take-up.ts'
import { findPostOrder, keepPostOrder, readPostOrder } from '#main/social/post-orders.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { insertOpenRouterLogRow } from '#main/spending/account/cost-log.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { socialPost } from '../../support/social.ts'

await openBrandStudio()

test('a post that is tried again right after a crash gets the picture that had arrived', async () => {
  const { id } = insertSocialCreation(socialPost({}))
  keepPostOrder(id, readPostOrder({ brandId: 'b', generateImage: true, imageCount: 1 }))
  // The order id ties the picture to the post; the record id ties the file to this row.
  const recordId = insertOpenRouterLogRow({ kind: 'image', modelId: 'a/b', prompt: 'A loaf', orderId: id })
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#888' } })
    .png()
    .toBuffer()
  await writeFirstCopy(recordId, picture, {
    use: postPicture.name,
    details: {},
    stem: 'post-arrived',
    ext: 'png',
    transparentBgColor: null,
    transparentNative: false,
    transparentAutoCrop: true,
    aspectRatio: '1:1',
    usage: null,
    bytes: picture.length,
    record: null,
  })
  failOrphanedGenerations()
  // Taking up isn't awaited, so findPostOrder itself has to wait for the picture.
  void takeUpPaidPictures()
  const order = await findPostOrder(id)
  // The one picture ordered is there, so none is left to draw.
  assert.deepEqual([order?.fileNames, order?.generateImage], [['post-arrived.png'], false])
})
