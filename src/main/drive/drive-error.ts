import type { IpcFailure } from '#bridge/ipc-result.ts'
import { isOnline } from '#desktop/network.ts'

/**
 * What follows from a failure: people have to sign in again, everything waits for the network, this file is tried again
 * later, it is given up on, or nothing, because nobody wants it any more.
 */
export type DriveErrorClass = 'auth' | 'offline' | 'transient' | 'permanent' | 'aborted'

export class DriveError extends Error {
  override readonly name = 'DriveError'
  readonly cls: DriveErrorClass
  /** What the interface has a text for. */
  readonly code: string
  /** The folder that a file should go into is gone. */
  readonly parentMissing: boolean

  /** `message` is for logs: neither a token nor the address of an upload may stand in it. */
  constructor(cls: DriveErrorClass, code: string, message: string, parentMissing = false) {
    super(message)
    this.cls = cls
    this.code = code
    this.parentMissing = parentMissing
  }
}

/** What the system says when a request didn't even leave the computer. */
const OFFLINE_CAUSES = ['ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH', 'ECONNREFUSED', 'ENETDOWN']

/** Why a request got no answer. */
export function classifyThrown(error: unknown, signal?: AbortSignal | null): DriveError {
  if (error instanceof DriveError) return error
  if (signal?.aborted || (error instanceof Error && error.name === 'AbortError')) return abortedError()
  if (isOffline(error)) return new DriveError('offline', 'network', 'Network unavailable.')
  const message = error instanceof Error && error.message
  return new DriveError('transient', 'network', message || 'Network error.')
}

export function abortedError(): DriveError {
  return new DriveError('aborted', 'unknown', 'Aborted.')
}

function isOffline(error: unknown): boolean {
  const cause: unknown = error instanceof Error ? error.cause : null
  // Several addresses of one host fail each by itself.
  const causes: unknown[] = cause instanceof AggregateError ? cause.errors : [cause]
  const codes = causes.map((one) => (one instanceof Error ? Reflect.get(one, 'code') : undefined))
  return codes.some((code) => OFFLINE_CAUSES.includes(String(code))) || !hasNetwork()
}

function hasNetwork(): boolean {
  try {
    return isOnline()
  } catch {
    // A system that doesn't tell counts as online: then the file is merely tried again.
    return true
  }
}

/** How a channel answers: the interface has a text for each code. */
export function fail(code: string): IpcFailure {
  return { ok: false, error: code, code }
}
