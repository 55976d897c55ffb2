import { nextTick, ref, shallowRef } from 'vue'
import type { SocialPostAnswer } from '#bridge/social.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import type { SocialCreation, SocialCreationRun } from '#shared/social/social-posts.ts'

export interface PostWork {
  kind: SocialCreationRun['kind']
  /** What the user has asked for. */
  text: string
}

/** Runs that were begun in this window. */
const own = new Set<string>()

function runKey({ id, run }: SocialCreation): string {
  return `${id} ${run?.startedAt}`
}

/** Work that models do on a post: one piece at a time. Each is only begun here and goes on without the page. */
export function usePostWork() {
  const { notifyError } = useNotify()
  /** Sent, and not yet answered. */
  const sent = shallowRef<PostWork | null>(null)
  /** What the post is being worked on for; it outlasts the answer. */
  const latest = shallowRef<PostWork | null>(null)
  /** The approved design is being drawn for whoever adapts it. */
  const preparing = ref(false)

  /** `done` hears of the post before the work counts as sent: the panel goes from one state to the next. */
  async function begin(
    work: PostWork,
    send: () => Promise<SocialPostAnswer>,
    done: (post: SocialCreation) => void,
  ): Promise<boolean> {
    if (sent.value) return false
    sent.value = work
    latest.value = work
    try {
      const answer = await send()
      if (!answer.ok) throw new Error(answer.error)
      own.add(runKey(answer.creation))
      done(answer.creation)
      await nextTick()
      return true
    } catch (cause) {
      notifyError(cause)
      return false
    } finally {
      sent.value = null
    }
  }

  /** A failure while preparing ends the work before anything is paid for. */
  async function prepare(steps: () => Promise<void>): Promise<void> {
    if (sent.value || preparing.value) return
    preparing.value = true
    try {
      await steps()
    } catch (cause) {
      notifyError(cause)
    } finally {
      preparing.value = false
    }
  }

  return {
    sent,
    latest,
    preparing,
    begin,
    prepare,
    forget: () => void (latest.value = null),
    isOwn: (post: SocialCreation | null) => post !== null && own.has(runKey(post)),
  }
}
