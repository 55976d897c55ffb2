/*
 * Describes the canvas of a post to its writer: its pixels, what a hundredth of the width comes
 * to, and how people see a post in that place. Display formats take their advice from rules
 * computed from the banner's width and height, other formats from a fixed line per format id. The
 * result is a list of lines that a caller spreads into a longer prompt.
 */
import {
  DEFAULT_SOCIAL_FORMAT,
  isSocialDisplayFormat,
  type SocialFormat,
  socialFormat,
  socialFormatPlacement,
} from '#shared/social/social-formats.ts'
import { DISPLAY_PICTURE_MIN_PX, DISPLAY_TEXT_MIN_PX } from '#shared/social/social-lint.ts'

/** The canvas of a format in pixels and in shares, and how a post on it is seen. */
export function socialMediumLines(format = DEFAULT_SOCIAL_FORMAT, heading = 'THE CANVAS'): string[] {
  const medium = socialFormat(format)
  const { w, h } = medium.px
  // The empty first line sets the section apart from whatever the caller put before it. The pixel
  // value of 0.01 is rounded, so a width of 1080 gives 11, and it is kept at 1 or more so that a
  // very narrow canvas never reads as 0 px. An id without an entry in FEED_LINES falls back to the
  // general line.
  return [
    '',
    `${heading} — ${medium.ratioLabel}, ${w}×${h} px, for ${socialFormatPlacement(medium)}. 0.01 of the width is ${Math.max(1, Math.round(w / 100))} px; fractions of the height are of ${h} px.`,
    ...(isSocialDisplayFormat(format)
      ? displayMediumLines(medium, (px) => atLeast(px / w))
      : [FEED_LINES[medium.id] ?? OWN_FORMAT_LINE]),
  ]
}

/** Rounded up, so that whoever keeps to it doesn't end up below the pixels. */
function atLeast(share: number): string {
  // Four decimals, rounded up: 10 px of 300 is 0.03333…, which becomes 0.0334 or 10.02 px, where
  // plain rounding would give 0.0333 or 9.99 px. The small subtraction keeps floating-point noise
  // just above a whole number from pushing an exact share one step up.
  return (Math.ceil(share * 10_000 - 1e-6) / 10_000).toFixed(4)
}

/** What somebody who lays out for this place knows of it. */
const FEED_LINES: Readonly<Record<string, string>> = {
  vertical:
    'SAFE ZONE — the platform lays its own interface over the top 13% and the bottom 18%. No word and no mark in those two bands: copy and mark live between y 0.13 and y 0.82. Pictures, grounds and forms run through.',
  square:
    'FEED SQUARE — seen whole, about 350 px wide, with a fifth less height than the portrait card. A rhythm that comes from a taller canvas loses its height in the hero and in the gaps, never by letting the mark share a band with the display type. Nothing overlaps the mark.',
  landscape:
    'LINK CARD — the picture of a link preview; the title of the page is typed below it, so the picture says less. A phone may crop up to a tenth off each side: words and mark stay inside the central 80% of the width, between x 0.1 and x 0.9.',
  widescreen:
    'WIDESCREEN — a video thumbnail or a cover, often seen about 320 px wide, with the duration in a badge at the bottom right. Type must survive at a sixth of its size. The bottom-right fifth holds no word and no mark.',
  pin: 'PIN — a card in a column about 236 px wide, with the title typed below it. One picture, big type, the mark low, and nothing smaller than 0.03 of the width.',
  portrait: 'FEED PORTRAIT — the tallest card that a feed shows whole, seen about 350 px wide.',
}

const OWN_FORMAT_LINE =
  "A format of the user's own. Type below 0.035 of the width can't be read at the size it is shown."

/** Of a banner, where every pixel counts. `share` writes pixels as a fraction of the width. */
export function displayMediumLines(
  { px: { w, h } }: Pick<SocialFormat, 'px'>,
  share: (px: number) => string,
): string[] {
  const measure = (px: number) => `${px} px (${share(px)} of the width)`
  // A fifth of the height, held between 14 and 28 px: a height of 50 gives 14, 90 gives 18 and 250
  // gives 28.
  const headline = Math.min(28, Math.max(14, Math.round(0.2 * h)))
  // A tenth of the width, held between 40 and 120 px: a width of 300 gives 40 and 728 gives 73.
  // The strip advice in bannerShape lets the mark go below this.
  const mark = Math.min(120, Math.max(40, Math.round(0.1 * w)))
  return [
    `DISPLAY BANNER — a ${w}×${h} px ad, shown at exactly that size next to content that people came for, and glanced at for less than a second. One message, the mark, and a call to action.`,
    `LEGIBILITY AT 1:1 — the smallest run is at least ${measure(DISPLAY_TEXT_MIN_PX)}, the headline at least ${measure(headline)}, the mark at least ${measure(mark)} wide.`,
    w < 400
      ? 'PICTURES — no photograph and no screenshot fits here: the big word or number is the picture.'
      : `PICTURES — one that would be narrower than ${measure(DISPLAY_PICTURE_MIN_PX)} is dropped, or run at full height bleeding off one edge. Never a thumbnail in a rounded box.`,
    'EDGE — the ad must read as a bounded object on a white page. A ground that is not white does that. A white ground needs a hairline around the whole canvas: a "rect" with "filled": false and a "stroke".',
    'CALL TO ACTION — when the post has none, add a text layer with the id "cta": at most three words in the brand\'s language, as a filled pill or an outlined word, last in reading order.',
    bannerShape(w, h),
  ]
}

function bannerShape(w: number, h: number): string {
  // Both limits are inclusive, and what meets neither is a poster. 728×90 is about 8.1 times as
  // wide as high and counts as a strip; 970×250 is 3.88 and does not.
  if (w / h >= 4) {
    return 'SHAPE — a strip, read from left to right on one baseline: the mark, the message, the call to action at the right end. At most two lines of type. The height of the mark decides its size here: the strip with clear air above and below it, even where the mark then becomes narrower than the least width above.'
  }
  // 160×600 is 3.75 times as high as wide, so it is a column.
  if (h / w >= 2.5) {
    return 'SHAPE — a column, read from top to bottom: the mark, the message in short lines, a picture only if it earns its width, the call to action at the bottom.'
  }
  return 'SHAPE — a small poster: one hero, one line, the call to action at the bottom, and generous margins.'
}
