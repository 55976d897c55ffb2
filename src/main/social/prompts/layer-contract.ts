/*
 * Writes the contract that tells a model what the JSON of a post may contain. The canvas of the
 * format and the layout grid are first reduced to plain numbers, which are printed into the
 * sections on the top level, the grid, the shapes and the closing rules. The other sections are
 * constants built once at load, some of them from the shared lists of tokens, blends and patterns,
 * so that the prompt names the values those lists hold. Sections refer to one another by names
 * such as Color and Gradient, so the definitions have to stay in the same prompt as their uses.
 */
import {
  gridGeometry,
  rounded,
  sanitizeLayoutGrid,
  type SocialLayoutGrid,
} from '#shared/social/social-grid.ts'
import { socialRowParts } from '#shared/social/social-alignment.ts'
import { socialRatioNumber } from '#shared/social/social-canvas.ts'
import {
  SOCIAL_BLENDS,
  SOCIAL_COLOR_TOKENS,
  SOCIAL_LAYERS_MAX,
  SOCIAL_PATTERNS,
  SOCIAL_SHAPES,
} from '#shared/social/social-template.ts'
import { joinBlocks, ruleBlock } from '#main/brands/generation/prompt-clauses.ts'
import { socialCanvasFor } from './art-direction.ts'

/** What a layout may hold, as its writers are told: models and assistants alike. */
export function socialTemplateContract(format?: string, layoutGrid?: SocialLayoutGrid): string {
  const canvas = socialCanvasFor(format)
  // One grid feeds both the top level and the grid rules, so the "layoutGrid" that the model is
  // shown and the steps that it is told to snap to describe the same cells.
  const grid = gridOf(canvas.ratio, layoutGrid)
  // The opening sentence ends in a colon and introduces the object that topLevel prints, so those
  // two belong next to each other. The common layer fields come before the sections per type,
  // which list just what each type adds.
  return joinBlocks([
    `A social post template is JSON that describes a canvas of ${canvas.label}:`,
    topLevel(grid),
    gridRules(grid),
    COLORS,
    GRADIENTS,
    LAYER_FIELDS,
    IMAGE_LAYER,
    TEXT_LAYER,
    shapeLayer(canvas.ratio),
    PATTERN_LAYER,
    LOGO_LAYER,
    closing(canvas.ratio),
  ])
}

interface Grid {
  /** As they are in effect. */
  columns: number
  /**
   * Not necessarily whole: square cells seldom divide the height evenly. With 8 columns on a
   * canvas 0.3 times as high as wide there are 2.4 rows.
   */
  rows: number
  margin: number
  /** A cell in shares of the canvas. */
  x: number
  /**
   * Differs from x unless the canvas is square, because a share of the height is another length
   * than the same share of the width.
   */
  y: number
  /** A row is divided into so many steps. */
  rowParts: number
}

/**
 * The ratio is canvas height divided by width. With 8 columns and a ratio of 1.25, a square cell
 * is 1/8 = 0.125 of the width and 1/(8 × 1.25) = 0.1 of the height, which gives 10 rows. An
 * undefined layoutGrid is handed on as it is, so its defaults come from the two shared helpers.
 */
function gridOf(ratio: number, layoutGrid: SocialLayoutGrid | undefined): Grid {
  const { x, y } = gridGeometry(layoutGrid, ratio)
  const { margin } = sanitizeLayoutGrid(layoutGrid)
  const [columns, rows] = [rounded(1 / x), rounded(1 / y)]
  // The row steps are computed from y before it is rounded for printing, so the shortened number
  // doesn't influence how a row is divided.
  return { columns, rows, margin, x: rounded(x), y: rounded(y), rowParts: socialRowParts({ y }, ratio) }
}

