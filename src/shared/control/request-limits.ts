/** Larger requests get no answer: the connection is closed. */
export const CONTROL_BODY_MAX_BYTES = 5_000_000
export const MCP_GENERATION_PROMPT_MAX_CHARS = 4000
export const BRAND_DISCOVERY_TEXT_MAX_CHARS = 4000
export const POST_INSTRUCTIONS_MAX_CHARS = 2000
/** Images that one request of an assistant may start. */
export const MCP_GENERATION_MAX_COUNT = 4
