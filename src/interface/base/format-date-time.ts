const DATE_TIME = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

/** As the user's system writes it, whatever language the studio speaks: "Mar 4, 2026, 9:30 AM". */
export function formatDateTime(time: number | null | undefined): string {
  return time ? DATE_TIME.format(time) : '—'
}
