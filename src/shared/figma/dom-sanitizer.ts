/*
 * Rebuilds an untyped payload into a tree of layers, copying known fields one by one so that
 * nothing else gets through. Cleaning goes depth first, and a single usage record is passed along
 * to count nodes and points across the whole tree. A layer that can't be used becomes null and is
 * left out by its parent, together with all that lies in it. Fields with a sensible default get it
 * instead. Parts of the page that run into the limits for nodes, depth or points are noted by name
 * for the caller.
 */
import { isFiniteNumber, isRecord, numberWithin, oneOf, textOrEmpty, textStart } from '../records.ts'
import type {
  FigmaDomFrame,
  FigmaDomImage,
  FigmaDomLine,
  FigmaDomNode,
  FigmaDomShadow,
  FigmaDomSubpath,
  FigmaDomText,
  FigmaDomTree,
  FigmaDomVector,
} from './dom-tree.ts'
import type { FigmaColor } from './message.ts'
import { composeLetters } from './text-layout.ts'

/**
 * The root counts too, and so does a record that is dropped later for its kind or content.
 */
export const MAX_NODES = 5000
/** The root's is 0. */
export const MAX_DEPTH = 40
export const MAX_TEXT = 4000
/** Of all drawings together. */
export const MAX_VECTOR_POINTS = 200_000
/** Of one drawn layer. */
export const MAX_SUBPATHS = 4000
/**
 * Fifty subpaths of this length use up `MAX_VECTOR_POINTS` exactly; points in a fifty-first would
 * go over it.
 */
export const MAX_SUBPATH_POINTS = 4000
/**
 * Shadows past the eighth are cut without a note in `incomplete`.
 */
const MAX_SHADOWS = 8

type Raw = Record<string, unknown>
type Common = Pick<FigmaDomNode, 'name' | 'box' | 'opacity'>

/** What one tree has used up of its limits. */
interface Usage {
  nodes: number
  points: number
  /** The part of the page that is being cleaned. */
  part: string
  /**
   * The caller's own set, filled in place while the tree is cleaned.
   */
  incomplete: Set<string>
}

/**
 * What a page sent, with everything in it as its type says; null without a frame at its root. `incomplete` receives the
 * names of the page's parts that have lost something to the limits.
 */
export function sanitizeFigmaDomPayload(raw: unknown, incomplete = new Set<string>()): FigmaDomTree | null {
  const usage = { nodes: 0, points: 0, part: '', incomplete }
  const root = isRecord(raw) ? cleanNode(raw['root'], 0, usage) : null
  // Another kind of layer at the root gives null, even if it was cleaned without trouble.
  return root?.kind === 'frame' ? { root } : null
}

/**
 * Null means that the layer is dropped with its whole subtree, as its children are never looked
 * at.
 */
function cleanNode(raw: unknown, depth: number, usage: Usage): FigmaDomNode | null {
  if (!isRecord(raw)) return null
  usage.nodes += 1
  const name = cutText(raw['name'], 200) || 'Layer'
  // Parts are the root's direct children; deeper layers are booked under the one they lie in. This
  // is set before the limits are checked, so that a part which is itself over the limit is noted
  // under its own name. Parts with the same name share one entry.
  if (depth === 1) usage.part = name
  if (usage.nodes > MAX_NODES || depth > MAX_DEPTH) {
    usage.incomplete.add(usage.part)
    return null
  }
  const box = recordOrEmpty(raw['box'])
  const common: Common = {
    name,
    box: { x: numberOr0(box['x']), y: numberOr0(box['y']), w: length(box['w']), h: length(box['h']) },
    opacity: numberWithin(raw['opacity'], 1, 0, 1),
  }
  switch (raw['kind']) {
    case 'frame':
      // The closure carries the depth and the shared usage, so `cleanFrame` needs to know nothing
      // of the limits on nodes.
      return cleanFrame(raw, common, (child) => cleanNode(child, depth + 1, usage))
    case 'vector':
      return cleanVector(raw, common, usage)
    case 'image':
      return cleanImage(raw, common)
    case 'text':
      return cleanText(raw, common)
    default:
      return null
  }
}

