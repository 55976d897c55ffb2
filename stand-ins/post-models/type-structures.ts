/*
 * Lays out posts that consist of words and drawn forms. Each arrangement picks a ground, has the
 * mark placed first, and then sets its words in the area left over, so the mark comes before the
 * texts in every function. The result is a list of layers from back to front, measured in cells of
 * the stage. Wide canvases are low, so they drop a label or button and put the mark at the side.
 */
import {
  type Built,
  cta,
  type Design,
  form,
  groundFor,
  headline,
  label,
  line,
  quietForm,
  signed,
  sticker,
  texts,
} from './parts.ts'
import { type Area, frameOf, inset } from './stage.ts'
import { popOn, quietOn, readableOn } from './tokens.ts'

export type TypeStructure = (design: Design) => Built

/** The mark stands below the words, or on a wide canvas beside them. */
function signedPoster(design: Design, area: Area, ground: string) {
  if (design.stage.shape !== 'wide') return signed(design, area, ground)
  const mark = signed(design, area, ground, { align: 'right' })
  // The words keep the full height and give up six columns on the right: a safe area 18 cells wide
  // leaves them 12.
  return { layers: mark.layers, rest: inset(area, 0, 0, 6, 0) }
}

/** Scale contrast and one form. */
const typePoster: TypeStructure = (design) => {
  const { stage, tokens, chance } = design
  const ground = groundFor(design, 'accent', 'secondary', 'dominant')
  const ink = readableOn(tokens, ground)
  const isWide = stage.shape === 'wide'
  const size = isWide ? Math.round(stage.h * 1.2) : 15
  const shape = chance.pick(['ellipse', 'arch', 'burst'] as const)
  const mark = signedPoster(design, stage.safe, ground)
  // The form runs off the right and bottom edges, with roughly 72% of each side in view. On a tall
  // canvas 25 cells high, size 15 gives x 9 and y 14.2, so it reaches column 24 of 20.
  const corner = { x: 20 - Math.round(size * 0.72), y: stage.h - size * 0.72, w: size, h: size }
  return {
    background: ground,
    layers: [
      quietForm(design, 'form', shape, corner, ground),
      ...texts(design, mark.rest, [
        isWide ? null : label(design, ink),
        headline(design, ink, 6, { weight: 800 }),
        line(design, ink),
      ]),
      ...mark.layers,
    ],
  }
}

/** One run of type nearly fills the canvas. */
const typeMonolith: TypeStructure = (design) => {
  const { stage, tokens } = design
  const { safe } = stage
  const ground = groundFor(design, 'accent', 'ink', 'dominant')
  const color = popOn(tokens, ground, 4, ['accent', 'dominant', 'paper'])
  const mark = signed(design, safe, ground, { align: 'right' })
  // The strip beneath the headline's area, as high as what the mark took. Ten columns leave the
  // right side to the mark.
  const foot = { ...safe, y: mark.rest.y + mark.rest.h, h: safe.h - mark.rest.h, w: 10 }
  const large = { weight: 800, leading: 0.92, tracking: -0.04, size: 9 }
  return {
    background: ground,
    grain: 0.07,
    layers: [
      ...texts(design, mark.rest, [headline(design, color, 9, large)]),
      ...texts(design, foot, [line(design, readableOn(tokens, ground), 0.7)], { at: 'bottom' }),
      ...mark.layers,
    ],
  }
}

/** Short lines between rules, on one axis. */
const typeLedger: TypeStructure = (design) => {
  const { stage, tokens } = design
  const ground = 'paper'
  const ink = readableOn(tokens, ground)
  const rule = popOn(tokens, ground)
  const isWide = stage.shape === 'wide'
  const { x, y, w, h } = stage.safe
  const mark = signed(design, stage.safe, ground, { align: isWide ? 'right' : 'left' })
  const [first, second] = isWide ? [y, y + h - 3] : [y + 2, mark.rest.y + mark.rest.h - 4]
  const hairline = (id: string, at: number) => form(stage, id, 'rect', { x, y: at, w, h: 0.12 }, rule)
  return {
    background: ground,
    layers: [
      ...(isWide ? [] : texts(design, { x, y, w, h: 1 }, [label(design, ink)])),
      hairline('rule1', first),
      ...texts(design, { x, y: first + 1, w, h: second - first - 1 }, [headline(design, ink, 5)]),
      hairline('rule2', second),
      ...texts(design, { x, y: second + 1, w: 11, h: isWide ? 2 : 3 }, [line(design, ink)]),
      ...mark.layers,
    ],
  }
}

/** A big headline on a pattern, with a sticker over its corner. */
const typeSticker: TypeStructure = (design) => {
  const { stage, tokens, copy, chance } = design
  const ground = 'dominant'
  const plane = groundFor(design, 'accent', 'secondary')
  const ink = readableOn(tokens, plane)
  const pattern = chance.pick(['scallop', 'dots', 'stripes', 'waves'] as const)
  const isWide = stage.shape === 'wide'
  // On a tall canvas the field gives up a cell all round, which the sticker uses: it sticks out by
  // one cell at the top and right and still ends at the safe area.
  const field = inset(stage.safe, isWide ? 0 : 1)
  const mark = signedPoster(design, inset(field, 1), plane)
  const { fill: color, ...more } = quietOn(tokens, ground)
  return {
    background: ground,
    layers: [
      {
        id: 'pattern',
        type: 'pattern',
        pattern,
        color,
        ...more,
        scale: 0.08,
        angle: 0,
        radius: 0,
        frame: frameOf(stage, stage),
      },
      form(stage, 'field', 'rect', field, plane),
      ...texts(design, inset(mark.rest, 0, 0, isWide ? 0 : 2, 0), [
        headline(design, ink, 5, { weight: 800 }),
        line(design, ink),
        isWide ? null : cta(design, plane),
      ]),
      ...mark.layers,
      ...sticker(design, copy.label, { x: field.x + field.w - 4, y: field.y - 1, w: isWide ? 4 : 5 }, plane),
    ],
  }
}

/**
 * Without pictures, an unknown key falls back to `type-poster`, so that entry has to stay.
 */
export const TYPE_STRUCTURES: Readonly<Record<string, TypeStructure>> = {
  'type-poster': typePoster,
  'type-monolith': typeMonolith,
  'type-ledger': typeLedger,
  'sticker-stack': typeSticker,
}
