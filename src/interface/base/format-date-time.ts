import { computed } from 'vue'
import { currentLanguage } from '../messages.ts'

const dateTime = computed(
  () => new Intl.DateTimeFormat(currentLanguage.value, { dateStyle: 'medium', timeStyle: 'short' }),
)

/** In the language of the studio: "Mar 4, 2026, 9:30 AM", "4 mar 2026, 09:30". */
export function formatDateTime(time: number | null | undefined): string {
  return time ? dateTime.value.format(time) : '—'
}

const day = computed(
  () => new Intl.DateTimeFormat(currentLanguage.value, { day: 'numeric', month: 'short', year: 'numeric' }),
)

/** The day in the language of the studio: "Mar 4, 2026", "4 mar 2026". */
export function formatDay(time: number): string {
  return day.value.format(time)
}
