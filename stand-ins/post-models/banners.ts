/*
 * Lays out an ad as layers on a grid of cells, with type sizes worked out from the pixels it is
 * shown at. banner settles the ground and picks a layout by the stage's shape; strip, column and
 * poster then place the mark, the message and the button. Colours follow from what lies beneath: a
 * fill is chosen for the ground, and the text for that fill. The planes come first in the lists,
 * ahead of the words and marks that stand on them.
 */
import { DISPLAY_TEXT_MIN_PX } from '#shared/social/social-lint.ts'
import type { SocialLayer } from '#shared/social/social-template.ts'
import { type Built, type Design, facts, form, headline, markWidth } from './parts.ts'
import { type Area, frameOf, inset } from './stage.ts'
import { badgeOn, popOn, quietOn, readableOn } from './tokens.ts'
import { type Run, setRuns } from './typesetting.ts'

/** An ad in the pixels that it is shown at: the mark, the message and a call to action on a bounded ground. */
export function banner(design: Design, ground: string): Built {
  const { stage, tokens } = design
  // On a white page, a white ground would have no edge.
  const bounded = ground === 'paper' ? popOn(tokens, 'paper', 1.6) : ground
  const lay = { strip, column, poster, tall: poster, wide: poster }[stage.shape]
  return { background: bounded, layers: lay(design, bounded) }
}

/** Pixels of the banner as cells. */
function cells({ stage }: Design, px: number): number {
  // On a stage 20 cells wide and 300 pixels across, 15 pixels are 15 * 20 / 300 = 1 cell.
  return (px * stage.w) / stage.px
}

/** Where the call to action stands, and the colour that it stands on. */
function plane({ stage, tokens }: Design, ground: string, area: Area): { layer: SocialLayer; floor: string } {
  const { fill, ...more } = quietOn(tokens, ground)
  // A translucent plane lets the ground show through, so what stands on it is matched to the
  // ground and not to the fill.
  return { layer: form(stage, 'plane', 'rect', area, fill, more), floor: more.opacity ? ground : fill }
}

function button({ tokens, copy }: Design, ground: string, size: number): Run | null {
  // The null passes through setRuns, so a layout needs no case of its own for a missing button.
  if (!copy.cta) return null
  const fill = badgeOn(tokens, ground)
  const color = readableOn(tokens, fill)
  return { id: 'cta', role: 'cta', text: copy.cta, font: 'body', weight: 700, leading: 1, color, fill, size }
}

function logo({ stage, tokens, mark }: Design, ground: string, place: Area): SocialLayer[] {
  if (!mark) return []
  return [
    {
      id: 'logo',
      type: 'logo',
      color: readableOn(tokens, ground),
      align: 'left',
      frame: frameOf(stage, place),
    },
  ]
}

function messageRuns(design: Design, ground: string): (Run | null)[] {
  const ink = readableOn(design.tokens, ground)
  return [headline(design, ink, 4.6, { size: 4.6 }), facts(design, ink, cells(design, 15))]
}

function strip(design: Design, ground: string): SocialLayer[] {
  const { stage, copy } = design
  // A narrow one has no room for a button as well.
  if (stage.px >= 500 || copy.cta) return setStrip(design, ground)
  const layers = setStrip(design, ground, true)
  // A layer's size is a share of the stage's width: 0.04 on 320 pixels is 12.8 pixels.
  const isLegible = layers.every(
    (layer) => layer.type !== 'text' || layer.size * stage.px >= DISPLAY_TEXT_MIN_PX,
  )
  return isLegible ? layers : setStrip(design, ground)
}

