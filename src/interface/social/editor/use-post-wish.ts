import { computed, reactive, watch } from 'vue'
import type { SocialCreation, SocialWish } from '#shared/social/social-posts.ts'

/** The next change of each post, as far as it is typed. It waits as long as the window is open, whatever that shows. */
const wishes = reactive(new Map<string, SocialWish>())
/** Failed runs that have given their words back. */
const returned = new Set<string>()

/** What the user wants to be changed on the post. What has failed is there to be tried again. */
export function usePostWish(post: () => SocialCreation | null) {
  const wish = computed(() => wishes.get(post()?.id ?? '') ?? { instruction: '', allFormats: false })

  function patch(changes: Partial<SocialWish>): void {
    const { id } = post() ?? {}
    if (id) wishes.set(id, { ...wish.value, ...changes })
  }

  // Without words the tick means nothing, and would make the next change dearer.
  watch(
    () => post()?.id,
    (id) => id && !wish.value.instruction.trim() && wishes.delete(id),
    { immediate: true },
  )
  watch(
    () => post()?.run,
    (run) => {
      const { id } = post() ?? {}
      if (!id || !run?.error || !run.wish || returned.has(`${id} ${run.startedAt}`)) return
      returned.add(`${id} ${run.startedAt}`)
      if (!wish.value.instruction.trim()) patch(run.wish)
    },
    { immediate: true },
  )

  return {
    instruction: computed({
      get: () => wish.value.instruction,
      set: (instruction) => patch({ instruction }),
    }),
    changesAllFormats: computed({
      get: () => wish.value.allFormats,
      set: (allFormats) => patch({ allFormats }),
    }),
    forgetWords,
  }
}

/** They were sent. */
function forgetWords(id: string): void {
  const sent = wishes.get(id)
  if (sent) wishes.set(id, { ...sent, instruction: '' })
}
