import { computed, onMounted, ref, shallowRef, watch } from 'vue'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { nearestAspectRatio, supportedAspectIds } from '#shared/generation/aspect-ratios.ts'
import { useAdminModels } from '#interface/account/admin-models.ts'
import { PROMPT_RATIOS, type PromptBarSettings } from './prompt-bar-settings.ts'

/** As any box has seen it last, so that the next one opens with it. */
const models = shallowRef<AdminModel[]>([])
const arrived = ref(false)

/** The image model of a prompt box, and the ratio, which always is one that the model takes. */
export function usePromptModel(remembered: PromptBarSettings) {
  const modelId = ref(remembered.modelId ?? '')
  const aspectRatio = ref(remembered.aspectRatio)
  const { listModels } = useAdminModels((refreshed) => (models.value = refreshed))

  const enabledModels = computed(() => models.value.filter(({ isEnabled }) => isEnabled))
  const model = computed(() => models.value.find(({ id }) => id === modelId.value) ?? null)
  const ratios = computed(() => supportedAspectIds(PROMPT_RATIOS, model.value))

  // Until the list has arrived, the remembered model stands. A repeated prompt may name one that is gone.
  watch([enabledModels, modelId], ([enabled]) => {
    const [first] = enabled
    if (first && !enabled.some(({ id }) => id === modelId.value)) modelId.value = first.id
  })
  watch(
    [ratios, aspectRatio],
    () => (aspectRatio.value = nearestAspectRatio(aspectRatio.value, ratios.value) ?? aspectRatio.value),
    { immediate: true },
  )
  onMounted(async () => {
    const answer = await listModels().catch(() => null)
    if (answer?.ok) models.value = answer.models
    arrived.value = true
  })

  return { enabledModels, modelsArrived: arrived, model, modelId, ratios, aspectRatio }
}
