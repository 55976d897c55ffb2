import { failureSentence } from '#shared/failures.ts'

const FULL = failureSentence('errors.disk.full')
const READ_ONLY = failureSentence('errors.disk.readOnly')
const FORBIDDEN = failureSentence('errors.disk.forbidden')
const FAILING = failureSentence('errors.disk.failing')
const BUSY = failureSentence('errors.disk.busy')
const DAMAGED = failureSentence('errors.disk.damaged')

/** By the codes of the system. */
const DISK_ERRORS: Record<string, string> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  EROFS: READ_ONLY,
  EIO: FAILING,
  EACCES: FORBIDDEN,
  EPERM: FORBIDDEN,
}

/** By the lower byte of SQLite's codes. */
const DATABASE_ERRORS: Record<number, string> = {
  5: BUSY,
  8: READ_ONLY,
  10: FAILING,
  11: DAMAGED,
  13: FULL,
  14: FAILING,
  26: DAMAGED,
}

/**
 * What people read of an error; empty when it says nothing. The system's own words about a disk name codes and calls:
 * they help nobody.
 */
export function errorText(error: unknown): string {
  if (!(error instanceof Error)) return ''
  const { code, errcode } = error as Error & { code?: unknown; errcode?: unknown }
  const sentence =
    code === 'ERR_SQLITE_ERROR' ? DATABASE_ERRORS[Number(errcode) & 0xff] : DISK_ERRORS[String(code)]
  return sentence ?? error.message.trim()
}
