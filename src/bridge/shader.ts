import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

interface ShaderResult {
  data: ArrayBuffer
  effect: string
  /** Only the next steps of a chain need it. */
  isStep?: boolean
}

export const shaderMembers = {
  /** Stores a finished picture of the shader renderer, PNG or JPEG. */
  writeShader: request<[result: ShaderResult], IpcResult<{ fileName: string }>>('shader:write', asIs),
}
