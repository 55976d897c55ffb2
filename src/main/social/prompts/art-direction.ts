/*
 * Builds the text that tells a model how to design a post, from fixed rule blocks and a few
 * numbers worked out for the canvas. A format goes through socialCanvasFor, which gives a label
 * and a ratio of height to width; socialArtDirection turns that ratio into two factors and writes
 * them into the rules on shapes, cropping and geometry. The other blocks are constants, the same
 * for every canvas. The version for the default canvas is built once while the module loads, so
 * the constants it reads have to be declared before that point.
 */
import { joinBlocks, ruleBlock } from '#main/brands/generation/prompt-clauses.ts'
import { socialRatioNumber } from '#shared/social/social-canvas.ts'
import { isSocialDisplayFormat, socialFormat } from '#shared/social/social-formats.ts'
import { SOCIAL_CANVAS, SOCIAL_LAYERS_MAX } from '#shared/social/social-template.ts'

/** How prompts speak of a canvas. The ratio is its height divided by its width. */
export function socialCanvasFor(format?: string | null): { label: string; ratio: number } {
  // Null, undefined and an empty format all fall back to SOCIAL_CANVAS, so callers needn't check
  // before they ask.
  const { w, h } = format ? socialFormat(format) : SOCIAL_CANVAS
  // Without a format the label is w and h as they stand, not reduced to a smaller ratio. The ratio
  // is height over width: a canvas of 1080 by 1350 gives 1.25, a wide one gives less than 1.
  // Whoever swaps the two turns every frame that is derived from it the wrong way.
  return { label: format ? socialFormat(format).ratioLabel : `${w}:${h}`, ratio: h / w }
}

/**
 * The heading counts the entries of the list, and FORMS gives the number of shapes and patterns in
 * plain digits of prose. None of these counts is computed, so they have to be changed by hand
 * together with what they count. socialArtDirection leaves this block out;
 * socialArtDirectionForAgent puts it in front.
 */
export const SOCIAL_SIX_DECISIONS = ruleBlock(
  `THE SEVEN DECISIONS
Each is a spectrum, and none has a default. Derive every one from this brand. It may well sit at the end that nobody expects.`,
  [
    'GROUND: a flooded palette colour, near-black, the lightest tone of the palette, or the photograph from edge to edge.',
    'STRUCTURE: axial symmetry, one hard margin, a deliberate off-balance, a strict grid, or an arrangement knocked askew.',
    'LIGHT: flat, with honest colour and nothing else, or lit. Lit means exactly one light: a shadow under the object, a glow in the accent, a photograph that fades into the ground, or grain over the whole post. It has one source and one direction. A flat post with one stray shadow looks like a mistake.',
    'TYPE: which of the two faces carries the post, its case, its tracking, and how far the largest run is from the smallest.',
    `FORMS: there are twelve shapes and seven patterns. Choose by the mood of the brand:
  · austere, editorial, luxury, technical or institutional: hairlines, keyline boxes, bars, thin rules, an outlined circle; "rect" and "pill", "filled": false with a fine "stroke".
  · warm, crafted, soft-editorial or hospitable: arches, generous pills, a ground of "scallop" or "waves", one large circle behind the type.
  · playful, childlike, toys, sweets, irreverent or handmade: "blob", "burst", "star", "cross", "chevron" and "wave" are allowed. A young audience alone never means stickers or wobble.
  · bold, sporting, street or discount: chevrons, diamonds, hard triangles, heavy stripes at an angle, a heavy "stroke" as a border around the post.
  Two ideas of form make a design, six make a mess. What the brand lists under "Avoid" outranks all of this.`,
    'ACCENT: one small detail, or the loudest plane of the post.',
    'CALL TO ACTION: an outlined word, a filled pill, a hard block, a line of small letter-spaced capitals, or none.',
  ],
)

/**
 * Covers the case without pictures explicitly, because a model that is only told to use every
 * picture might add an image layer with nothing to show in it.
 */
export const SOCIAL_PICTURE_COVERAGE = `PICTURE COVERAGE
Use every picture that you are given, unless one is plainly wrong for this post: one image layer for each. When you are given none, there is no image layer.`

