import { readMediaImageForModel } from '#main/media/image-transforms.ts'
import { readMediaFileBytes } from '#main/media/media-files.ts'
import { imagePart, opaqueModelReference, type ReferencePart } from '#main/media/model-references.ts'
import { isStoredUpright } from '#main/media/open-image.ts'
import { failure } from '#shared/failures.ts'
import {
  MODEL_IMAGE_MAX_DIMENSION,
  MODEL_IMAGE_PASSTHROUGH_BYTES,
} from '#shared/generation/generation-rules.ts'
import { isRecord } from '#shared/records.ts'
import { openRouterAnswerError } from './openrouter-request-error.ts'
import {
  openRouterApiUrl,
  openRouterBody,
  openRouterHeaders,
  postToOpenRouter,
} from './openrouter-requests.ts'
import { readReplyText } from './reply-text.ts'

/** Also for short answers: reasoning counts as well, and what is cut off before the first word is billed. */
const DEFAULT_MAX_TOKENS = 5_000
const DEFAULT_TIMEOUT_MS = 60_000
const DEFAULT_WEB_RESULTS = 3
/** Stands before what was found. The service's own asks for citations, which then stand in the user's texts. */
const SEARCH_PROMPT =
  'Results of a web search follow. Use them as background knowledge only. Answer in exactly the form that was asked for, with plain values: no citations, no links, no names of sources.'

export type ChatAttachment =
  | { kind: 'image-buffer'; data: Uint8Array; mimeType: string }
  /** A file of the media folder, fitted into `maxDimension` when that is given. */
  | { kind: 'image'; fileName: string; maxDimension?: number | undefined }

export type ChatResponseFormat =
  | { type: 'text' | 'json_object' }
  | { type: 'json_schema'; jsonSchema: { name: string; strict: boolean; schema: Record<string, unknown> } }

export interface ChatCompletionOptions {
  apiKey: string
  modelId: string
  system?: string | undefined
  user: string
  /** Shown to the model after the text, in this order. */
  attachments?: ChatAttachment[] | undefined
  responseFormat?: ChatResponseFormat | undefined
  maxTokens?: number | undefined
  timeoutMs?: number | undefined
  /** Lets the model search the web. */
  web?: boolean | undefined
  webMaxResults?: number | undefined
}

export interface ChatCompletionResult {
  /** Null when the model answered no text. */
  content: string | null
  /** The whole answer: what a paid call must hand on for its cost. */
  raw: unknown
  finishReason: string | null
}

/** One question to a language model. Belongs inside a paid call, which logs and settles it. */
export async function runChatCompletion(options: ChatCompletionOptions): Promise<ChatCompletionResult> {
  const { apiKey, timeoutMs = DEFAULT_TIMEOUT_MS } = options
  const answer = await postToOpenRouter(openRouterApiUrl('/chat/completions'), {
    headers: openRouterHeaders(apiKey),
    body: openRouterBody(await buildRequestBody(options)),
    timeoutMs,
  })
  if (!answer.ok) throw await openRouterAnswerError(apiKey, answer)
  return readCompletion(answer.body, {
    asJson: wantsJson(options.responseFormat),
    question: options.user,
  })
}

async function buildRequestBody(options: ChatCompletionOptions) {
  const { modelId, system, user, attachments = [], responseFormat, web = false } = options
  const format = buildResponseFormatPayload(responseFormat)
  return {
    model: modelId,
    max_tokens: options.maxTokens ?? DEFAULT_MAX_TOKENS,
    messages: [
      ...(system ? [{ role: 'system', content: system }] : []),
      { role: 'user', content: await buildUserContent(user, attachments) },
    ],
    // Providers refuse a search together with a JSON format. The answer is cleaned all the same.
    ...(format && !(web && wantsJson(responseFormat)) && { response_format: format }),
    ...(web && { plugins: [webPlugin(options.webMaxResults)] }),
  }
}

function webPlugin(maxResults = DEFAULT_WEB_RESULTS) {
  return { id: 'web', max_results: maxResults, search_prompt: SEARCH_PROMPT }
}

function wantsJson(format: ChatResponseFormat | undefined): boolean {
  return format?.type === 'json_object' || format?.type === 'json_schema'
}

export function buildResponseFormatPayload(format: ChatResponseFormat | undefined) {
  if (format?.type !== 'json_schema') return format && { type: format.type }
  const { name, strict, schema } = format.jsonSchema
  return { type: format.type, json_schema: { name, strict, schema } }
}

export async function buildUserContent(
  text: string,
  attachments: ChatAttachment[] = [],
): Promise<string | (ReferencePart | { type: 'text'; text: string })[]> {
  if (attachments.length === 0) return text
  const images: ReferencePart[] = []
  for (const attachment of attachments) images.push(imagePart(await readAttachment(attachment)))
  return [{ type: 'text', text }, ...images]
}

async function readAttachment(attachment: ChatAttachment): Promise<{ data: Uint8Array; mimeType: string }> {
  if (attachment.kind === 'image-buffer') return attachment
  const { fileName, maxDimension } = attachment
  const image = maxDimension
    ? await readMediaImageForModel(fileName, maxDimension)
    : await readWholeImage(fileName)
  const opaque = await opaqueModelReference(image.data, maxDimension ?? MODEL_IMAGE_MAX_DIMENSION)
  return opaque ? { data: opaque, mimeType: 'image/jpeg' } : image
}

async function readWholeImage(fileName: string): Promise<{ data: Uint8Array; mimeType: string }> {
  const file = await readMediaFileBytes(fileName)
  if (!file.ok) throw failure('errors.reference.attachment', { name: fileName, reason: file.error })
  const fits = file.data.length <= MODEL_IMAGE_PASSTHROUGH_BYTES && (await isStoredUpright(file.data))
  return fits || /\.svg$/i.test(fileName) ? file : readMediaImageForModel(fileName, MODEL_IMAGE_MAX_DIMENSION)
}

function readCompletion(raw: unknown, asked: { asJson: boolean; question: string }): ChatCompletionResult {
  const choices = isRecord(raw) ? raw['choices'] : null
  const choice: unknown = Array.isArray(choices) ? choices[0] : null
  const { message, finish_reason } = isRecord(choice) ? choice : {}
  const text = isRecord(message) ? message['content'] : null
  const finishReason = typeof finish_reason === 'string' ? finish_reason : null
  const content = typeof text === 'string' ? readReplyText(text, asked) : ''
  return { content: content || null, raw, finishReason }
}
