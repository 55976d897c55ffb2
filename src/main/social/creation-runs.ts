import { broadcast } from '#main/core/broadcast.ts'
import { workErrorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { failureSentence } from '#shared/failures.ts'
import { isSocialPostBusy, type SocialCreation, type SocialCreationRun } from '#shared/social/social-posts.ts'
import { dropWait } from './open-sheet.ts'
import { getSocialCreation, updateSocialCreation } from './social-creations.ts'
import { requirePost } from './social-requests.ts'

/** The posts that this process works on. What the table calls running besides was cut off by an earlier exit. */
const running = new Set<string>()

export const POST_IS_BUSY = failureSentence('errors.post.busy')

export function isSocialCreationRunning(id: string): boolean {
  return running.has(id)
}

/** Locks the post for one piece of work, and shows on it what is done. Pictures that land don't need this. */
export function startRun(id: string, kind: SocialCreationRun['kind'], format: string | null): SocialCreation {
  if (running.has(id) || isSocialPostBusy(requirePost(id))) throw new Error(POST_IS_BUSY)
  dropWait(id)
  updateSocialCreation(id, { run: { kind, format, startedAt: Date.now(), error: null } })
  return holdPost(id)
}

/** For a post that came into the table with its run. */
export function holdPost(id: string): SocialCreation {
  running.add(id)
  announcePost(id)
  return requirePost(id)
}

/** With the run, so that it is there when that has failed, also after a crash. */
export function noteOnRun(id: string, notes: Pick<SocialCreationRun, 'wish' | 'changed'>): SocialCreation {
  const { run } = requirePost(id)
  if (run) updateSocialCreation(id, { run: { ...run, ...notes } })
  return requirePost(id)
}

/** An error stays on the post until the user dismisses it or starts something new. */
export function finishRun(id: string, error: string | null): void {
  const run = getSocialCreation(id)?.run
  if (run) updateSocialCreation(id, { run: error ? { ...run, error } : null })
  running.delete(id)
  announcePost(id)
}

export function dismissSocialCreationRun(id: string): void {
  if (running.has(id)) return
  updateSocialCreation(id, { run: null })
  announcePost(id)
}

/** Whoever shows the post reads it again. */
export function announcePost(id: string): void {
  broadcast('social:changed', id)
}

/** Folders or formats have changed: whoever lists posts reads all of it again. */
export function announceAllPosts(): void {
  broadcast('social:changed', '')
}

interface RunOptions {
  /** In the log. */
  label: string
  /** What the user reads when the failure says nothing. */
  fallback: string
}

/** Does the work that the post is locked for, and shows on the post how it ended. Never fails. */
export async function carryOutRun(
  id: string,
  { label, fallback }: RunOptions,
  work: () => Promise<unknown>,
): Promise<void> {
  let failure: string | null = null
  try {
    await work()
  } catch (error) {
    // Nobody misses work on a post that was deleted meanwhile.
    if (getSocialCreation(id)) console.error(`[social] ${label} failed`, id, error)
    failure = failureText(error, fallback)
  }
  // The post stays locked while a full disk can't take the end of its run.
  await patientTransaction(() => finishRun(id, failure))
}

export function failureText(error: unknown, fallback: string): string {
  return workErrorMessage(error, fallback, 'social')
}

/** Waits for all parts of a piece of work. Those that failed don't take the others with them, and are told together. */
export async function settleParts(parts: readonly Promise<unknown>[], fallback: string): Promise<string[]> {
  const settled = await Promise.allSettled(parts)
  return settled.flatMap((part) => (part.status === 'rejected' ? failureText(part.reason, fallback) : []))
}