function cleanFrame(
  raw: Raw,
  common: Common,
  cleanChild: (child: unknown) => FigmaDomNode | null,
): FigmaDomFrame {
  const stroke = recordOrEmpty(raw['stroke'])
  // A stroke without a colour is left out as a whole, whatever its width or sides.
  const strokeColor = color(stroke['color'])
  const sides = fourLengths(stroke['sides'])
  const colorVar = cutText(raw['colorVar'], 80)
  // `?? []` inside `flatMap` drops what came back as null and keeps the order. Children close up
  // without gaps, so a path built later counts only the layers that remain.
  return {
    kind: 'frame',
    ...common,
    ...present('fill', color(raw['fill'])),
    ...present('radius', fourLengths(raw['radius'])),
    ...(strokeColor && {
      stroke: { color: strokeColor, width: length(stroke['width']), ...present('sides', sides) },
    }),
    ...(Array.isArray(raw['shadows']) && {
      shadows: raw['shadows'].slice(0, MAX_SHADOWS).flatMap((shadow) => cleanShadow(shadow) ?? []),
    }),
    ...(colorVar && { colorVar }),
    clip: raw['clip'] === true,
    children: list(raw['children']).flatMap((child) => cleanChild(child) ?? []),
  }
}

function cleanShadow(raw: unknown): FigmaDomShadow | null {
  const shadow = recordOrEmpty(raw)
  const shade = color(shadow['color'])
  return (
    shade && {
      color: shade,
      x: numberOr0(shadow['x']),
      y: numberOr0(shadow['y']),
      blur: length(shadow['blur']),
      spread: numberOr0(shadow['spread']),
    }
  )
}

function cleanVector(raw: Raw, common: Common, usage: Usage): FigmaDomVector | null {
  const subpaths = list(raw['subpaths'])
    .slice(0, MAX_SUBPATHS)
    .flatMap((subpath) => cleanSubpath(subpath, usage) ?? [])
  // A drawing without a single usable subpath is no layer.
  if (subpaths.length === 0) return null
  return {
    kind: 'vector',
    ...common,
    subpaths,
    ...present('fill', color(raw['fill'])),
    evenOdd: raw['evenOdd'] === true,
    ...present('stroke', cleanLine(raw['stroke'])),
  }
}

function cleanSubpath(raw: unknown, usage: Usage): FigmaDomSubpath | null {
  const subpath = recordOrEmpty(raw)
  const points = list(subpath['points']).slice(0, MAX_SUBPATH_POINTS)
  // Points are counted before the check and never given back. With 199,000 used, a subpath of
  // 1,500 is dropped, and so is a later one of 10, because the sum stays at 200,500 or more.
  usage.points += points.length
  if (usage.points > MAX_VECTOR_POINTS) usage.incomplete.add(usage.part)
  // Fewer than two points make no line. Such a subpath goes without a note unless the limit is
  // passed as well.
  if (usage.points > MAX_VECTOR_POINTS || points.length < 2) return null
  return {
    closed: subpath['closed'] === true,
    points: points.map((each) => {
      const { x, y, ix, iy, ox, oy } = recordOrEmpty(each)
      return {
        x: numberOr0(x),
        y: numberOr0(y),
        ix: numberOr0(ix),
        iy: numberOr0(iy),
        ox: numberOr0(ox),
        oy: numberOr0(oy),
      }
    }),
  }
}

function cleanLine(raw: unknown): FigmaDomLine | null {
  const line = recordOrEmpty(raw)
  const ink = color(line['color'])
  return (
    ink && {
      color: ink,
      width: length(line['width']),
      cap: oneOf(line['cap'], ['round', 'square'], 'butt'),
      join: oneOf(line['join'], ['round', 'bevel'], 'miter'),
    }
  )
}

