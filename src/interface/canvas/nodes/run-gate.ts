import { computed } from 'vue'

/** What keeps a run from starting, with the text that tells it; empty where nothing needs to be said. */
export type Obstacle = readonly [holds: boolean, reason: string]

/** For a run button: the first obstacle that holds counts. */
export function recipeRunGate(obstacles: () => readonly Obstacle[], run: () => void) {
  const obstacle = computed(() => obstacles().find(([holds]) => holds))
  return {
    canRun: computed(() => !obstacle.value),
    runDisabledReason: computed(() => obstacle.value?.[1] ?? ''),
    onRunClick(): void {
      if (!obstacle.value) run()
    },
  }
}
