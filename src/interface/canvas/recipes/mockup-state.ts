import type { MockupOption, MockupSuggestions } from '#bridge/mockup.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { isRecord } from '#shared/records.ts'
import { failureText } from '#interface/base/failure-text.ts'
import { bridge } from '../../bridge.ts'
import { currentLanguage } from '../../messages.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { type CanvasRecipe, localizedRecipeText } from './canvas-recipes.ts'

/** Scenes that were suggested for a picture, and what the user has chosen of them. */
export interface MockupRecipeState {
  kind: 'mockup-maker'
  status: 'idle' | 'analyzing' | 'ready' | 'error'
  /** The picture that was looked at. */
  sourceFileName: string | null
  options: readonly MockupOption[]
  /** For a scene that the user describes. */
  generalPrompt: string
  fidelity: string
  textRisk: number
  /** In the order in which they were ticked. */
  selectedIds: readonly string[]
  customSelected: boolean
  customText: string
  error: string | null
}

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
    customSelected: false,
    customText: '',
    error: null,
  }
}

export function readyMockupState(sourceFileName: string, suggestions: MockupSuggestions): MockupRecipeState {
  const { options, generalPrompt, fidelity, textRisk } = suggestions
  return {
    ...freshMockupState(),
    status: 'ready',
    sourceFileName,
    options,
    generalPrompt,
    fidelity,
    textRisk,
  }
}

export function mockupStateOf({ data }: Pick<NodeOf<'function'>, 'data'>): MockupRecipeState | null {
  const state = data['recipeState']
  return isRecord(state) && state['kind'] === 'mockup-maker'
    ? { ...freshMockupState(), ...(state as Partial<MockupRecipeState>) }
    : null
}

/** Has scenes suggested for a picture. The answer reaches the document, whatever became of the card. */
export function analyzeMockupSource(
  canvas: LivingCanvas,
  nodeId: string,
  recipe: CanvasRecipe,
  fileName: string,
): Promise<IpcResult> {
  return canvas.whileWorking(async (): Promise<IpcResult> => {
    const node = canvas.node(nodeId)
    if (node?.type !== 'function') return { ok: true }
    const change = (recipeState: MockupRecipeState) => canvas.updateNodeData(node, { recipeState })
    const before = mockupStateOf(node) ?? freshMockupState()
    change({ ...before, status: 'analyzing', error: null })
    const answer = await mockupAnalysis(canvas, recipe, fileName)
    if (answer.ok) change(readyMockupState(fileName, answer.suggestions))
    else change({ ...before, status: 'error', error: failureText(answer) })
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
  if (!task || !modelId) return { ok: false, error: 'Mockup analyzer task is not configured.' }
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
    return { ok: false, error: failureText(cause) }
  }
}
