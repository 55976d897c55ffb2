/*
 * Words a timestamp's age in whole minutes, hours or days, rounding down: 119 minutes count as one
 * hour.
 */
import { translate } from '../messages.ts'
import { formatDay } from './format-date-time.ts'

const MINUTE_MS = 60_000

/** "5m ago"; after a week the day. */
export function relativeTime(time: number): string {
  const minutes = Math.floor((Date.now() - time) / MINUTE_MS)
  // A time slightly in the future gives negative minutes and lands here too.
  if (minutes < 1) return translate('common.time.justNow')
  if (minutes < 60) return translate('common.time.minutesAgo', { n: minutes })
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return translate('common.time.hoursAgo', { n: hours })
  const days = Math.floor(hours / 24)
  return days < 7 ? translate('common.time.daysAgo', { n: days }) : formatDay(time)
}