/** From left to right: the mark, the message, and a block to click on, or one that tells when and for how much. */
function setStrip(design: Design, ground: string, hasFactsInBlock = false): SocialLayer[] {
  const { stage, tokens, mark } = design
  const middle = { ...stage, y: stage.h / 12, h: (stage.h * 10) / 12 }
  // The mark is a ratio of width to height. With a middle 2 cells high and a mark of 2, 2 * 0.8 *
  // 2 = 3.2 is floored to 3 cells, the height becomes 1.5 and the words start at 5.
  const width = mark ? Math.min(4, Math.max(1, Math.floor(middle.h * 0.8 * mark))) : 0
  const height = mark ? width / mark : 0
  const start = width ? width + 2 : 1
  const fill = badgeOn(tokens, ground)
  const onBlock = readableOn(tokens, fill)
  const invitation = button(design, ground, cells(design, 15))
  const detail = facts(design, readableOn(tokens, ground), cells(design, stage.px < 500 ? 14 : 18))
  const known = hasFactsInBlock && detail ? { ...detail, weight: 600, leading: 1.15 } : null
  // The block ends at column 20, so its width also sets its x. A width of 0 puts it at the edge
  // and leaves that room to the words.
  const wide = known ? 9 : invitation ? 6 : 0
  const block = { ...stage, x: 20 - wide, w: wide }
  const words = { ...middle, x: start, w: block.x - start - (known ? 0.5 : 1) }
  const message = headline(design, readableOn(tokens, ground), 1.2, { leading: 1.05 })
  const inBlock = known ?? invitation
  const inside = known
    ? { ...middle, x: block.x + 1, w: block.w - 1.25 }
    : { ...middle, x: block.x, w: block.w }
  // The block itself is the button's face, so the run inside loses its own fill and takes the
  // colour readable on the block. Facts shown there are left out beside the headline, or they
  // would appear twice.
  return [
    ...(inBlock ? [form(stage, 'plane', 'rect', block, fill)] : []),
    ...setRuns(stage, words, [message, known ? null : detail], { at: 'middle', gap: 0 }),
    ...setRuns(stage, inside, [inBlock && { ...inBlock, fill: undefined, color: onBlock }], {
      at: 'middle',
      align: known ? 'left' : 'center',
    }),
    ...logo(design, ground, { x: 1, y: (stage.h - height) / 2, w: width, h: height }),
  ]
}

/** From top to bottom. */
function column(design: Design, ground: string): SocialLayer[] {
  const { stage, mark } = design
  const width = mark ? Math.min(18, markWidth(mark, 60)) : 0
  const height = mark ? width / mark : 0
  const { safe } = stage
  // On a stage 40 cells high the foot runs from 28 to 36 and its plane from 24 to the bottom edge.
  const foot = { ...safe, y: Math.floor(stage.h) - 12, h: 8 }
  const area = inset(safe, 0, Math.ceil(height) + 4, 0, 16)
  const { layer, floor } = plane(design, ground, { ...stage, y: foot.y - 4, h: stage.h - foot.y + 4 })
  return [
    layer,
    ...logo(design, ground, { x: 1, y: 2, w: width, h: height }),
    ...setRuns(stage, area, messageRuns(design, ground), { at: 'middle' }),
    ...setRuns(stage, foot, [button(design, floor, cells(design, 15))], { at: 'middle', align: 'center' }),
  ]
}

/** One hero, and a foot with the button and the mark. */
function poster(design: Design, ground: string): SocialLayer[] {
  const { stage, mark } = design
  const { safe } = stage
  // A mark of 4 becomes 2 cells high and 8 wide, a mark of 1 becomes 3 by 3. The width is rounded,
  // so the logo's height is worked out from it again below to keep the proportions.
  const height = mark ? Math.min(3, 8 / mark) : 0
  const width = mark ? Math.max(2, Math.round(height * mark)) : 0
  const top = Math.floor(stage.h) - 5
  const size = cells(design, Math.max(13, stage.px / 22))
  // Gives up the mark's width and one cell more, so the button can't run into the logo on its
  // right.
  const foot = { ...safe, y: top + 1, h: 3, w: safe.w - width - 1 }
  const { layer, floor } = plane(design, ground, { ...stage, y: top, h: stage.h - top })
  return [
    layer,
    ...setRuns(stage, { ...safe, h: top - safe.y - 1 }, messageRuns(design, ground), { at: 'middle' }),
    ...setRuns(stage, foot, [button(design, floor, size)], { at: 'middle' }),
    ...logo(design, ground, { x: safe.x + safe.w - width, y: top + 1, w: width, h: mark ? width / mark : 0 }),
  ]
}
