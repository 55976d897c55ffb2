/** Paid calls in flight at once. */
export const MAX_CONCURRENT_GENERATIONS = 20
/** Requests that an assistant may make over the control server within the window. */
export const MCP_REQUEST_LIMIT = 30
export const MCP_REQUEST_WINDOW_MS = 5 * 60_000
/** An identical order within this time is taken for a double click. */
export const DEDUPE_WINDOW_MS = 8_000
/** A paid call still open after this time counts as abandoned. */
export const UNSETTLED_AFTER_MS = 15 * 60_000

/** Below this balance no brand is built. */
export const BRAND_MIN_BALANCE_CENTS = 200
/** Error texts that their callers read as codes. */
export const INSUFFICIENT_BRAND_BALANCE = 'insufficient_brand_balance'
export const INSUFFICIENT_IMAGE_BALANCE = 'insufficient_image_balance'
export const INSUFFICIENT_KEY_LIMIT = 'insufficient_key_limit'
