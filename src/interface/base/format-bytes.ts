const UNITS = ['B', 'KB', 'MB', 'GB']

/** "1.5 KB", "48 MB"; more than a thousand gigabytes stay gigabytes. */
export function formatBytes(bytes: number): string {
  if (bytes <= 0) return '0 B'
  const unit = Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), UNITS.length - 1)
  const value = bytes / 1024 ** Math.max(unit, 0)
  return `${unit <= 0 ? value : Math.round(value * 10) / 10} ${UNITS[Math.max(unit, 0)]}`
}
