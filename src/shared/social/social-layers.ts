/*
 * Turns layer data of unknown shape into typed layers, with a default or a limit for each kind of
 * field. `sanitizeLayer` picks a reader by the raw `type`, and the reader spreads the shared
 * fields of `readCommon` before its own, so its own win where both set a key. A bad field falls
 * back or is left out and does not cost the layer its place. Optional fields are spread in by
 * condition, so an unset one has no key at all.
 */
import { isRecord, numberWithin, oneOf, textOrEmpty, textStart, trimmedText } from '../records.ts'
import { sanitizeColor } from './social-colors.ts'
import {
  SOCIAL_BLENDS,
  SOCIAL_PATTERNS,
  SOCIAL_POOL_MAX,
  SOCIAL_SHAPES,
  SOCIAL_TEXT_SIZE_MAX,
  SOCIAL_TEXT_SIZE_MIN,
  type SocialImageLayer,
  type SocialLayer,
  type SocialLogoLayer,
  type SocialPatternLayer,
  type SocialShapeLayer,
  type SocialTextLayer,
} from './social-template.ts'
import {
  sanitizeFade,
  sanitizeFrame,
  sanitizeGradient,
  sanitizeImageFocus,
  sanitizeShadow,
} from './social-values.ts'

type Given = Record<string, unknown>

const ALIGNMENTS = ['left', 'center', 'right'] as const

/** Null for what is no layer. `index` is its place in the list that it came in. */
export function sanitizeLayer(raw: unknown, index: number): SocialLayer | null {
  if (!isRecord(raw)) return null
  switch (raw['type']) {
    case 'image':
      return readImage(raw, index)
    case 'logo':
      return readLogo(raw, index)
    case 'shape':
      return readShape(raw, index)
    case 'pattern':
      return readPattern(raw, index)
    case 'text':
      return readText(raw, index)
    default:
      return null
  }
}

/**
 * Images pass 180 as `maxRotation`, the other kinds keep 60 either way. A layer without an id is
 * named after its place, so the third in the list becomes `l2`.
 */
function readCommon(given: Given, index: number, maxRotation = 60) {
  const shadow = sanitizeShadow(given['shadow'])
  // There is no default as with `oneOf`: an unknown blend gives undefined, and the layer then has
  // no `blend` key.
  const blend = SOCIAL_BLENDS.find((known) => known === given['blend'])
  // Zero stands for no blur and is not stored.
  const blur = numberWithin(given['blur'], 0, 0, 0.1)
  const fade = sanitizeFade(given['fade'])
  return {
    id: textOrEmpty(given['id']) || `l${index}`,
    ...(given['hidden'] === true && { hidden: true as const }),
    frame: sanitizeFrame(given['frame']),
    opacity: numberWithin(given['opacity'], 1, 0, 1),
    rotate: numberWithin(given['rotate'], 0, -maxRotation, maxRotation),
    ...(shadow && { shadow }),
    ...(blend && { blend }),
    ...(blur > 0 && { blur }),
    ...(fade && { fade }),
  }
}

/**
 * `slot` is rounded to a whole index below `SOCIAL_POOL_MAX`, so 2.6 becomes 3. `clip` is stored
 * for an explicit false alone. An empty `tint` record still makes a tint, with 0.3 as its opacity.
 */
function readImage(given: Given, index: number): SocialImageLayer {
  const fileName = trimmedText(given['fileName'])
  const focus = sanitizeImageFocus(given['focus'])
  const tint = given['tint']
  return {
    ...readCommon(given, index, 180),
    type: 'image',
    slot: Math.round(numberWithin(given['slot'], 0, 0, SOCIAL_POOL_MAX - 1)),
    ...(fileName && { fileName }),
    ...(focus && { focus }),
    zoom: numberWithin(given['zoom'], 1, 0.25, 8),
    fit: oneOf(given['fit'], ['cover', 'contain'], 'cover'),
    ...(given['clip'] === false && { clip: false }),
    shape: oneOf(given['shape'], ['rect', 'circle', 'arch'] as const, 'rect'),
    radius: readRadius(given),
    ...(isRecord(tint) && {
      tint: { color: sanitizeColor(tint['color'], 'ink'), opacity: numberWithin(tint['opacity'], 0.3, 0, 1) },
    }),
  }
}

