import { asIs, nothing, request, subscription } from './members.ts'

export const generationMembers = {
  getGenerationPaused: request<[], unknown>('generation:get-paused', nothing),
  setGenerationPaused: request<[paused: boolean], unknown>('generation:set-paused', asIs),
  getGenerationQueueState: request<[], unknown>('generation:queue-state', nothing),
  startGenerationBatch: request<[request: unknown], unknown>('generation:start-batch', asIs),
  getGeneration: request<[id: string], unknown>('generation:get', asIs),
  getGenerationByFileName: request<[fileName: string], unknown>('generation:get-by-file-name', asIs),
  clientTimeoutGeneration: request<[id: string], unknown>('generation:client-timeout', asIs),
  listGenerations: request<[request: unknown], unknown>('generation:list', asIs),
  listGenerationLog: request<[request: unknown], unknown>('generation:list-log', asIs),
  deleteGeneration: request<[id: string], unknown>('generation:delete', asIs),
  onExternalGeneration: subscription('generation:external-started'),
  onGenerationSettled: subscription('generation:settled'),
  onGuardTripped: subscription('generation:guard-tripped'),
}
