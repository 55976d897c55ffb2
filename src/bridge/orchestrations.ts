import { asIs, nothing, request } from './members.ts'

export const orchestrationsMembers = {
  listOrchestrations: request<[], unknown>('orchestrations:list', nothing),
  getOrchestration: request<[id: number], unknown>('orchestrations:get', asIs),
  createOrchestration: request<[request: unknown], unknown>('orchestrations:create', asIs),
  updateOrchestration: request<[id: number, body: unknown], unknown>('orchestrations:update', (id, body) => [
    { id, body },
  ]),
  suggestOrchestrationTitle: request<[prompt: string], unknown>('orchestrations:suggest-title', asIs),
  deleteOrchestration: request<[id: number], unknown>('orchestrations:delete', asIs),
}
