import { ref, watch } from 'vue'
import { type SocialCreation, socialCreationFormats } from '#shared/social/social-posts.ts'

/**
 * Which format is shown, by its id: one that the post has, or that is `chosen` for a new one. Of those that are being
 * made, the first that is ready.
 */
export function useShownFormat(
  post: () => SocialCreation | null,
  chosen: () => readonly string[] | undefined,
) {
  const format = ref('')
  let awaited: readonly string[] = []

  for (const formats of [chosen, () => post()?.formats]) {
    watch(formats, (known) => {
      if (known && !known.includes(format.value)) format.value = known[0] ?? ''
    })
  }
  watch([() => post()?.run, () => post()?.id], ([run, id], [before, idBefore]) => {
    const shown = post()
    if (id !== idBefore || run !== null || before?.kind !== 'formats' || before.error || !shown) return
    const ready = socialCreationFormats(shown)
    const wanted = awaited.length > 0 ? awaited : shown.formats.slice(1)
    format.value = wanted.find((known) => ready.includes(known)) ?? format.value
    awaited = []
  })

  return {
    format,
    /** As soon as one of them is ready. */
    showWhenReady: (formats: readonly string[]): void => void (awaited = formats),
  }
}
