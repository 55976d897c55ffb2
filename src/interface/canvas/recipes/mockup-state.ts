import type { MockupOption, MockupSuggestions } from '#bridge/mockup.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { recipeInputFiles } from '#shared/canvas/function-nodes.ts'
import { failureSentence } from '#shared/failures.ts'
import { isRecord, numberWithin, oneOf, textOrEmpty, trimmedText } from '#shared/records.ts'
import { failureWords } from '#interface/base/failure-text.ts'
import { bridge } from '../../bridge.ts'
import { currentLanguage } from '../../messages.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { pictureOfDrawing } from '../runner/flatten-vectors.ts'
import { recipePrompt, type RecipeScene } from '../runner/recipe-plan.ts'
import { type CanvasRecipe, localizedRecipeText } from './canvas-recipes.ts'

/** For how many pictures a node keeps scenes while others are tried. */
const MAX_EARLIER = 4
const MAX_TEXT_RISK = 3

/** Scenes that were suggested for a picture, and what the user has chosen of them. */
export interface MockupRecipeState extends PictureScenes {
  kind: 'mockup-maker'
  status: 'idle' | 'analyzing' | 'ready' | 'error'
  /** Those of pictures that came first before. They were paid for, and are there again with their picture. */
  earlier: readonly PictureScenes[]
  customSelected: boolean
  customText: string
  error: string | null
}

interface PictureScenes {
  /** The picture that was looked at. */
  sourceFileName: string | null
  options: readonly MockupOption[]
  /** For a scene that the user describes. */
  generalPrompt: string
  fidelity: string
  textRisk: number
  /** In the order in which they were ticked. */
  selectedIds: readonly string[]
}

const OWN_SCENE =
  'SCENE DIRECTION (highest priority: follow this exactly, and let it override any conflicting instruction above about the setting, surface, style, or mood): '

export function freshMockupState(): MockupRecipeState {
  return {
    kind: 'mockup-maker',
    status: 'idle',
    sourceFileName: null,
    options: [],
    generalPrompt: '',
    fidelity: '',
    textRisk: 0,
    selectedIds: [],
    earlier: [],
    customSelected: false,
    customText: '',
    error: null,
  }
}

/** The user's own scene stays, with whatever picture. */
export function readyMockupState(
  sourceFileName: string,
  { options, generalPrompt, fidelity, textRisk }: MockupSuggestions,
): Omit<MockupRecipeState, 'kind' | 'earlier' | 'customSelected' | 'customText'> {
  return {
    status: 'ready',
    sourceFileName,
    options,
    generalPrompt,
    fidelity,
    textRisk,
    selectedIds: [],
    error: null,
  }
}

export function mockupStateOf({ data }: Pick<NodeOf<'function'>, 'data'>): MockupRecipeState | null {
  const state = data['recipeState']
  if (!isRecord(state) || state['kind'] !== 'mockup-maker') return null
  return {
    kind: 'mockup-maker',
    ...readScenes(state),
    status: oneOf(state['status'], ['idle', 'analyzing', 'ready', 'error'], 'idle'),
    earlier: recordsIn(state['earlier']).map(readScenes),
    customSelected: state['customSelected'] === true,
    customText: textOrEmpty(state['customText']),
    error: trimmedText(state['error']),
  }
}

function readScenes(stored: Record<string, unknown>): PictureScenes {
  return {
    sourceFileName: trimmedText(stored['sourceFileName']),
    options: recordsIn(stored['options']).flatMap(({ id, slot, title, prompt, aspectRatio }) => {
      if (!trimmedText(id)) return []
      return {
        id: textOrEmpty(id),
        slot: textOrEmpty(slot),
        title: textOrEmpty(title),
        prompt: textOrEmpty(prompt),
        aspectRatio: textOrEmpty(aspectRatio),
      }
    }),
    generalPrompt: textOrEmpty(stored['generalPrompt']),
    fidelity: textOrEmpty(stored['fidelity']),
    textRisk: numberWithin(stored['textRisk'], 0, 0, MAX_TEXT_RISK),
    selectedIds: listIn(stored['selectedIds']).filter((id) => typeof id === 'string'),
  }
}

function recordsIn(value: unknown): Record<string, unknown>[] {
  return listIn(value).filter(isRecord)
}

