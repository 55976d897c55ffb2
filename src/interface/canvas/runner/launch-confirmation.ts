import { useOverlay } from '@nuxt/ui/composables'
import OrchestrateLaunchConfirmModal from './OrchestrateLaunchConfirmModal.vue'

export interface Launch {
  /** Images. */
  count: number
  cents: number
  /** Each image goes on to a next step. */
  chain?: boolean
}

/** Asks before a launch. Whatever closes the dialog but its own button means no. */
export async function confirmLaunch(launch: Launch): Promise<boolean> {
  const dialog = useOverlay().create(OrchestrateLaunchConfirmModal, { destroyOnClose: true })
  return (await dialog.open(launch)) === true
}
