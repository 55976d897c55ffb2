import { computed, watch } from 'vue'
import { fieldsLike } from '#interface/base/unsent-forms.ts'
import { unsentTable } from '#interface/base/unsent.ts'
import { isRecord } from '#shared/records.ts'
import type { SocialCreation, SocialWish } from '#shared/social/social-posts.ts'

const NO_WISH: SocialWish = { instruction: '', allFormats: false }

/** The next change of each post, as far as it is typed. */
const wishes = unsentTable('postWish', (stored) => (isRecord(stored) ? fieldsLike(stored, NO_WISH) : null))
/** Failed runs that have given their words back. */
const returned = new Set<string>()

/** What the user wants to be changed on the post. What has failed is there to be tried again. */
export function usePostWish(post: () => SocialCreation | null) {
  const wish = computed(() => wishes.get(post()?.id ?? '') ?? NO_WISH)

  function patch(changes: Partial<SocialWish>): void {
    const { id } = post() ?? {}
    if (id) keep(id, { ...wish.value, ...changes })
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

function keep(id: string, wish: SocialWish): void {
  if (wish.instruction || wish.allFormats) wishes.set(id, wish)
  else wishes.delete(id)
}

/** They were sent. */
function forgetWords(id: string): void {
  const sent = wishes.get(id)
  if (sent) keep(id, { ...sent, instruction: '' })
}
