import { asIs, request } from './members.ts'

export const shaderMembers = {
  writeShader: request<[request: unknown], unknown>('shader:write', asIs),
}
