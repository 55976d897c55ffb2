/*
 * Answers requests about models by handing them to the catalogue functions, with tryAnswer around
 * each answer. Arguments arrive untyped, so their types are checked here before anything is
 * written.
 */
import { adminModelsMembers } from '#bridge/admin-models.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { failure } from '#shared/failures.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import {
  getAdminModelById,
  listAdminModels,
  refreshAdminModelsFromRemote,
  setAdminModelEnabled,
} from './admin-models.ts'
import { listBrandLogoModels } from './model-tiers.ts'

export function registerAdminModelsIpc(handle: Handle): void {
  registerHandlers(handle, adminModelsMembers, {
    listAdminModels: () => tryAnswer('Failed to list models.', () => ({ models: listAdminModels() })),
    getAdminModelById: (id) =>
      tryAnswer('Failed to fetch model.', () => {
        // Tells a malformed id from an unknown one: an id without text fails here, while one
        // without a row comes back as null and fails in requireModel.
        if (!trimmedText(id)) throw new Error('Invalid model id.')
        return { model: requireModel(getAdminModelById(id)) }
      }),
    getBrandLogoModel: () =>
      tryAnswer('Failed to fetch model.', () => ({ model: requireModel(listBrandLogoModels()[0]) })),
    listBrandLogoModels: () => tryAnswer('Failed to list models.', () => ({ models: listBrandLogoModels() })),
    refreshAdminModels: () =>
      tryAnswer('Failed to refresh models.', async () => ({ models: await refreshAdminModelsFromRemote() })),
    setAdminModelEnabled: (request) =>
      tryAnswer('Failed to update model.', () => {
        // Anything but a record becomes an empty one, so null fails the check below instead of
        // breaking the destructuring.
        const { id, enabled } = isRecord(request) ? request : {}
        if (typeof id !== 'string' || typeof enabled !== 'boolean') throw new Error('Invalid payload.')
        setAdminModelEnabled(id, enabled)
      }),
  })
}

/**
 * Covers both kinds of absence: null from the lookup by id and undefined as the first entry of an
 * empty list.
 */
function requireModel(model: AdminModel | null | undefined): AdminModel {
  if (!model) throw failure('errors.missing.model')
  return model
}
