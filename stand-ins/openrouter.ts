import { randomUUID } from 'node:crypto'
import { answerOfBadDay, type BadDay } from './bad-days.ts'
import { replyToDecisions } from './decision-replies.ts'
import { imagePriceUsd } from './image-prices.ts'
import { replyToChat } from './model-replies.ts'
import { drawAnswer } from './pictures.ts'
import {
  INSUFFICIENT_CREDITS,
  invalidValues,
  keptAwake,
  KEY_LIMIT_EXCEEDED,
  refusal,
  refusedValues,
} from './openrouter-answers.ts'
import { textBill } from './text-prices.ts'
import {
  isRouteOf,
  startStandIn,
  type Answer,
  type Answering,
  type ReceivedRequest,
  type StandIn,
} from './stand-in.ts'

/** Accepted like every key that begins with `sk-or-`; each key is an account of its own. */
export const STAND_IN_KEY = 'sk-or-v1-stand-in-000001'
/** The service tells the account's balance only to a management key. Every key with this word in it is one. */
export const MANAGEMENT_KEY = 'sk-or-v1-management-000001'

export interface OpenRouterService extends StandIn {
  /** What the studio's environment must hold to talk to this service. */
  environment: { LUNET_OPENROUTER_ORIGIN: string }
  /** What every account has bought. */
  setCredits: (usd: number) => void
  /** What each key may spend at all; null lifts the limit. */
  setKeyLimit: (usd: number | null) => void
  /** About how long a picture takes from now on; a text takes a quarter of it. */
  setPace: (paceMs: number) => void
  /** How every paid call fails from now on, or only those of one route; null ends the bad day. */
  setBadDay: (day: BadDay | null, route?: string) => void
  /** What was billed so far, by generation id, whether or not the answer arrived. */
  billed: ReadonlyMap<string, Generation>
}

export interface Generation {
  apiKey: string
  model: string
  costUsd: number
  promptTokens: number
  completionTokens: number
}

export interface OpenRouterOptions {
  port?: number
  /** About how long a picture takes; a text takes a quarter of it. */
  paceMs?: number
}

