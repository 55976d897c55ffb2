import { computed } from 'vue'
import { currentLanguage } from '../messages.ts'

const dateTime = computed(() => {
  const language = currentLanguage.value
  const locale = navigator.languages.find((wanted) => wanted.startsWith(language)) ?? language
  return new Intl.DateTimeFormat(locale, { dateStyle: 'medium', timeStyle: 'short' })
})

/** In the chosen language, as the user's system writes it where both agree: "Mar 4, 2026, 9:30 AM". */
export function formatDateTime(time: number | null | undefined): string {
  return time ? dateTime.value.format(time) : '—'
}
