/*
 * Declares the requests that list, read, create, change and delete orchestrations, and one that
 * suggests a title. The list answers summaries; reading, creating and updating answer an
 * `Orchestration`. An update packs id and body into one object, because `asIs` passes on just one
 * argument.
 */
import type {
  Orchestration,
  OrchestrationPayload,
  OrchestrationSummary,
} from '#shared/canvas/canvas-document.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request } from './members.ts'

/**
 * Creating answers this too, which is how the page gets the new record without a second request.
 */
type OneOrchestration = IpcResult<{ orchestration: Orchestration }>

export const orchestrationsMembers = {
  /** The one that was changed last comes first. */
  listOrchestrations: request<[], IpcResult<{ orchestrations: OrchestrationSummary[] }>>(
    'orchestrations:list',
    nothing,
  ),
  getOrchestration: request<[id: number], OneOrchestration>('orchestrations:get', asIs),
  createOrchestration: request<[payload: OrchestrationPayload], OneOrchestration>(
    'orchestrations:create',
    asIs,
  ),
  updateOrchestration: request<[id: number, body: OrchestrationPayload], OneOrchestration>(
    'orchestrations:update',
    (id, body) => [{ id, body }],
  ),
  /** A paid call, after a canvas' first prompt. */
  suggestOrchestrationTitle: request<[prompt: string], IpcResult<{ title: string }>>(
    'orchestrations:suggest-title',
    asIs,
  ),
  deleteOrchestration: request<[id: number], IpcResult>('orchestrations:delete', asIs),
}
