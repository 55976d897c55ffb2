import type { IpcResult } from '#bridge/ipc-result.ts'
import { bridge } from '../bridge.ts'
import { noteRewrittenFile } from './media-urls.ts'

/** Of any size: the studio drew it itself. A slot stands for one pose, whose picture may have been deleted meanwhile. */
export async function savePoseUpload(file: File, slot: string): Promise<IpcResult<{ fileName: string }>> {
  const answer = await bridge.savePoseFile(file.name, await file.arrayBuffer(), slot)
  if (answer.ok) noteRewrittenFile(answer.fileName)
  return answer
}

export async function savedFileExists(fileName: string): Promise<boolean> {
  if (!fileName) return false
  const answer = await bridge.mediaFileExists(fileName).catch(() => ({ exists: false }))
  return answer.exists
}
