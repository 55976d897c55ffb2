import { computed } from 'vue'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { useCredits } from '#interface/account/credits.ts'
import { translate } from '../../messages.ts'
import { exceedsBalance, launchPrompt } from '../runner/launch.ts'
import { launchCooldown } from '../runner/launch-cooldown.ts'
import { computePnCostCents, computePnRuns, resolveSettingsList } from '../runner/run-plan.ts'
import { useCanvas } from '../use-canvas.ts'
import { recipeRunGate } from './run-gate.ts'

/** What the run button of a prompt says and does. */
export function usePromptRun(node: NodeOf<'prompt'>) {
  const canvas = useCanvas()
  const { balance } = useCredits()
  const { isCooldown, trigger } = launchCooldown()

  const runs = computed(() => computePnRuns(canvas, node.id))
  const cents = computed(() => computePnCostCents(canvas, node.id))
  const hasSettings = computed(() => resolveSettingsList(canvas, node.id).length > 0)
  const isWired = computed(() => canvas.edgesInto(node.id, 'settings-in').length > 0)
  // A letter more or less changes nothing for the button.
  const isBlank = computed(() => !node.data.prompt.trim())

  const gate = recipeRunGate(
    () => [
      [isCooldown.value, ''],
      [node.data.isEnriching === true, translate('promptNode.finishEnriching')],
      [isBlank.value, translate('promptNode.writePromptFirst')],
      [isWired.value && !hasSettings.value, translate('promptNode.fixInvalidSettings')],
      [!hasSettings.value, translate('promptNode.connectSettings')],
      [exceedsBalance(cents.value, balance.value), translate('common.insufficientBalance')],
    ],
    () => void launchPrompt(canvas, node.id, trigger),
  )
  const runLabel = computed(() => {
    const label = translate('promptNode.runThis')
    return runs.value > 1 ? `${label} (${runs.value})` : label
  })

  return { ...gate, cents, runLabel, isBlank }
}