function topLevel({ columns, margin }: Grid): string {
  // The grid is printed as literal JSON that can be copied into an answer. It carries columns and
  // margin but no rows, since the rows follow from the columns and the canvas ratio.
  return `{
  "name": string,               the post's title: 2–5 words, in the language of the brief, that say what the post is about; never a description of its grid
  "vibe": string,               one line on the style
  "background": Color,          the ground
  "layoutGrid": ${JSON.stringify({ columns, margin })},   the grid of square cells that you design on; it never shows in an export
  "backgroundGradient"?: Gradient,   over the solid ground
  "grain"?: 0..0.5,             film grain; 0.06–0.14 is felt rather than seen
  "vignette"?: { "color": Color, "strength": 0..1 },   the corners darken towards the colour
  "layers": Layer[]             painted in order: the first is furthest back; ${SOCIAL_LAYERS_MAX} at most
}`
}

function gridRules({ columns, rows, x, y, rowParts }: Grid): string {
  // The strip rule is false unless a row is divided, so ruleBlock has to accept such an entry. For
  // 2.4 rows the rule says "hardly more than 2 rows"; if a row then has 4 steps, one step is
  // 0.4167 / 4, about 0.104 of the canvas height.
  return ruleBlock('GRID — REQUIRED FOR TEXT, LOGOS, SHAPES AND PATTERNS.', [
    'When you edit a format, use the "layoutGrid" that it has; otherwise the grid above. Change a grid only when the user asks for it. When you adapt a post to another canvas, keep the column count and the margin, and work out the vertical step for the new ratio.',
    `On this grid x = column / ${columns} and y = row / ${rows}. One square is ${x} of the canvas width and ${y} of the canvas height. With another column count N, the step of x and w is 1/N, that of y and h is 1/(N × canvas height/width).`,
    rowParts > 1 &&
      `This canvas is a strip of hardly more than ${Math.floor(rows)} rows. Here, and only vertically, a step is 1/${rowParts} of a row: ${rounded(y / rowParts)} of the canvas height. Use it to centre things on the strip.`,
    'Positions and text widths are whole cells. Leave out the "h" of a text, or make it a whole number of cells that is tall enough for all of its lines. Snap the frame, never the letters or the font size. A descender may hang a little below the last baseline; a word or a line may never be clipped.',
    "A logo's x, y and width snap; its height follows the artwork: h = w / (artwork aspect × canvas height/width). Never distort a mark to reach a grid line.",
    'Text and logos stay inside "layoutGrid.margin" cells. The margin protects copy, buttons and marks only: shapes and patterns may run to the edge of the canvas. Images may bleed past it, and so may forms that are no rectangle: a circle that hangs over the edge stays round.',
    'Shapes and patterns snap on all four edges, width and height independently; their fill, rounding, stroke and pattern scale stay as they are. A hairline (a shape thinner than half a cell, h 0.005 or w 0.02 at the least) lies on a line of the grid and keeps its thickness. The rectangle behind a logo snaps too, rounded outwards so that the mark keeps its clear space. A rotated layer snaps by its unrotated frame.',
    'Images are not bound by the grid. The grid is never drawn as decoration.',
    'The app normalises the frames of text, logos, shapes and patterns before it saves. Design on the grid all the same, and check the stored render when you get one.',
  ])
}

/**
 * The tokens come from the shared list, so a token added there appears here as well. The opacity
 * suffix is part of the colour string: "accent/40" is the accent at 40 percent, and the text
 * layer's "paper/0" relies on the same notation for an invisible fill.
 */
const COLORS = `Color = ${SOCIAL_COLOR_TOKENS.map((token) => `"${token}"`).join(' | ')} | "#rrggbb"
Prefer the tokens: they resolve to the brand's palette. "paper" is its lightest colour, "ink" its darkest. Any colour may end in an opacity percent: "accent/40". Carry over every such suffix that you are given.`

/**
 * Defines the Gradient that the top level and the shape layer mention by name. The fade of a layer
 * uses the same directions: 180 points down, so a linear fade at 180 loses the bottom.
 */
