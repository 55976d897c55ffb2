import { shallowRef, watch } from 'vue'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { bridge } from '../bridge.ts'

const refreshed = shallowRef<AdminModel[] | null>(null)

/** The catalogue of image models. `onRefresh` receives the lists that the main process sends by itself. */
export function useAdminModels(onRefresh?: (models: AdminModel[]) => void) {
  if (onRefresh) watch(refreshed, (models) => models && onRefresh(models))
  return {
    listModels: () => bridge.listAdminModels(),
    /** Fetches the catalogue anew from the maker's service. */
    refreshModels: () => bridge.refreshAdminModels(),
    setModelEnabled: (id: string, enabled: boolean) => bridge.setAdminModelEnabled(id, enabled),
    applySnapshot,
  }
}

function applySnapshot(models: AdminModel[]): void {
  refreshed.value = models
}
