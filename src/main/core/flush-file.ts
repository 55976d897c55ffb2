import { open } from 'node:fs/promises'

/** Resolves once what was written to the file so far would outlive a power cut. */
export async function flushFile(path: string): Promise<void> {
  const file = await open(path, 'r+')
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}
