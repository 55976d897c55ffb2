/** As the user's system writes it: "Mar 4, 2026, 9:30 AM". */
const DATE_TIME = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

export function formatDateTime(time: number | null | undefined): string {
  return time ? DATE_TIME.format(time) : '—'
}
