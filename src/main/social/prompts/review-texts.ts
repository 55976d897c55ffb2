export const SOCIAL_REVIEW_INSTRUCTION = 'REVIEW YOUR OWN POST'
/** Follows the system prompt of a refinement. */
export const SOCIAL_REVIEW_PROTOCOL = 'REVIEW PROTOCOL'
/** Follows the user prompt. */
export const SOCIAL_REVIEW_NO_REMOVALS = 'BACKGROUND REMOVAL. A review orders none: "cutoutSlots" is [].'
