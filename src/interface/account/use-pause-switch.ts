import { useNotify } from '#interface/base/use-notify.ts'
import { useGenerationKillSwitch } from './generation-pause.ts'

/** Pauses or goes on, and says so when that can't be stored. Call it while a component is set up. */
export function usePauseSwitch(): (paused: boolean) => Promise<void> {
  const { setPaused } = useGenerationKillSwitch()
  const { notifyError } = useNotify()
  return async (paused) => {
    const failure = await setPaused(paused)
    if (failure) notifyError(failure)
  }
}
