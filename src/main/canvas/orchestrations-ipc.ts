/*
 * Connects the bridge's orchestration calls to the database functions and to the title suggestion.
 * Ids pass through readDocumentId before they reach a query, and null or false from the store
 * becomes a thrown not-found error. The work runs in callbacks given to tryAnswer, each with its
 * own failure sentence.
 */
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { orchestrationsMembers } from '#bridge/orchestrations.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { failureSentence } from '#shared/failures.ts'
import { isRecord } from '#shared/records.ts'
import { suggestOrchestrationTitle } from './orchestration-title.ts'
import {
  createOrchestration,
  deleteOrchestration,
  getOrchestration,
  listOrchestrations,
  updateOrchestration,
} from './orchestrations.ts'

const NOT_FOUND = failureSentence('errors.missing.orchestration')

export function registerOrchestrationsIpc(handle: Handle): void {
  registerHandlers(handle, orchestrationsMembers, {
    listOrchestrations: () =>
      tryAnswer('Failed to list orchestrations.', () => ({ orchestrations: listOrchestrations() })),
    getOrchestration: (id) =>
      tryAnswer('Failed to load orchestration.', () => ({
        orchestration: found(getOrchestration(readDocumentId(id))),
      })),
    createOrchestration: (payload) =>
      tryAnswer('Failed to create orchestration.', () => {
        const orchestration = createOrchestration(payload)
        // Comes after the insert, so a creation that throws isn't counted.
        trackTelemetry('create', { kind: 'orchestration' })
        return { orchestration }
      }),
    updateOrchestration: (sent) =>
      tryAnswer('Failed to update orchestration.', () => {
        // Anything but a record leaves id undefined, which readDocumentId refuses before the
        // update.
        const { id, body } = isRecord(sent) ? sent : {}
        return { orchestration: found(updateOrchestration(readDocumentId(id), body)) }
      }),
    suggestOrchestrationTitle: (prompt) =>
      tryAnswer('Failed to suggest a title.', async () => ({
        title: await suggestOrchestrationTitle(prompt),
      })),
    deleteOrchestration: (id) =>
      tryAnswer('Failed to delete orchestration.', () => {
        if (!deleteOrchestration(readDocumentId(id))) throw new Error(NOT_FOUND)
      }),
  })
}

function found<Found>(orchestration: Found | null): Found {
  if (!orchestration) throw new Error(NOT_FOUND)
  return orchestration
}

/** Pages take it from their address, so it may arrive as text. */
function readDocumentId(sent: unknown): number {
  // Only numbers and strings are converted, since Number would also make 1 of true and 0 of null.
  // '12' gives 12; '', '1.5' and 'abc' give 0, 1.5 and NaN, and are refused below.
  const id = typeof sent === 'number' || typeof sent === 'string' ? Number(sent) : NaN
  if (!Number.isInteger(id) || id <= 0) throw new Error('Invalid id.')
  return id
}
