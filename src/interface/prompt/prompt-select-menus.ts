import { computed, inject, type InjectionKey, ref, type Ref } from 'vue'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { ASPECT_RATIO_CHOICES, supportedAspectIds } from '#shared/generation/aspect-ratios.ts'
import { MAX_CANVAS_RUNS } from '#shared/prompt/prompt-settings.ts'
import { menuLayer } from '#interface/mentions/menu-layer.ts'
import { translate } from '../messages.ts'

/** Under this key a canvas gives its models to the components inside it. */
export const orchestrateModels: InjectionKey<Readonly<Ref<readonly AdminModel[]>>> =
  Symbol('models of the canvas')

/** Both texts are shown under the model's menu. */
export interface ModelIssue {
  title: string
  description: string
}

const RUN_COUNTS = Array.from({ length: MAX_CANVAS_RUNS }, (_, index) => index + 1)
const FLAT_TRIGGER = { base: 'w-full pe-2', trailing: 'hidden' }

/** How the menus of a prompt bar look: they open above it. */
export function promptSelectMenu(isRaised: () => boolean) {
  return {
    selectMenuPopover: { side: 'top', sideOffset: 16, collisionPadding: 12, avoidCollisions: false } as const,
    selectMenuUi: computed(() => ({ ...FLAT_TRIGGER, content: menuLayer(isRaised()) })),
    generationCountItems: RUN_COUNTS.map((count) => ({ label: `${count}x`, value: count })),
  }
}

/** What the settings of a canvas node offer. Call it while a component is set up. */
export function promptSettingsOptions() {
  const models = inject(orchestrateModels, () => ref([]), true)
  const enabled = computed(() => models.value.filter(({ isEnabled }) => isEnabled))
  const findModel = (id: string) => models.value.find((model) => model.id === id)

  function aspectIdsFor(modelId: string): string[] {
    return supportedAspectIds(
      ASPECT_RATIO_CHOICES.map(({ id }) => id),
      findModel(modelId),
    )
  }

  function modelIssueFor(modelId: string): ModelIssue | null {
    if (!modelId) {
      if (enabled.value.length > 0) return null
      return issue('promptSettingsNode.noEnabledModelsTitle', 'promptSettingsNode.noEnabledModelsDesc')
    }
    const model = findModel(modelId)
    if (!model) return issue('common.modelUnavailable', 'promptSettingsNode.modelMissingDesc')
    if (!model.isEnabled) {
      return issue('promptSettingsNode.modelDisabledTitle', 'promptSettingsNode.modelDisabledDesc')
    }
    if (model.estimatedPriceCents !== null) return null
    return issue('promptSettingsNode.modelUnpricedTitle', 'promptSettingsNode.modelUnpricedDesc')
  }

  return {
    models,
    modelItems: computed(() => enabled.value.map(({ id, name }) => ({ label: name, value: id }))),
    aspectIdsFor,
    aspectItemsFor: (modelId: string) => {
      const offered = aspectIdsFor(modelId)
      return ASPECT_RATIO_CHOICES.filter(({ id }) => offered.includes(id)).map(({ id, name }) => ({
        label: name,
        value: id,
        icon: id === '1:1' ? 'i-ph-square' : 'i-ph-rectangle',
      }))
    },
    runCountItems: RUN_COUNTS.map((count) => ({ label: `×${count}`, value: count })),
    modelLabel: (modelId: string) => findModel(modelId)?.name || modelId,
    modelPlaceholder: computed(() =>
      translate(enabled.value.length > 0 ? 'common.selectModel' : 'promptSettingsNode.noEnabledModelsTitle'),
    ),
    modelIssueFor,
    selectMenuPopover: { side: 'bottom', sideOffset: 8, collisionPadding: 12 } as const,
    selectMenuUi: { ...FLAT_TRIGGER, content: menuLayer(false) },
  }
}

function issue(title: Parameters<typeof translate>[0], description: typeof title): ModelIssue {
  return { title: translate(title), description: translate(description) }
}