/** Account, pictures, conversations and decisions, billed as the real service does. */
export async function startOpenRouter(options: OpenRouterOptions = {}): Promise<OpenRouterService> {
  const { port = 0 } = options
  let { paceMs = 0 } = options
  const billed = new Map<string, Generation>()
  let credits = 50
  let keyLimit: number | null = null
  let badDay: BadDay | null = null
  let badRoute: string | undefined

  function spentBy(apiKey: string): number {
    const own = [...billed.values()].filter((generation) => generation.apiKey === apiKey)
    return own.reduce((sum, generation) => sum + generation.costUsd, 0)
  }

  /** Bills a call and answers what every successful answer says of its cost. */
  function bill(request: ReceivedRequest, generation: Omit<Generation, 'apiKey'>) {
    const id = `gen-${randomUUID()}`
    billed.set(id, { ...generation, apiKey: keyOf(request) })
    const { promptTokens, completionTokens, costUsd } = generation
    const usage = {
      prompt_tokens: promptTokens,
      completion_tokens: completionTokens,
      total_tokens: promptTokens + completionTokens,
      cost: costUsd,
    }
    return { id, created: Math.floor(Date.now() / 1000), usage }
  }

  function tokenBill(request: ReceivedRequest, model: string, reply: string) {
    return bill(request, { model, ...textBill(model, Buffer.from(request.body).toString('latin1'), reply) })
  }

  const withinAccount =
    (answer: (request: ReceivedRequest) => Answer | Promise<Answer>): Answering =>
    (request) => {
      if (!keyOf(request).startsWith('sk-or-')) return refusal(401, 'User not found.')
      return answer(request)
    }

  const paid = (answer: (request: ReceivedRequest) => Answer | Promise<Answer>): Answering =>
    withinAccount(async (request) => {
      const { model } = (request.json ?? {}) as { model?: unknown }
      if (typeof model !== 'string') return refusal(400, 'No models provided')
      const spent = spentBy(keyOf(request))
      if (keyLimit !== null && spent >= keyLimit) return refusal(403, KEY_LIMIT_EXCEEDED)
      if (spent >= credits) return refusal(402, INSUFFICIENT_CREDITS)
      const serve = async () => answer(request)
      const day = badRoute === undefined || isRouteOf(badRoute, request) ? badDay : null
      return keptAwake(await (day ? answerOfBadDay(day, serve) : serve()))
    })

  const service = await startStandIn(
    {
      'GET /api/v1/key': withinAccount((request) => {
        const usage = spentBy(keyOf(request))
        const label = `${keyOf(request).slice(0, 12)}...${keyOf(request).slice(-3)}`
        const data = {
          label,
          usage,
          limit: keyLimit,
          limit_remaining: keyLimit === null ? null : Math.max(0, keyLimit - usage),
          limit_reset: null,
          is_management_key: isManagementKey(request),
          is_free_tier: false,
        }
        return { body: { data } }
      }),
      'GET /api/v1/credits': withinAccount((request) =>
        isManagementKey(request)
          ? { body: { data: { total_credits: credits, total_usage: spentBy(keyOf(request)) } } }
          : refusal(403, 'Only management keys can perform this operation'),
      ),
      'GET /api/v1/generation': withinAccount(({ query }) => {
        const id = query.get('id') ?? ''
        const generation = billed.get(id)
        if (!generation) return refusal(404, `Generation ${id} not found`)
        const { model, costUsd, promptTokens, completionTokens } = generation
        const tokens = { tokens_prompt: promptTokens, tokens_completion: completionTokens }
        return { body: { data: { id, model, total_cost: costUsd, usage: costUsd, ...tokens } } }
      }),
      'POST /api/v1/images': paid(async (request) => {
        const wanted = request.json as Parameters<typeof drawAnswer>[0]
        const invalid = invalidValues(wanted)
        if (invalid.length > 0) return refusedValues(invalid)
        const image = await drawAnswer(wanted)
        const promptTokens = Math.ceil(wanted.prompt.length / 4)
        const costUsd = imagePriceUsd(wanted)
        const billing = bill(request, { model: wanted.model, costUsd, promptTokens, completionTokens: 1290 })
        return { body: { ...billing, data: [image] }, delayMs: paceMs * (0.6 + 0.8 * Math.random()) }
      }),
      'POST /api/v1/chat/completions': paid((request) => {
        const asked = request.json as Parameters<typeof replyToChat>[0]
        const content = replyToChat(asked)
        const message = { role: 'assistant', content }
        const choices = [{ index: 0, message, finish_reason: 'stop', native_finish_reason: 'stop' }]
        const billing = tokenBill(request, asked.model, content)
        return {
          body: { ...billing, object: 'chat.completion', model: asked.model, choices },
          delayMs: paceMs / 4,
        }
      }),
      'POST /api/alpha/decisions': paid((request) => {
        const asked = request.json as Parameters<typeof replyToDecisions>[0]
        const answers = replyToDecisions(asked)
        const billing = tokenBill(request, asked.model, JSON.stringify(answers))
        return { body: { ...billing, model: asked.model, answers }, delayMs: paceMs / 10 }
      }),
    },
    port,
  )
  return {
    ...service,
    environment: { LUNET_OPENROUTER_ORIGIN: service.origin },
    setPace: (pace) => void (paceMs = pace),
    setCredits: (usd) => {
      credits = usd
    },
    setKeyLimit: (usd) => {
      keyLimit = usd
    },
    setBadDay: (day, route) => {
      badDay = day
      badRoute = route
    },
    billed,
  }
}

function keyOf(request: ReceivedRequest): string {
  return (request.headers['authorization'] ?? '').replace(/^Bearer /, '')
}

function isManagementKey(request: ReceivedRequest): boolean {
  return keyOf(request).includes('management')
}

export const CHAT_ROUTE = 'POST /api/v1/chat/completions'
export const DECISIONS_ROUTE = 'POST /api/alpha/decisions'

/** A scripted reply of a language model; what isn't text goes out as JSON. */
export function chatAnswer(content: unknown): Answer {
  const text = typeof content === 'string' || content === null ? content : JSON.stringify(content)
  const choices = [{ message: { role: 'assistant', content: text }, finish_reason: 'stop' }]
  return { body: { id: 'gen-scripted', choices, usage: { cost: 0.01 } } }
}

/** Scripted answers of the decision model, by question. */
export function decisionAnswer(answers: Record<string, unknown>): Answer {
  return { body: { model: 'scripted', answers, usage: { cost: 0.001 } } }
}
