import { computed, shallowRef } from 'vue'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { useAdminModels } from './admin-models.ts'

const models = shallowRef<AdminModel[]>([])
const modelNames = computed<ReadonlyMap<string, string>>(
  () => new Map(models.value.map(({ id, name }) => [id, name])),
)

/** What the catalogue calls each model, and all else that it says of them. A failed refresh keeps what was known before. */
export function useKnownModels() {
  const { listModels } = useAdminModels((refreshed) => (models.value = refreshed))

  async function refresh(): Promise<void> {
    const answer = await listModels().catch(() => undefined)
    if (answer?.ok) models.value = answer.models
  }

  return { models, modelNames, refresh }
}
