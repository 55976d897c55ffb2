/*
 * Works out all that the run button of one prompt node shows, and what a click on it does. Price,
 * label, icon and obstacles are computed from the canvas, the balance and the cooldown, so they
 * follow each change. The gaps serve twice: within the gate, and as the text that a chained node
 * shows itself. A click passes the gate first and then launches the node with the cooldown's
 * trigger.
 */
import { computed } from 'vue'
import { hasStrayedSplitter } from '#shared/canvas/canvas-graph.ts'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { useCredits } from '#interface/account/credits.ts'
import { translate } from '../../messages.ts'
import { chainSource, chainTargets, computeShownLaunch } from '../runner/chain-plan.ts'
import { isLaunching, launchNode } from '../runner/launch.ts'
import { launchCooldown } from '../runner/launch-cooldown.ts'
import { exceedsBalance, resolveSettingsList } from '../runner/run-plan.ts'
import { useCanvas } from '../use-canvas.ts'
import { type Obstacle, recipeRunGate } from './run-gate.ts'

/** What the run button of a prompt says and does. */
export function usePromptRun(node: NodeOf<'prompt'>) {
  const canvas = useCanvas()
  const { balance } = useCredits()
  const { isCooldown, trigger } = launchCooldown()

  const isChained = computed(() => chainSource(canvas, node.id) !== null)
  // A node in the middle of a chain has a source as well as targets. It counts as chained, not as
  // a head.
  const isChainHead = computed(() => !isChained.value && chainTargets(canvas, node.id).length > 0)
  const launch = computed(() => computeShownLaunch(canvas, node.id))
  const cents = computed(() => launch.value.cents)
  const hasSettings = computed(() => resolveSettingsList(canvas, node.id).length > 0)
  const isWired = computed(() => canvas.edgesInto(node.id, 'settings-in').length > 0)
  // A letter more or less changes nothing for the button.
  const isBlank = computed(() => !node.data.prompt.trim())
  // The order decides the text: wired settings that resolve to none meet the third entry, so the
  // last one speaks only where nothing is wired.
  const gaps = computed((): Obstacle[] => [
    [isBlank.value, translate('promptNode.writePromptFirst')],
    [hasStrayedSplitter(canvas, node.id), translate('errors.strayedSplitter')],
    [isWired.value && !hasSettings.value, translate('promptNode.fixInvalidSettings')],
    [!hasSettings.value, translate('promptNode.connectSettings')],
  ])
  /** Why a chain would end here. Its button is at its head, so it has to be said in the node. */
  const missing = computed(() => (isChained.value && gaps.value.find(([holds]) => holds)?.[1]) || '')

  // The cooldown comes first and has no text: while it holds, the button is locked without a
  // reason, whatever else holds.
  const gate = recipeRunGate(
    () => [
      [isCooldown.value, ''],
      [isLaunching(node), translate('promptNode.waitsForPictures')],
      [isChained.value, translate('chain.memberLocked')],
      [node.data.isEnriching === true, translate('promptNode.finishEnriching')],
      ...gaps.value,
      [exceedsBalance(cents.value, balance.value), translate('common.insufficientBalance')],
    ],
    () => void launchNode(canvas, node.id, trigger),
  )
  const runLabel = computed(() => {
    const label = translate(isChainHead.value ? 'chain.runChain' : 'promptNode.runThis')
    // One run shows the bare label, three runs add "(3)".
    return launch.value.runs > 1 ? `${label} (${launch.value.runs})` : label
  })

  const runIcon = computed(() => (isChainHead.value ? 'i-ph-lightning' : 'i-ph-play'))
  const isInChain = computed(() => isChained.value || isChainHead.value)

  return {
    ...gate,
    cents,
    runLabel,
    runIcon,
    isBlank,
    isInChain,
    missing,
    isWaiting: computed(() => isLaunching(node)),
  }
}
