import sharp from 'sharp'
import { encodeForLibrary } from '#main/media/encode-for-library.ts'

// What any program needs that enlarges a picture: the source's pixels, the result's, and the encoder.
process.on('message', async ({ sourcePath, side }: { sourcePath: string; side: number }) => {
  const source = await sharp(sourcePath).removeAlpha().raw().toBuffer()
  const large = await sharp(sourcePath).resize(side, side).removeAlpha().raw().toBuffer()
  await encodeForLibrary(sharp(large, { raw: { width: side, height: side, channels: 3 } }), false)
  process.send?.(source.length)
})
process.on('disconnect', () => process.exit())