function listIn(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** In the document as it is now: a card, or an answer that was long in coming, may know an older state. */
export function changeMockupState(
  canvas: LivingCanvas,
  node: NodeOf<'function'>,
  changes: Partial<MockupRecipeState>,
): void {
  const recipeState = { ...(mockupStateOf(node) ?? freshMockupState()), ...changes }
  canvas.updateNodeData(node, { recipeState })
}

/**
 * Scenes belong to one picture: when another one comes first, its own take their place. Without any, they stay. A
 * drawing that became a picture still shows the same.
 */
export function followMockupPicture(canvas: LivingCanvas, node: NodeOf<'function'>): void {
  const state = mockupStateOf(node)
  const [first] = recipeInputFiles(canvas, node.id)
  if (!state || !first || first === state.sourceFileName) return
  if (state.sourceFileName && first === pictureOfDrawing(state.sourceFileName)) {
    return changeMockupState(canvas, node, { sourceFileName: first })
  }
  const own = state.earlier.find(({ sourceFileName }) => sourceFileName === first)
  if (!own && !state.sourceFileName) return
  const { customSelected, customText } = state
  changeMockupState(canvas, node, {
    ...freshMockupState(),
    ...(own && { ...own, status: 'ready' }),
    earlier: withEarlier(state),
    customSelected,
    customText,
  })
}

function withEarlier(state: MockupRecipeState): readonly PictureScenes[] {
  const { sourceFileName, options, generalPrompt, fidelity, textRisk, selectedIds, earlier } = state
  if (options.length === 0) return earlier
  const scenes = { sourceFileName, options, generalPrompt, fidelity, textRisk, selectedIds }
  const others = earlier.filter((other) => other.sourceFileName !== sourceFileName)
  return [scenes, ...others].slice(0, MAX_EARLIER)
}

/** An analysis that the end of the studio has cut short leaves no spinner. */
export function endCutShortAnalysis(canvas: LivingCanvas, node: NodeOf<'function'>): void {
  const state = mockupStateOf(node)
  if (state?.status !== 'analyzing') return
  changeMockupState(canvas, node, { status: state.options.length > 0 ? 'ready' : 'idle' })
}

/**
 * Has scenes suggested for a picture. The answer reaches the document, whatever became of the card; until then, and if
 * it fails, those that are there stay.
 */
export function analyzeMockupSource(
  canvas: LivingCanvas,
  nodeId: string,
  recipe: CanvasRecipe,
  fileName: string,
): Promise<IpcResult> {
  return canvas.whileWorking(async (): Promise<IpcResult> => {
    const node = canvas.node(nodeId)
    if (node?.type !== 'function') return { ok: true }
    changeMockupState(canvas, node, { status: 'analyzing', error: null })
    const answer = await mockupAnalysis(canvas, recipe, fileName)
    if (answer.ok) {
      const state = mockupStateOf(node)
      changeMockupState(canvas, node, {
        ...readyMockupState(fileName, answer.suggestions),
        // Another picture may have come first meanwhile, with scenes of its own.
        ...(state && state.sourceFileName !== fileName && { earlier: withEarlier(state) }),
      })
      // They are paid for.
      void canvas.flushSave()
    } else changeMockupState(canvas, node, { status: 'error', error: answer.error })
    return answer
  })
}

export function mockupAnalyzerTask({ tasks }: CanvasRecipe) {
  return tasks?.find(({ kind }) => kind === 'analysis')
}

async function mockupAnalysis(
  canvas: LivingCanvas,
  recipe: CanvasRecipe,
  fileName: string,
): Promise<IpcResult<{ suggestions: MockupSuggestions }>> {
  const task = mockupAnalyzerTask(recipe)
  const modelId = task?.modelId?.trim()
  if (!task || !modelId) return { ok: false, error: failureSentence('errors.mockup.noAnalyzer') }
  try {
    return await bridge.analyzeMockup({
      fileName,
      locale: currentLanguage.value,
      modelId,
      brandId: canvas.globals.brandId,
      recipeId: recipe.id,
      recipeTitle: recipe.title || 'Mockup Maker',
      taskKey: task.key,
      taskLabel: localizedRecipeText(task.label) || 'Analysis',
    })
  } catch (cause) {
    return { ok: false, error: failureWords(cause) }
  }
}

/** The ticked scenes in the order of their ticks, then the user's own. */
export function chosenScenes(
  { options, selectedIds, customSelected, customText, generalPrompt, fidelity }: MockupRecipeState,
  recipe: CanvasRecipe,
): RecipeScene[] {
  const ticked = selectedIds.flatMap((id) => options.find((option) => option.id === id) ?? [])
  const own = customSelected ? customText.trim() : ''
  return [
    ...ticked.map(({ prompt, aspectRatio }) => ({ prompt: recipePrompt(recipe, prompt), aspectRatio })),
    ...(own ? [{ prompt: recipePrompt(recipe, generalPrompt, `${OWN_SCENE}${own}`, fidelity) }] : []),
  ]
}
