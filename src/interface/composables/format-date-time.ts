/** As the user's system writes it: "Mar 4, 2026, 9:30 AM". */
export function formatDateTime(time: number | null | undefined): string {
  if (!time) return '—'
  return new Date(time).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })
}
