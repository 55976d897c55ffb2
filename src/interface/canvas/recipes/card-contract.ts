import { computed, type PropType, reactive } from 'vue'
import type { FunctionNodeData } from '#shared/canvas/canvas-nodes.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { useNodeEnrich } from '#interface/prompt/use-enrich-prompt.ts'
import { translate } from '../../messages.ts'
import { useCanvas } from '../use-canvas.ts'
import { exceedsBalance } from '../runner/run-plan.ts'
import { type Obstacle, recipeRunGate } from '../nodes/run-gate.ts'
import { computeShownLaunch, type Launch } from '../runner/chain-plan.ts'
import { enrichedVersions, type PromptVersions } from '../runner/prompt-versions.ts'
import type { RecipeImage } from '../runner/recipe-plan.ts'
import type { CanvasRecipe } from './canvas-recipes.ts'

/** What every card gets. Whatever has to last it writes into the document: `useCanvas()`, `nodeId`. */
export const RECIPE_CARD_PROPS = {
  nodeId: { type: String, required: true },
  recipe: { type: Object as PropType<CanvasRecipe>, required: true },
  thumbSrc: { type: String as PropType<string | null>, default: null },
  nodeData: { type: Object as PropType<Readonly<FunctionNodeData>>, required: true },
  /** The input images. */
  imageRefs: { type: Array as PropType<readonly string[]>, default: (): readonly string[] => [] },
  runModel: { type: Object as PropType<AdminModel | null>, default: null },
  /** For recipes that leave the choice. */
  modelOptions: { type: Array as PropType<readonly AdminModel[]>, default: (): readonly AdminModel[] => [] },
  /** Why that model can't run. */
  runModelIssue: { type: String as PropType<string | null>, default: null },
  /** In US dollars; null when unknown. */
  creditBalance: { type: Number as PropType<number | null>, default: null },
  /** It was started a moment ago, or is about to start. */
  isCooldown: { type: Boolean, default: false },
  cooldownReason: { type: String, default: '' },
  /** It runs only as part of its chain. */
  runLocked: { type: Boolean, default: false },
  runLockedReason: { type: String, default: '' },
} as const

/** The same as a card sees it. */
export interface RecipeCard {
  readonly nodeId: string
  readonly recipe: CanvasRecipe
  readonly nodeData: Readonly<FunctionNodeData>
  readonly imageRefs: readonly string[]
  readonly runModel: AdminModel | null
  readonly runModelIssue: string | null
  readonly creditBalance: number | null
  readonly isCooldown: boolean
  readonly cooldownReason: string
  readonly runLocked: boolean
  readonly runLockedReason: string
}

export interface RecipeCardEvents {
  delete: []
  'update-data': [changes: Partial<FunctionNodeData>]
  run: [images?: readonly RecipeImage[]]
  cancel: []
  /** An input image is wanted, with these files or still empty. */
  'add-image': [files?: { fileNames: readonly string[]; sourceType: 'upload' | 'gallery' }]
}

/** What the run button of a card shows and does: `OrchestrateFunctionRecipeRun.vue`. */
export interface RecipeRun {
  readonly canRun: boolean
  readonly runDisabledReason: string
  /** How many images it makes, with all the steps behind it. */
  readonly count: number
  /** In cents. */
  readonly launchCost: number
  readonly onRunClick: () => void
}

/** Number, price and gate of a launch. */
export function recipeRun(
  card: Pick<RecipeCard, 'isCooldown' | 'cooldownReason' | 'creditBalance'>,
  launch: () => Launch,
  obstacles: () => readonly Obstacle[],
  run: () => void,
): RecipeRun {
  const planned = computed(launch)
  // A slider moved in a step behind this one changes nothing here.
  const launchCost = computed(() => planned.value.cents)
  const gate = recipeRunGate(
    () => [
      [card.isCooldown, card.cooldownReason],
      ...obstacles(),
      [exceedsBalance(launchCost.value, card.creditBalance), translate('common.insufficientBalance')],
    ],
    run,
  )
  return reactive({ ...gate, launchCost, count: computed(() => planned.value.runs) })
}

/** The same for a card whose run makes paid images. The card's own obstacles come in the middle. */
export function recipeRunState(
  card: RecipeCard,
  ownObstacles: () => readonly Obstacle[],
  run: () => void,
): RecipeRun {
  const canvas = useCanvas()
  return recipeRun(
    card,
    () => computeShownLaunch(canvas, card.nodeId),
    () => [
      [card.nodeData.isEnriching === true, translate('promptNode.finishEnriching')],
      [card.runLocked, card.runLockedReason],
      ...ownObstacles(),
      [card.runModelIssue !== null, card.runModelIssue ?? ''],
    ],
    run,
  )
}

/** The same for a card whose recipe runs on this computer: only the steps behind it can cost something. */
export function localRunState(
  card: RecipeCard,
  ownObstacles: () => readonly Obstacle[],
  run: () => void,
): RecipeRun {
  const canvas = useCanvas()
  return recipeRun(
    card,
    () => computeShownLaunch(canvas, card.nodeId),
    () => [
      [card.runLocked, card.runLockedReason],
      [card.imageRefs.length === 0, translate('functionNode.connectImageFirst')],
      ...ownObstacles(),
    ],
    run,
  )
}

/**
 * Rewrites the user's text for the recipe's model, and ends well though the card has left the screen. Both versions stay
 * in the node: `PromptVersions.vue` shows them.
 */
export function useCardEnrichment(
  card: RecipeCard,
  textOf: (data: Readonly<FunctionNodeData>) => string = ({ userPrompt }) => userPrompt ?? '',
  /** Out of the node's data as it is by then. */
  changesFor: (text: string, data: Readonly<FunctionNodeData>) => Partial<FunctionNodeData> = (
    userPrompt,
  ) => ({ userPrompt }),
) {
  const canvas = useCanvas()
  const node = canvas.node(card.nodeId)
  /** Null while there is only one. */
  const versions = computed(() => {
    const { originalPrompt, enrichedPrompt } = card.nodeData
    return originalPrompt && enrichedPrompt ? versionsOf(card.nodeData) : null
  })
  const { onEnrich } = useNodeEnrich({
    getPrompt: () => textOf(card.nodeData),
    getOptions: () => ({ modelId: card.recipe.modelId }),
    isEnriching: () => card.nodeData.isEnriching === true,
    patchData({ userPrompt, isEnriching }) {
      if (node?.type !== 'function') return
      if (isEnriching !== undefined) canvas.updateNodeData(node, { isEnriching })
      if (userPrompt === undefined) return
      write(enrichedVersions(versionsOf(node.data), userPrompt))
      // It is paid for.
      void canvas.flushSave()
    },
  })

  function versionsOf(data: Readonly<FunctionNodeData>): PromptVersions {
    return {
      prompt: textOf(data),
      enriched: data.enriched === true,
      originalPrompt: data.originalPrompt ?? null,
      enrichedPrompt: data.enrichedPrompt ?? null,
      isEnrichedEdited: data.isEnrichedEdited === true,
      earlierPrompts: data.earlierPrompts ?? [],
    }
  }

  function write({ prompt, ...others }: PromptVersions): void {
    if (node?.type !== 'function') return
    canvas.updateNodeData(node, { ...others, ...changesFor(prompt, node.data) })
  }

  return { enrich: () => void canvas.whileWorking(onEnrich), versions, chooseVersion: write }
}