/** How to design a post for this canvas. Its numbers are those of the canvas. */
export function socialArtDirection(format?: string): string {
  // Both values come from the same call, so the label that the prompt names and the factors it
  // calculates with can't belong to different canvases.
  const { label, ratio } = socialCanvasFor(format)
  // The factor that makes a frame square, since w and h are fractions of different lengths. On
  // 1080 by 1350 it is 1.25: a frame with h = 0.4 needs w = 0.5, and both sides are then 540
  // pixels.
  const tall = socialRatioNumber(ratio)
  // The inverse, for going from fractions back to a real aspect. On 1080 by 1350 it is 0.8: a
  // frame with w = 1 and h = 0.5 is really 0.8 × 1 / 0.5 = 1.6 times as wide as it is tall. It is
  // taken from the unformatted ratio, not from the text in the line above.
  const wide = socialRatioNumber(1 / ratio)
  // Without a format the canvas is the default one, which is treated as a feed post and gets no
  // banner rules.
  const isBanner = format !== undefined && isSocialDisplayFormat(format)
  // The order matters in one place at least: the banner block speaks of "the rules above" and
  // overrides some of them, so it has to stay last. For other formats its entry is false instead
  // of a text.
  return joinBlocks([
    TWO_TRAPS,
    DESIGN_IDEA,
    LIGHT_AND_DEPTH,
    GRADIENTS,
    PATTERNS,
    `GEOMETRY OF A SHAPE
A circle, star, burst, cross or blob needs a frame that is square on the canvas: w = ${tall} × h.`,
    PICTURES,
    `CROPPING
The real aspect of a frame is ${wide} × w / h. Compare it with the width/height of the picture: a wider frame cuts off top and bottom, a narrower one cuts the sides. "focus" marks the point that must survive. A tall portrait seldom survives a wide band.`,
    geometry(label, tall, wide),
    COLOUR,
    CONTRAST,
    SIGNING,
    COPY,
    isBanner && ON_A_BANNER,
  ])
}

/**
 * The last sentence leaves room for structures that forbid overlaps in one place, such as "band"
 * in compositions.ts, where nothing may overlap the picture. Without it the two instructions would
 * contradict each other in the same prompt.
 */
const TWO_TRAPS = `TWO TRAPS
1. Designing from one adjective. "Warm" gives beige, "premium" gives black and gold, "playful" gives confetti. Read the whole brand. The interesting design comes from its second and third facts, where the industry pulls against the archetype or the audience against the mood.
2. The design that would fit another company in another industry unchanged. Put a stranger's logo on it: if nothing looks wrong, start again. (A template that the user supplies, and a post that you are asked to change, keep their structure.)
Two layouts are banned, because everybody has seen them:
- A small kicker in letter-spaced capitals, a hairline, a large serif headline, one quiet line of body copy, a photograph in a rounded rectangle, a pill button.
- A photograph, whether from edge to edge, as a band or as a panel in a margin, with two or three quiet runs in the empty area and nothing touching anything.
On every post, something overlaps something else on purpose. Where your structure keeps one part clear, it happens in another.`

/**
 * The minimum of four times between the largest and the smallest type is lifted again by
 * ON_A_BANNER, so a change here has to be carried over there. The text also points to a layer
 * contract "below", which none of these blocks contains: whoever assembles the prompt puts it
 * after them.
 */
const DESIGN_IDEA = ruleBlock(
  `DESIGN IDEA
One deliberate visual idea carries the post: a relation of scale, a silhouette on a plane of colour, a rhythm taken from the brand's own motifs, an exact crop, a move in the type.`,
  [
    'The kind of post shapes the design. Product: the object dominates. Offer: the price or benefit that you were given has the strongest hierarchy. Story: context and process. Quote: the words are the hero. Event: the essential facts come in a clear reading order.',
    'The largest run of type is at least four times the size of the smallest. A post that works like a poster has one word or number that nearly touches the margins ("fit": "width").',
    'Ground, type, treatment of the pictures and forms all serve that one idea, in the graphic language that the brand already has: its motifs and, where it draws, its illustration system.',
    'Only the layer contract below exists. Depth comes from order, scale, overlap and the fields for light, never from custom styling, scripts or new kinds of layer.',
    'Intentional overlaps are wanted, as long as silhouettes and essential words stay readable. Copy that collides by accident, clipped objects and a covered logo are bugs.',
  ],
)