function cleanImage(raw: Raw, common: Common): FigmaDomImage | null {
  const { file, bytes } = recordOrEmpty(raw['source'])
  const name = cutText(file, 300)
  // A file name goes before bytes. With neither, there is nothing to show and the layer is
  // dropped.
  const source = name ? { file: name } : bytes instanceof Uint8Array ? { bytes } : null
  if (!source) return null
  const fit = oneOf(raw['fit'], ['contain', 'fill', 'tile'], 'cover')
  return {
    kind: 'image',
    ...common,
    source,
    fit,
    ...(fit === 'tile' && { tileScale: numberWithin(raw['tileScale'], 1, 0.001, 100) }),
    ...present('radius', fourLengths(raw['radius'])),
  }
}

function cleanText(raw: Raw, common: Common): FigmaDomText | null {
  const text = cutText(raw['text'], MAX_TEXT)
  const font = recordOrEmpty(raw['font'])
  const ink = color(font['color'])
  const { xs, line } = raw
  // A text needs something other than white space, a colour and both lists of places. The lists
  // may be shorter or longer than the text at this point.
  if (!text.trim() || !ink || !Array.isArray(xs) || !Array.isArray(line)) return null
  const textStyle = cutText(raw['textStyle'], 40)
  // Cut to the length of the text that was kept, so that no entry points past its end. An edge
  // that is no finite number becomes null, which stands for a letter that isn't drawn.
  const places = {
    xs: xs.slice(0, text.length).map((x) => (isFiniteNumber(x) ? x : null)),
    line: line.slice(0, text.length).map((index) => Math.floor(length(index))),
  }
  // `text`, `xs` and `line` all come from `composeLetters`; put back from `raw`, they might no
  // longer fit each other.
  return {
    kind: 'text',
    ...common,
    ...composeLetters(text, places),
    font: {
      family: cutText(font['family'], 120) || 'Inter',
      weight: Math.round(numberWithin(font['weight'], 400, 100, 900)),
      italic: font['italic'] === true,
      size: numberWithin(font['size'], 16, 1, Infinity),
      lineHeight: numberWithin(font['lineHeight'], 19, 1, Infinity),
      letterSpacing: numberOr0(font['letterSpacing']),
      color: ink,
    },
    ...(textStyle && { textStyle }),
  }
}

/** A channel that is missing counts as 0, the opacity too. */
function color(raw: unknown): FigmaColor | null {
  // No record means no colour, but an empty record is a colour with an opacity of 0. Callers that
  // test for null let the latter pass.
  if (!isRecord(raw)) return null
  const channel = (value: unknown) => numberWithin(value, 0, 0, 1)
  return { r: channel(raw['r']), g: channel(raw['g']), b: channel(raw['b']), a: channel(raw['a']) }
}

function fourLengths(raw: unknown): [number, number, number, number] | null {
  // Exactly four or nothing: a shorter list isn't filled up, nor a longer one cut.
  if (!Array.isArray(raw) || raw.length !== 4) return null
  return [length(raw[0]), length(raw[1]), length(raw[2]), length(raw[3])]
}

/**
 * For measures that can't be negative. Offsets, spread and letter spacing go through `numberOr0`
 * instead, which keeps a minus sign.
 */
function length(raw: unknown): number {
  return numberWithin(raw, 0, 0, Infinity)
}

function numberOr0(raw: unknown): number {
  return isFiniteNumber(raw) ? raw : 0
}

function cutText(raw: unknown, max: number): string {
  return textStart(textOrEmpty(raw), max)
}

function list(raw: unknown): unknown[] {
  return Array.isArray(raw) ? raw : []
}

/**
 * Lets callers read fields of a missing record: each is then undefined and falls to its own
 * default.
 */
function recordOrEmpty(raw: unknown): Raw {
  return isRecord(raw) ? raw : {}
}

/** The field with its value, or no field. */
function present<K extends string, V>(key: K, value: V | null): { [P in K]?: V } {
  // Only null leaves the field out; a 0 or false would stay.
  return value === null ? {} : ({ [key]: value } as { [P in K]: V })
}
