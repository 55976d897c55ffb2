/**
 * Holds the fixed texts for a second look, in which a model judges the render of a freshly
 * generated post and corrects it only where the list demands. The protocol goes after a
 * refinement's system prompt because "the output shape above" points at the shape given there; it
 * only adds "verdict" to it. Instruction and protocol both spell out "ok", "fixed" and "reply", so
 * they have to change together. The refinement shape also has "cutoutSlots", and the last text
 * keeps that list empty, so that a review leaves the pictures treated as they are.
 */
export const SOCIAL_REVIEW_INSTRUCTION = `REVIEW YOUR OWN POST
This post was just generated, and the first attached image is its render. Nobody has looked at it yet. Judge it as the art director who signs it off:
1. Within a second: is there one hero, and then the hook?
2. Is the largest run of type at least four times the smallest? Does a post that works like a poster have one word or number that nearly spans the width?
3. Does something overlap on purpose? Is there no accidental collision, no run that is cut off, no orphaned word, no type lost on a photograph?
4. Is the light one idea: a shadow where an object stands, at most one glow, grain and vignette only on a lit post?
5. Do the margins agree? Is the mark legible, with clear space around it? Are all colours tokens of the palette?
6. Is it more than a caption on a photograph, and more than a generic card in brand colours?
On a display banner, the limits that the canvas sets in pixels outrank points 2 and 3.
When it passes, answer with "verdict": "ok" and a "reply" of one line, and nothing else. When it doesn't, return the whole corrected post with "verdict": "fixed" and a "reply" that names what you changed. Change only what this list demands.`

/** Follows the system prompt of a refinement. */
export const SOCIAL_REVIEW_PROTOCOL = `REVIEW PROTOCOL
Your answer carries one more top-level field: "verdict", which is "ok" or "fixed".
- With "ok", return only {"verdict", "reply"}.
- With "fixed", return the complete post in the output shape above, and "verdict" with it.
"reply" is written for the person who asked for the post, in the language of the brief that stands under "What it was originally asked for". When there is none, write it in the brand's language.`

/** Follows the user prompt. */
export const SOCIAL_REVIEW_NO_REMOVALS =
  'BACKGROUND REMOVAL. A review orders no new removals: return "cutoutSlots": [], and keep every picture as it is treated now.'