/**
 * The names in quotes are fields that the model is to write into its layers, so they must match
 * the template's own spelling. The ranges are advice to the model; nothing in this module checks
 * or clamps them.
 */
const LIGHT_AND_DEPTH = ruleBlock(
  `LIGHT AND DEPTH
"shadow", "blend", "blur" and "fade" work on any layer, "stroke" on text, "grain" and "vignette" on the whole post.`,
  [
    'A cutout stands on the ground by a soft shadow: "blur" 0.03-0.06 and "y" 0.02-0.04, in "ink" or in the token of the ground. For a bold brand, one hard offset without blur.',
    'A glow is a shadow in the accent without an offset. It belongs to exactly one thing.',
    'A radial "fade" with start 0.45-0.6 and end 0.95-1 keeps a central subject. A linear one loses a single side.',
    'A translucent shape on the ground with "blur" is a spotlight. Nothing else is blurred, and copy never is.',
    '"multiply" lays a photograph into a light ground; "screen" or "lighten" lays a dark photograph into a dark one; "overlay" tints a texture.',
    'Grain is 0.06-0.14; past 0.2 it is noise. A vignette has a strength of 0.2-0.5 and belongs to lit posts only.',
    'A text with a "stroke" and the transparent colour "paper/0" is an outlined word.',
  ],
)

const GRADIENTS = `GRADIENTS
"backgroundGradient" is for the ground, "gradient" for the fill of a shape. When a gradient is asked for, it is a real one, never bars or stripes. Its stops come from the palette. Keep copy off the regions where its contrast is low, or give the copy a solid backing.`

/**
 * The limit is inserted from the shared constant, so the prompt follows when it changes. It is
 * also the reason given to the model: a motif drawn shape by shape would use up the layers that
 * copy, pictures and logo need.
 */
const PATTERNS = `PATTERNS
One "pattern" layer is a whole field of a motif. It is the only way to get one, because a post has ${SOCIAL_LAYERS_MAX} layers in total. Use it as a ground, a band or an area, at most one per post. Whenever copy sits on it, the pattern has a "background".`

/**
 * The families are split by the number of pictures, as the ranges of the compositions are. The
 * slot rule ties a layer to its picture by position, so the pictures must be handed over in the
 * same order in which the prompt counts them.
 */
const PICTURES = ruleBlock(
  `PICTURES
Their number picks the family of compositions:`,
  [
    'None: type, ground, palette and form, and nothing that pretends to be a picture.',
    'One: a full bleed with the copy inside it, a band, a panel against a field of colour, a geometric crop, or an isolated object on the ground of the brand. A geometric crop is not background removal.',
    'Two or three: a relationship. Unequal sizes, the hero and its detail, an overlap, a split.',
    'Four or more: a set. An even grid, a bento, staggered columns or a collage, whichever suits the brand. Gutters are identical, the outer margin is at least one gutter, and there is still a headline and a reading order.',
    'Slots are 0-based, in the order in which you get the pictures. What is said of photographs here holds for drawn pictures too.',
  ],
)

function geometry(label: string, tall: number, wide: number): string {
  // Type size is a fraction of the width while y and h are fractions of the height, which is why a
  // line's height needs the second factor. With size 0.1, leading 1.2 and 0.8 for the canvas, a
  // line takes 0.096 of the height. In a frame with w = 0.8 it holds about 0.8 / (0.1 × 0.55), so
  // 14 characters. The doubled backslash in the list puts a literal \n into the prompt instead of
  // breaking the line there.
  return ruleBlock(
    `GEOMETRY
The canvas is ${label}. x and w are fractions of its width, y and h of its height. The height is ${tall} × the width, so a frame is square when w = ${tall} × h.`,
    [
      'A text may leave out h: it then grows downwards from y. An explicit h reserves whole cells of the grid.',
      `One line takes size × leading × ${wide} of the canvas height. A line holds about frame.w / (size × 0.55) characters; take 0.65 for capitals or a wide display face, 0.5 for a light serif. Do this sum for every run.`,
      "You may force a line break with \\n. The user's own breaks are kept, and blank lines count in the height. Copy that still doesn't fit is shortened (unless its exact wording was asked for), or it gets a wider frame or a smaller size.",
      'Between two blocks there is at least 0.02 of the height.',
      'A text with "fill" is a pill: it grows by about 0.6 em above and below and 1.2 em at each side, and it is centred only with "align": "center".',
      'One outer margin, the same on every side.',
      'Type below about 0.035 of the width is illegible in a feed: whatever has to be read is larger.',
    ],
  )
}

