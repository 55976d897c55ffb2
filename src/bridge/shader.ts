import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

export const shaderMembers = {
  /** Stores a finished picture of the shader renderer, PNG or JPEG. */
  writeShader: request<[result: { data: ArrayBuffer; effect: string }], IpcResult<{ fileName: string }>>(
    'shader:write',
    asIs,
  ),
}
