import { shallowRef } from 'vue'
import { useAdminModels } from './admin-models.ts'

const modelNames = shallowRef<ReadonlyMap<string, string>>(new Map())

/** What the catalogue calls each model. A failed refresh keeps the names known before. */
export function useModelNames() {
  const { listModels } = useAdminModels()

  async function refresh(): Promise<void> {
    const answer = await listModels().catch(() => undefined)
    if (answer?.ok) modelNames.value = new Map(answer.models.map(({ id, name }) => [id, name]))
  }

  return { modelNames, refresh }
}
