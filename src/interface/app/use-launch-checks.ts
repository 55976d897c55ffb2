import { ref } from 'vue'
import { useAdminMessage } from '#interface/maker/admin-messages.ts'
import { useAdminModels } from '#interface/account/admin-models.ts'
import { useAppVersion } from '#interface/maker/app-versions.ts'
import { useCredits } from '#interface/account/credits.ts'

const ran = ref(false)
const running = ref(false)

/** What the interface asks once, as soon as it stands: versions, the maker's message, models, balance. */
export function useLaunchChecks() {
  const { check } = useAppVersion()
  const { refresh: refreshMessage } = useAdminMessage()
  const { refreshModels } = useAdminModels()
  const { refresh: refreshCredits } = useCredits()

  async function run(): Promise<void> {
    if (running.value || ran.value) return
    running.value = true
    // Each shows its own failure, where it shows one at all.
    await Promise.allSettled([check().then(refreshMessage), refreshModels(), refreshCredits()])
    ran.value = true
    running.value = false
  }

  return { run, ran, running }
}
