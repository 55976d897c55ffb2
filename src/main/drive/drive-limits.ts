/** Failures of one upload before it is given up on. */
export const DRIVE_MAX_ATTEMPTS = 8
/** Uploads at a time. */
export const DRIVE_CONCURRENCY = 2

/** The first wait after a failure; it doubles up to the longest one. */
export const DRIVE_BACKOFF_BASE_MS = 30_000
export const DRIVE_BACKOFF_MAX_MS = 30 * 60_000
export const DRIVE_OFFLINE_RECHECK_MAX_MS = 5 * 60_000
export const DRIVE_CONNECT_TIMEOUT_MS = 5 * 60_000

/** Larger files are sent in pieces, so that a broken connection costs one piece. */
export const DRIVE_RESUMABLE_THRESHOLD_BYTES = 5 * 1024 ** 2
export const DRIVE_CHUNK_BYTES = 8 * 1024 ** 2
/** Slower than this, a transfer counts as stuck. */
export const DRIVE_MIN_BYTES_PER_SECOND = 65_536

/** What the page says that the browser lands on after the sign-in. */
export const DRIVE_PAGE_TITLE_MAX = 120