const GRADIENTS = `Gradient = { "type": "linear", "angle": -360..360, "stops": Stop[] } | { "type": "radial", "center": { "x": 0..1, "y": 0..1 }, "stops": Stop[] }
Stop = { "color": Color, "offset": 0..1 }; 2..8 stops in increasing offset, normally from 0 to 1.
An angle of 0 points up, 90 right, 180 down. A radial gradient is circular and reaches from its centre to the farthest corner. Prefer palette tokens. This is a real, smooth transition, drawn alike in preview and export: never fake one with stripes or bars.`

/**
 * Frames mix two units, which is the easiest thing to get wrong here. On a canvas of 1080×1350 px,
 * w 0.1 is 108 px but h 0.1 is 135 px. Shadow offsets are measured in canvas widths in both
 * directions, so "y" in a shadow is not a share of the height.
 */
const LAYER_FIELDS = `EVERY LAYER has
  "id": string
  "type": "image" | "text" | "shape" | "pattern" | "logo"
  "frame": { "x", "y", "w", "h"? }   in 0..1: x and w of the canvas width, y and h of its height; text needs no h
and may have
  "opacity"?: 0..1
  "rotate"?: -60..60   degrees; beyond ±12 only for a sticker
  "shadow"?: { "color": Color, "blur": 0..0.25, "x"?: -0.15..0.15, "y"?: -0.15..0.15 }   a drop shadow; without x and y a glow; all lengths in canvas widths
  "blend"?: ${SOCIAL_BLENDS.map((blend) => `"${blend}"`).join(' | ')}
  "blur"?: 0..0.1   for grounds and glows, never for copy
  "fade"?: { "type": "radial", "start": 0..1, "end": 0..1 } | { "type": "linear", "angle": -360..360, "start": 0..1, "end": 0..1 }   opaque until start, gone by end, in fractions of the frame. Radial keeps the centre; linear keeps the side that the angle points away from, so 180 fades towards the bottom. This is how a photograph sits on a colour ground without a visible rectangle.`

/**
 * The radius follows the layer and not the canvas: 0.03 on a picture whose shorter side is 500 px
 * is 15 px, and the corner grows when the frame does.
 */
const IMAGE_LAYER = `"image"
  "slot": 0-based index into the supplied images
  "fit": "cover" | "contain"
  "shape": "rect" | "circle" | "arch"
  "clip"?: false   no crop by the frame: the whole source is contained, and zoom may overflow; the canvas still clips
  "radius"?: 0..0.5   of the layer's shorter side: 0.5 is a pill, 0.03 a soft corner; the one length that is not measured against the canvas
  "focus"?: { "x": 0..1, "y": 0..1 }   the point of the picture that survives a cover crop; leave it out for the centre
  "zoom"?: 0.25..8   scale on top of the fit, anchored on the focus; 1 is the plain fit
  "tint"?: { "color": Color, "opacity": 0..1 }   a wash over the picture`

/**
 * The doubled backslash leaves a literal \n in the prompt, which is how a line break is written
 * inside a JSON string. A single one would break the prompt's own line at this place.
 */
const TEXT_LAYER = `"text"
  "role": "headline" | "kicker" | "body" | "cta"   tells the app what the copy is; it is no checklist to fill: a post whose design is one line of type has exactly one text layer
  "text": string   line breaks as \\n; the user's own breaks and blank lines are kept
  "font": "display" (the face of the brand) | "body" (the face for everything else, a neutral sans unless the brief names another)
  "size": fraction of the canvas width   there is no default and no usual range: the scale is one of your seven decisions, and the only fixed number is the floor of legibility
  "weight"?: number, "tracking"?: em, "leading"?: line height as a multiple of the size
  "align": "left" | "center" | "right", "italic"?: boolean, "color": Color
  "fill"?: Color   present: a solid pill behind the run
  "stroke"?: { "color": Color, "width": 0.0005..0.02 }   with the colour "paper/0" the word is outline only
  "fit"?: "width"   one line, sized to span its frame exactly; "size" is then ignored. For runs of 1–3 words
  Capitals are typed: there is no case transform.`

