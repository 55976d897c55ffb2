import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

export interface MockupAnalysisRequest {
  fileName: string
  modelId: string
  locale?: string
  brandId?: string | null
  recipeId?: string
  recipeTitle?: string
  taskKey?: string
  taskLabel?: string
}

export interface MockupOption {
  id: string
  /** The kind of shot. */
  slot: string
  title: string
  prompt: string
  aspectRatio: string
}

export interface MockupSuggestions {
  source: string
  /** From 0 to 3: how easily a model would garble the text in the image. */
  textRisk: number
  fidelity: string
  generalPrompt: string
  options: MockupOption[]
}

export const mockupMembers = {
  analyzeMockup: request<[request: MockupAnalysisRequest], IpcResult<{ suggestions: MockupSuggestions }>>(
    'mockup:analyze',
    asIs,
  ),
}
