import { formatNumber } from './format-number.ts'

const UNITS = ['B', 'KB', 'MB', 'GB']

/** "1.5 KB", in Polish "1,5 KB"; more than a thousand gigabytes stay gigabytes. */
export function formatBytes(bytes: number): string {
  if (bytes <= 0) return '0 B'
  const unit = Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), UNITS.length - 1)
  const value = Math.round((bytes / 1024 ** unit) * 10) / 10
  return `${Number.isInteger(value) ? value : formatNumber(value, 1)} ${UNITS[unit]}`
}
