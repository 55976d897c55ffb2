import type { IpcFailure, PostInPack } from '#bridge/ipc-result.ts'
import { errorMessage } from '#main/core/channel-errors.ts'

/** One post keeps a pack from being made or taken in. */
export class UnfitPost extends Error {
  readonly post: PostInPack

  constructor(message: string, post: PostInPack) {
    super(message)
    this.post = post
  }
}

/** What a pack answers when it fails. */
export function packFailure(error: unknown, fallback: string): IpcFailure {
  const failure: IpcFailure = { ok: false, error: errorMessage(error, fallback) }
  return error instanceof UnfitPost ? { ...failure, post: error.post } : failure
}