/**
 * The tokens it speaks of are listed by paletteLines in brand-block.ts, with their real values
 * beside them.
 */
const COLOUR = `COLOUR
Name palette tokens, never hex values. The one exception is a colour that the user names as part of this brand. A colour that a brief mentions for its mood becomes the nearest role of the palette, or else the accent.`

/**
 * "paper" and "ink" are roles, not white and black. That is why the model is sent to look them up:
 * the palette block states both as calculated for the colours at hand.
 */
const CONTRAST = `CONTRAST
Check every text and logo layer against what lies behind it at its own position. Where it fails, tint the picture, put a shape behind, or move the layer. "paper" is only the lightest colour of this palette and "ink" the darkest: look up what they are before you rely on them.`

/**
 * Relies on the line that begins with "LOGO" in brand-block.ts, which says whether there is a mark
 * and which aspect its frame needs. Rename that word in one place and the reference here leads
 * nowhere.
 */
const SIGNING = `SIGNING
Every post carries a logo layer when the brand has a vector mark; otherwise its name, set as a kicker. The LOGO line of the brief says which of them there is. Never both, and never the name twice. A mark in a corner is roughly a fifth to a third of the canvas width, and larger when it anchors the composition. Its frame has the aspect that you are given. It has even clear space and a deliberate place: a corner, or an axis that something else shares. A plate behind it is sized to the mark, with even clear space.`

/**
 * Facts are limited to what the model is given, since an invented price or date would be published
 * in the brand's name. ON_A_BANNER withdraws the micro-copy that is allowed here.
 */
const COPY = ruleBlock(
  `COPY
This is a hook for a feed on a phone, seen for about a second.`,
  [
    'Budget: one headline of at most 7 words, at most one supporting line of at most 10 words, a call to action of at most 3 words; about 20 words in all. No paragraphs, steps, lists or body copy.',
    'Outside the budget there may be micro-copy: up to two labels of at most 4 words and one footer of at most 6 words, set at 0.02-0.03 of the width, letter-spaced, in quiet corners. It is texture for those who look twice, and it invents no fact.',
    "Write in the brand's language, with all of its diacritics. One idea per post.",
    'No placeholder text, no text about the post itself, no emoji, no stacked exclamation marks.',
    'Copy that you are given is used as it is.',
    'No prices, dates, percentages, addresses or phone numbers unless you are given them. No real shop, chain or company other than this brand.',
  ],
)

/** The rules above think of a feed. */
const ON_A_BANNER = `THIS CANVAS IS A BANNER
It has less room than the rules above assume. What the brief says about it in pixels comes first: the smallest run, the headline, the mark, and whether a picture fits at all, even one that you were given. There is no micro-copy. The largest run is as large as the canvas allows, even where that is less than four times the smallest. One clear message beats every overlap.`

/**
 * Runs while the module loads. A rule block moved below this line would be read before it is
 * initialised, and the import would throw.
 */
export const SOCIAL_ART_DIRECTION = socialArtDirection()

/** For assistants that design posts themselves. */
export function socialArtDirectionForAgent(): string {
  // Carries the numbers of the default canvas, because no format is passed on. For another canvas
  // the factors for square frames and line heights would be different ones.
  return joinBlocks([SOCIAL_SIX_DECISIONS, SOCIAL_PICTURE_COVERAGE, SOCIAL_ART_DIRECTION])
}
