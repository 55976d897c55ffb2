/*
 * Answers the mockup analysis request that comes over the bridge: it turns an untyped payload into
 * checked arguments for `analyzeMockup` and wraps the suggestions in the reply.
 */
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { mockupMembers } from '#bridge/mockup.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import { analyzeMockup } from './mockup-analysis.ts'

export function registerMockupIpc(handle: Handle): void {
  registerHandlers(handle, mockupMembers, {
    analyzeMockup: (payload) =>
      tryAnswer('Mockup analysis failed.', async () => {
        // A payload that is no record becomes `{}` and so ends in the failure for a missing image.
        const request = isRecord(payload) ? payload : {}
        const text = (name: string) => trimmedText(request[name])
        const fileName = text('fileName')
        if (!fileName) throw failure('errors.mockup.imageRequired')
        const modelId = text('modelId')
        if (!modelId) throw failure('errors.mockup.noAnalyzer')
        // Image and model are mandatory; `brandId` goes on without a default, and the rest fall
        // back to fixed values.
        const suggestions = await analyzeMockup({
          fileName,
          modelId,
          locale: text('locale') ?? 'en',
          brandId: text('brandId'),
          recipeId: text('recipeId') ?? 'mockup-maker',
          recipeTitle: text('recipeTitle') ?? 'Mockup Maker',
          taskKey: text('taskKey') ?? 'analyzer',
          taskLabel: text('taskLabel') ?? 'Analysis',
        })
        return { suggestions }
      }),
  })
}
