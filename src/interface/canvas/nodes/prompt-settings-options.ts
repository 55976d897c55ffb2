/*
 * Turns a list of models into menu entries, aspect ratios and the reason why a chosen model can't
 * run. Entries and placeholder are worked out at the call, so a changed list or language needs a
 * new call, while the functions look up their model each time they are asked.
 */
import { ASPECT_RATIO_CHOICES, offeredAspectRatios } from '#shared/generation/aspect-ratios.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { MAX_CANVAS_RUNS } from '#shared/prompt/prompt-settings.ts'
import { type MessageKey, translate } from '../../messages.ts'

/** Both texts are shown under the model's menu. */
export interface ModelIssue {
  title: string
  description: string
}

/** What can be chosen for a run on the canvas, out of its models. */
export function promptSettingsOptions(models: readonly AdminModel[]) {
  const enabled = models.filter(({ isEnabled }) => isEnabled)
  // Searches disabled models too, so that a node that still holds one can show its name and be
  // told why it won't run.
  const findModel = (id: string) => models.find((model) => model.id === id)

  return {
    findModel,
    modelItems: enabled.map(({ id, name }) => ({ label: name, value: id })),
    modelPlaceholder: translate(
      enabled.length > 0 ? 'common.selectModel' : 'promptSettingsNode.noEnabledModelsTitle',
    ),
    // A model that is gone, or has an empty name, is shown by its id.
    modelLabel: (id: string) => findModel(id)?.name || id,
    aspectIdsFor: (modelId: string) => offeredAspectRatios(findModel(modelId)),
    aspectItemsFor(modelId: string): { label: string; value: string; icon: string }[] {
      const offered = offeredAspectRatios(findModel(modelId))
      // Filtering the choices, not the offer, keeps the menu in the order of
      // `ASPECT_RATIO_CHOICES`.
      return ASPECT_RATIO_CHOICES.filter(({ id }) => offered.includes(id)).map(({ id, shape }) => ({
        label: `${id} (${translate(`promptSettingsNode.shape.${shape}`)})`,
        value: id,
        icon: id === '1:1' ? 'i-ph-square' : 'i-ph-rectangle',
      }))
    },
    runCountItems: Array.from({ length: MAX_CANVAS_RUNS }, (_, index) => ({
      label: `×${index + 1}`,
      value: index + 1,
    })),
    /** Why the model can't run. */
    modelIssueFor(modelId: string): ModelIssue | null {
      if (!modelId) {
        // Nothing is chosen yet but something can be, which is no issue.
        if (enabled.length > 0) return null
        return issue('promptSettingsNode.noEnabledModelsTitle', 'promptSettingsNode.noEnabledModelsDesc')
      }
      const model = findModel(modelId)
      if (!model) return issue('common.modelUnavailable', 'promptSettingsNode.modelMissingDesc')
      if (!model.isEnabled) {
        return issue('promptSettingsNode.modelDisabledTitle', 'promptSettingsNode.modelDisabledDesc')
      }
      // Only null counts as unpriced: a price of 0 passes.
      if (model.estimatedPriceCents !== null) return null
      return issue('promptSettingsNode.modelUnpricedTitle', 'promptSettingsNode.modelUnpricedDesc')
    },
  }
}

function issue(title: MessageKey, description: MessageKey): ModelIssue {
  return { title: translate(title), description: translate(description) }
}