function shapeLayer(ratio: number): string {
  // The ratio turns a share of the height into a share of the width. With a ratio of 1.25, a frame
  // with h 0.2 needs w 1.25 × 0.2 = 0.25: on 1080×1350 px both are 270 px, and a circle stays
  // round.
  return `"shape"
  "shape": ${SOCIAL_SHAPES.map((shape) => `"${shape}"`).join(' | ')}
  "fill": Color
  "gradient"?: Gradient   replaces the fill and follows the outline
  "filled"?: false   outline only; "stroke" must then be set
  "stroke"?: { "color": Color, "width": 0.0005..0.06, "dash"?: "dashed" | "dotted" }   about 0.002 is a hairline, 0.01 a drawn keyline, 0.03 a heavy border
  "radius"?: 0..0.5   for "rect" only, of the shorter side
  A shape fills its frame. An ellipse, star, burst, cross or blob therefore needs a frame that is square on the canvas, unless you want it stretched: w = ${socialRatioNumber(ratio)} × h. "arch" stands upright, "chevron" points down, "wave" undulates along its length; rotate them for other directions.`
}

/**
 * The scale is a share of the canvas and not of the layer, so enlarging the layer shows more
 * repeats and not bigger ones. At 0.03 on a width of 1080 px one repeat is about 32 px.
 */
const PATTERN_LAYER = `"pattern"
  "pattern": ${SOCIAL_PATTERNS.map((pattern) => `"${pattern}"`).join(' | ')}
  "color": Color   of the motif
  "background"?: Color   its ground; without one the layer below shows
  "scale"?: 0.015..0.5   one repeat, of the canvas width; below about 0.03 it turns to grey on a phone
  "angle"?: -90..90, "radius"?: 0..0.5
  One layer covers a whole field. Never build a pattern from shape layers: there are not enough of them.`

/**
 * The exact aspect has to be converted into shares. A mark three times as wide as high, with w
 * 0.24 on 1080×1350 px, needs h = 0.24 / (3 × 1.25) = 0.064, which is about 259×86 px.
 */
const LOGO_LAYER = `"logo"
  "color": Color, "align": "left" | "center" | "right", "variant"?: string
  The brand's mark, recoloured to "color", its background knocked out. Where the brand block says that the mark is the brand's own file, it is drawn in its own colours, and "color" only names the ground that it sits on. "variant" is "mono" only when the user asks for one colour, "negative" for a version for dark grounds, or one of the coloured files if the brand block lists any.
  THE FRAME IS NOT THE MARK. The artwork is contained in its frame with its own proportions and settles to "align". So give the frame the exact aspect of the mark, which you are told. Choose a size that reads at a glance on a phone (w about 0.2–0.34 for a mark in a corner, more when it anchors the design) and derive the other side. Resize by scaling w and h together. Whatever lies behind the mark (a plate, a field, a circle) is sized against the mark, with even clear space on all four sides. Pick a colour that reads against what is directly behind it. At most one logo, and never the brand's name in a text layer next to it.`

function closing(ratio: number): string {
  // The size of type is a share of the width, while lines are stacked in shares of the height,
  // hence the inverse ratio. With a ratio of 1.25, a headline of 0.1 takes 0.1 × 0.8 = 0.08 of the
  // height per line; two lines need 0.16.
  return ruleBlock('REQUIRED:', [
    'Exactly one text layer with the role "headline". Everything else is optional. How many image layers the post carries is said elsewhere in this brief.',
    'Never write "fileName" on an image layer or "pool" on the template. Which file a slot shows is the app\'s business; the slot number is yours.',
    `Keep layers off each other unless you mean it. A headline of size S takes about S × ${socialRatioNumber(1 / ratio)} of the canvas height for each line.`,
  ])
}
