import type { IpcResult } from '#bridge/ipc-result.ts'
import { bridge } from '../bridge.ts'

/** Of any size: the studio drew it itself. A slot keeps one pose, which the next one replaces. */
export async function savePoseUpload(file: File, slot: string): Promise<IpcResult<{ fileName: string }>> {
  return bridge.savePoseFile(file.name, await file.arrayBuffer(), slot)
}

export async function savedFileExists(fileName: string): Promise<boolean> {
  if (!fileName) return false
  const answer = await bridge.mediaFileExists(fileName).catch(() => ({ exists: false }))
  return answer.exists
}
