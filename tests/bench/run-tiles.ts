import { getSession, runOnImage } from '#worker/sessions.ts'

// The bare inference of that many tiles, in a process like the worker's.
process.on('message', async ({ modelPath, tiles }: { modelPath: string; tiles: number }) => {
  const tile = new Float32Array(3 * 192 * 192).fill(0.5)
  const session = await getSession(modelPath)
  for (let count = 0; count < tiles; count += 1) await runOnImage(session, tile, 192, 192)
  process.send?.(tiles)
})
process.on('disconnect', () => process.exit())
