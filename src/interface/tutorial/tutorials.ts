export type TutorialId = 'generating' | 'orchestration'

export interface TutorialStep {
  id: string
  /** The element that its screen marks with `data-tutorial="<tour>:<anchor>"`. */
  anchor?: string
  /** For what a screen cannot mark itself. A step with neither stands in the middle of the window. */
  selector?: string
}

export interface TutorialDefinition {
  id: TutorialId
  /** Where a replay leads. */
  route: string
  runsOn: (path: string) => boolean
  steps: TutorialStep[]
}

/** The texts stand under `tutorial.<tour>.<step>`; those of a step without a target have `title` and `body`. */
export const TUTORIALS: Record<TutorialId, TutorialDefinition> = {
  generating: {
    id: 'generating',
    route: '/',
    runsOn: (path) => path === '/',
    steps: [
      { id: 'intro' },
      { id: 'model', anchor: 'model' },
      { id: 'aspect', anchor: 'aspect' },
      { id: 'amount', anchor: 'amount' },
      { id: 'prompt', anchor: 'prompt' },
      { id: 'enrich', anchor: 'enrich' },
      { id: 'references', anchor: 'references' },
      { id: 'submit', anchor: 'submit' },
      { id: 'brand', anchor: 'brand' },
      { id: 'transparentBg', anchor: 'transparent-bg' },
    ],
  },
  orchestration: {
    id: 'orchestration',
    route: '/orchestrate',
    runsOn: (path) => /^\/orchestrate\/[^/]+$/.test(path),
    steps: [
      { id: 'intro' },
      { id: 'promptNode', anchor: 'prompt-node' },
      { id: 'settingsNode', anchor: 'settings-node' },
      { id: 'globals', anchor: 'globals' },
      { id: 'brand', anchor: 'brand' },
      { id: 'splitter', anchor: 'splitter-pill' },
      {
        id: 'image',
        selector: '[data-tutorial="orchestration:prompt-node"] [data-handleid="image-in"]',
      },
      { id: 'imageExtra', anchor: 'image-pill' },
      { id: 'recipes', anchor: 'function-pill' },
      { id: 'canvas' },
    ],
  },
}

export function tutorialAnchorId(tutorial: TutorialId, anchor: string): string {
  return `${tutorial}:${anchor}`
}

/** Null for a step without a target. */
export function tutorialStepSelector(tutorial: TutorialId, step: TutorialStep): string | null {
  if (step.selector) return step.selector
  return step.anchor ? `[data-tutorial="${tutorialAnchorId(tutorial, step.anchor)}"]` : null
}

export function findTutorialStep(definition: TutorialDefinition, id: string | null): TutorialStep | null {
  return definition.steps.find((step) => step.id === id) ?? null
}
