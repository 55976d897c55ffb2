import type { ErrorCategory } from '#shared/account/openrouter-errors.ts'

/** How a request failed. `error` is an English sentence for the user. */
export interface IpcFailure {
  ok: false
  error: string
  /** The user closed the dialog: nothing needs to be shown. */
  canceled?: true
  /** A fixed identifier in lower snake case, for failures that the interface tells apart. */
  code?: string
  /** Why a call to an AI model failed. */
  errorCategory?: ErrorCategory
  /** Why the spend guard refused. */
  reason?: string
  /** How long a rate limit still lasts. */
  retryAfterMs?: number
  /** The post because of which a pack can't be made or taken in. */
  post?: PostInPack
}

export interface PostInPack {
  /** Empty for a post that has none. */
  name: string
  /** Where only one of its formats is wrong: the id, or the name of a format that a user has made. */
  format?: string
  /** Where that format has more layers than a pack can carry. */
  layers?: { count: number; max: number }
}

/** What a request channel answers: the payload beside `ok`, or how the request failed. */
export type IpcResult<Payload extends object = object> = ({ ok: true } & Payload) | IpcFailure
