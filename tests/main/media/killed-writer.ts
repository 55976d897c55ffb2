// Writes into the media folder of the studio named in its argument until somebody kills it.
import sharp from 'sharp'
import { setAppEnvironment } from '#desktop/app.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'

setAppEnvironment({ userData: process.argv[2]!, version: '1.0.0', packaged: true })
const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
/**
 * Noise at compression level 0 makes a PNG of about 900 × 900 × 3 = 2.4 MB, so a write lasts long
 * enough for a kill to land inside it.
 */
const picture = await sharp({ create: { width: 900, height: 900, channels: 3, background: 'red', noise } })
  .png({ compressionLevel: 0 })
  .toBuffer()

await Promise.all([0, 1, 2, 3].map(writeForever))

async function writeForever(writer: number): Promise<void> {
  for (let count = 0; ; count += 1) {
    const name = `gen-${process.pid}-${writer}-${count}.png`
    // The name goes behind the picture's last byte. It proves that the end of a write arrived and
    // tells which write it was.
    const bytes = Buffer.concat([picture, Buffer.from(name)])
    const results = [
      await writeGeneratedMediaFile(name, bytes),
      await writeGeneratedMediaFile(`pose-${writer}.png`, bytes, { overwrite: true }),
    ]
    if (!results.every((result) => result.ok)) throw new Error(JSON.stringify(results))
    // A name is printed only after both writes succeeded, so a reader may expect the gen file to
    // exist.
    process.stdout.write(`${name}\n`)
  }
}
