import { computed } from 'vue'
import { currentLanguage } from '../messages.ts'

const DATE_TIME = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

/** As the user's system writes it, whatever language the studio speaks: "Mar 4, 2026, 9:30 AM". */
export function formatDateTime(time: number | null | undefined): string {
  return time ? DATE_TIME.format(time) : '—'
}

const day = computed(
  () => new Intl.DateTimeFormat(currentLanguage.value, { day: 'numeric', month: 'short', year: 'numeric' }),
)

/** The day in the language of the studio: "Mar 4, 2026", "4 mar 2026". */
export function formatDay(time: number): string {
  return day.value.format(time)
}