function readLogo(given: Given, index: number): SocialLogoLayer {
  // Read ahead of the object, because the frame is rebuilt from it: a logo must have a height, and
  // gets 0.06 if its frame came without one.
  const common = readCommon(given, index)
  const { variant } = given
  return {
    ...common,
    frame: { ...common.frame, h: common.frame.h ?? 0.06 },
    type: 'logo',
    color: sanitizeColor(given['color'], 'ink'),
    ...(isLogoVariant(variant) && { variant }),
    align: oneOf(given['align'], ALIGNMENTS, 'left'),
  }
}

function isLogoVariant(value: unknown): value is string {
  // The pattern is anchored at both ends and allows no slash, so `mark-2.SVG` passes and
  // `logos/mark.svg` does not.
  return typeof value === 'string' && /^(original|negative|mono|[\w.-]+\.[sS][vV][gG])$/.test(value)
}

function readShape(given: Given, index: number): SocialShapeLayer {
  const gradient = sanitizeGradient(given['gradient'])
  // Needed before the object is built, since `filled: false` is kept only beside a stroke. Any
  // record counts as one, even an empty one.
  const stroke = isRecord(given['stroke']) ? readShapeStroke(given['stroke']) : null
  return {
    ...readCommon(given, index),
    type: 'shape',
    shape: oneOf(given['shape'], SOCIAL_SHAPES, 'rect'),
    fill: sanitizeColor(given['fill'], 'accent'),
    ...(gradient && { gradient }),
    // Without an outline there would be nothing to see.
    ...(stroke && given['filled'] === false && { filled: false }),
    ...(stroke && { stroke }),
    radius: readRadius(given),
  }
}

function readShapeStroke(given: Given): SocialShapeLayer['stroke'] {
  const dash = (['dashed', 'dotted'] as const).find((known) => known === given['dash'])
  return { ...readStroke(given, 0.004, 0.06), ...(dash && { dash }) }
}

/**
 * A `background` that is null or absent leaves the key out; any other value becomes a colour, with
 * `paper` to fall back on.
 */
function readPattern(given: Given, index: number): SocialPatternLayer {
  return {
    ...readCommon(given, index),
    type: 'pattern',
    pattern: oneOf(given['pattern'], SOCIAL_PATTERNS, 'stripes'),
    color: sanitizeColor(given['color'], 'accent'),
    ...(given['background'] != null && { background: sanitizeColor(given['background'], 'paper') }),
    scale: numberWithin(given['scale'], 0.08, 0.015, 0.5),
    angle: numberWithin(given['angle'], 0, -90, 90),
    radius: readRadius(given),
  }
}

function readText(given: Given, index: number): SocialTextLayer {
  // Outlines on text are held to a third of the width that shapes may have: 0.02 against 0.06.
  const stroke = isRecord(given['stroke']) ? readStroke(given['stroke'], 0.002, 0.02) : null
  return {
    ...readCommon(given, index),
    type: 'text',
    role: oneOf(given['role'], ['headline', 'kicker', 'body', 'cta'], 'body'),
    text: readCopy(given),
    font: oneOf(given['font'], ['display', 'body'], 'body'),
    size: numberWithin(given['size'], 0.04, SOCIAL_TEXT_SIZE_MIN, SOCIAL_TEXT_SIZE_MAX),
    weight: numberWithin(given['weight'], 400, 100, 900),
    tracking: numberWithin(given['tracking'], 0, -0.05, 0.5),
    leading: numberWithin(given['leading'], 1.2, 0.8, 2),
    align: oneOf(given['align'], ALIGNMENTS, 'left'),
    italic: given['italic'] === true,
    color: sanitizeColor(given['color'], 'ink'),
    ...(given['fill'] !== undefined && { fill: sanitizeColor(given['fill'], 'accent') }),
    ...(stroke && { stroke }),
    ...(given['fit'] === 'width' && { fit: 'width' }),
  }
}

/** Older layouts asked for capitals by a style; now they are part of the text. */
function readCopy(given: Given): string {
  const text = textOrEmpty(given['text'])
  // Capitals come before the cut, because they can lengthen a text: `ß` turns into `SS`. Line
  // breaks are unified before it too, so that a Windows break counts as one character of the 240.
  const copy = given['transform'] === 'upper' ? text.toUpperCase() : text
  return textStart(copy.replaceAll(/\r\n?/g, '\n'), 240)
}

/**
 * `width` is the default and `max` the upper limit. The lower limit is shared and above zero, so a
 * stroke that exists has a width.
 */
function readStroke(given: Given, width: number, max: number) {
  return {
    color: sanitizeColor(given['color'], 'ink'),
    width: numberWithin(given['width'], width, 0.0005, max),
  }
}

function readRadius(given: Given): number {
  return numberWithin(given['radius'], 0, 0, 0.5)
}
