import type { MockupAnalysisRequest } from '#bridge/mockup.ts'
import { askLanguageModel } from '#main/spending/models/language-model.ts'
import type { ChatCompletionOptions } from '#main/spending/openrouter/chat-completion.ts'
import { failure } from '#shared/failures.ts'
import { OPENROUTER_EMPTY_RESPONSE } from '#shared/generation/generation-rules.ts'
import { parseJsonOrNull } from '#shared/records.ts'

const MOCKUP_ANALYZER_TIMEOUT_MS = 60_000
const MOCKUP_IMAGE_MAX_DIMENSION = 1536

/** One analysis: the image, the model that looks at it, and how its calls are named in the log. */
export type MockupAnalysis = Required<MockupAnalysisRequest>

export interface AnalyzerStep extends Required<
  Pick<ChatCompletionOptions, 'system' | 'user' | 'responseFormat' | 'maxTokens'>
> {
  label: string
}

/** Shows the image to the analyzer model and answers its reply, read as JSON. */
export function analyzerCall(analysis: MockupAnalysis, step: AnalyzerStep): Promise<unknown> {
  const { fileName, modelId, recipeId, recipeTitle, taskKey, taskLabel } = analysis
  const { label, ...question } = step
  return askLanguageModel(
    {
      kind: 'analysis',
      modelId,
      source: 'ui',
      prompt: `Mockup ${label}`,
      recipeId,
      recipeTitle,
      taskKey,
      taskLabel: `${taskLabel}: ${label}`,
      brandIds: brandsOf(analysis),
    },
    {
      ...question,
      attachments: [{ kind: 'image', fileName, maxDimension: MOCKUP_IMAGE_MAX_DIMENSION }],
      timeoutMs: MOCKUP_ANALYZER_TIMEOUT_MS,
    },
    readJsonReply,
  )
}

/** The brands that the calls of an analysis are logged under. */
export function brandsOf({ brandId }: MockupAnalysis): string[] {
  return brandId ? [brandId] : []
}

function readJsonReply(reply: string | null): unknown {
  if (!reply) throw new Error(OPENROUTER_EMPTY_RESPONSE)
  const object = reply.slice(reply.indexOf('{'), reply.lastIndexOf('}') + 1)
  const parsed = parseJsonOrNull(reply) ?? parseJsonOrNull(object)
  if (parsed === null) throw failure('errors.mockup.notJson')
  return parsed
}
