import {
  AUTO_IMAGE_QUALITY,
  GENERATION_AMOUNTS,
  type ImageResolution,
  isImageResolution,
} from '#shared/generation/generation-rules.ts'
import { readStored, store } from '#interface/base/kept-twice.ts'
import { DEFAULT_RESOLUTION } from './prompt-capabilities.ts'

const STORAGE_KEY = 'vellumtide.promptBar.v1'

/** The ratios of the prompt box, from the tallest to the widest. */
export const PROMPT_RATIOS = ['9:16', '2:3', '4:5', '1:1', '5:4', '3:2', '16:9'] as const

/** What a prompt box remembers from one start to the next. */
export interface PromptBarSettings {
  modelId?: string
  aspectRatio: string
  generationCount: number
  resolution: ImageResolution
  /** One of the model's, or "auto". */
  quality: string
  think: boolean
  brandId?: string
  /** Undefined until it was first chosen. */
  attachBrandLogo?: boolean
}

/** Each field is judged alone, so that a bad one doesn't cost the others. */
export function sanitizePromptBarSettings(stored: Record<string, unknown>): PromptBarSettings {
  const { modelId, aspectRatio, generationCount, resolution, quality, think, brandId, attachBrandLogo } =
    stored
  return {
    ...(isText(modelId) && { modelId }),
    aspectRatio: isPromptRatio(aspectRatio) ? aspectRatio : '1:1',
    generationCount: isGenerationAmount(generationCount) ? generationCount : 1,
    resolution: isImageResolution(resolution) ? resolution : DEFAULT_RESOLUTION,
    quality: isText(quality) ? quality : AUTO_IMAGE_QUALITY,
    think: think === true,
    ...(isText(brandId) && { brandId }),
    ...(typeof attachBrandLogo === 'boolean' && { attachBrandLogo }),
  }
}

export function readPromptBarSettings(): PromptBarSettings {
  return sanitizePromptBarSettings(readStored(STORAGE_KEY))
}

export function writePromptBarSettings(settings: PromptBarSettings): void {
  store(STORAGE_KEY, settings)
}

export function isPromptRatio(value: unknown): value is string {
  return PROMPT_RATIOS.some((ratio) => ratio === value)
}

export function isGenerationAmount(value: unknown): value is number {
  return GENERATION_AMOUNTS.some((amount) => amount === value)
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}
