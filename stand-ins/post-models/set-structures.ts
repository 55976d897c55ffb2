/*
 * Lays out posts that carry a set of pictures, on a stage 20 units wide. Each structure picks a
 * ground and an ink that reads on it, then places the mark before the words, because `signed` also
 * returns the room that is left beside it. Wide stages put the copy on the left, others put it
 * below the pictures. `gridSet` and `collage` share `copyField` and `bento`, while `duo` does its
 * own arithmetic.
 */
import {
  type Built,
  type Design,
  form,
  groundFor,
  headline,
  line,
  photo,
  type Picture,
  signed,
  texts,
} from './parts.ts'
import { type Area, inset, type Stage } from './stage.ts'
import { popOn, readableOn } from './tokens.ts'

/** A structure for a set of pictures. */
export type SetStructure = (design: Design, pictures: readonly Picture[]) => Built

/**
 * In stage units. Each neighbour gives up half of it.
 */
const GUTTER = 0.4

/** Divides an area into cells of different size: halves it along its longer side until there are enough. */
function bento(area: Area, count: number, uneven = 0.58): Area[] {
  // Ends the recursion; a count of 0 also gives the whole area.
  if (count <= 1) return [area]
  const first = Math.ceil(count / 2)
  // Only a pair is split unevenly; larger counts are shared by number, five as 3/5 and 2/5. A
  // width of 18 for two gives 10.24 and 7.36 with 0.4 between them.
  const part = count === 2 ? uneven : first / count
  const { x, y, w, h } = area
  const [a, b] =
    w >= h
      ? [
          { ...area, w: w * part - GUTTER / 2 },
          { ...area, x: x + w * part + GUTTER / 2, w: w * (1 - part) - GUTTER / 2 },
        ]
      : [
          { ...area, h: h * part - GUTTER / 2 },
          { ...area, y: y + h * part + GUTTER / 2, h: h * (1 - part) - GUTTER / 2 },
        ]
  // The first half gets the mirrored share, so that with four pictures the larger cells don't line
  // up.
  return [...bento(a, first, 1 - uneven), ...bento(b, count - first, uneven)]
}

/** Where the words stand, and what is left for the pictures. */
function copyField({ safe, shape, h }: Stage, share: number): { words: Area; rest: Area } {
  if (shape === 'wide') {
    const w = Math.round(safe.w * share)
    return {
      words: { ...safe, w },
      rest: { x: safe.x + w + 1, y: 1, w: safe.x + safe.w - safe.x - w - 1, h: Math.floor(h) - 2 },
    }
  }
  // Rounded to whole units. The pictures end one unit above the words: they start at 1 and are `y
  // - 2` high.
  const height = Math.round(safe.h * share)
  const y = safe.y + safe.h - height
  return { words: { ...safe, y, h: height }, rest: { x: 1, y: 1, w: 18, h: y - 2 } }
}

/** A set with identical gutters, and a cell of its own for the copy. */
const gridSet: SetStructure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'secondary', 'supporting', 'accent')
  const ink = readableOn(tokens, ground)
  const { words, rest } = copyField(stage, stage.shape === 'wide' ? 0.42 : 0.28)
  // On other than wide stages mark and words sit side by side: the mark from 12 to 19, the words
  // 10 units wide from the safe edge.
  const mark = signed(design, stage.shape === 'wide' ? words : { ...words, x: 12, w: 7 }, ground, {
    align: stage.shape === 'wide' ? 'left' : 'right',
  })
  const cells = bento(rest, pictures.length)
  return {
    background: ground,
    layers: [
      ...pictures.map((picture, index) => photo(stage, picture, cells[index] ?? rest, { radius: 0.02 })),
      ...texts(design, stage.shape === 'wide' ? mark.rest : { ...words, w: 10 }, [
        headline(design, ink, 2.4),
        line(design, ink, 0.76),
      ]),
      ...mark.layers,
    ],
  }
}

/** Pictures of clearly different size that overlap, some at a tilt. */
const collage: SetStructure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'accent', 'supporting', 'paper')
  const ink = readableOn(tokens, ground)
  const { words, rest } = copyField(stage, stage.shape === 'wide' ? 0.42 : 0.3)
  const mark = signed(design, stage.shape === 'wide' ? words : { ...words, x: 12, w: 7 }, ground, {
    align: stage.shape === 'wide' ? 'left' : 'right',
  })
  // The cells differ more than in the grid, and the negative insets below let the pictures reach
  // past them, over the gutter.
  const cells = bento(rest, pictures.length, 0.64)
  const frame = { shadow: { color: 'ink/35', blur: 0.025, y: 0.01 } }
  // The first picture stands straight. After six the tilts repeat.
  const tilts = [0, 4, -5, 3, -3, 5]
  return {
    background: ground,
    layers: [
      form(
        stage,
        'disc',
        'ellipse',
        { x: rest.x + rest.w - 9, y: rest.y - 2, w: 11, h: 11 },
        popOn(tokens, ground, 1.4),
      ),
      ...pictures.map((picture, index) =>
        photo(stage, picture, inset(cells[index] ?? rest, index ? -0.5 : -0.9), {
          ...frame,
          rotate: tilts[index % tilts.length] ?? 0,
        }),
      ),
      ...texts(
        design,
        stage.shape === 'wide' ? mark.rest : { ...words, w: 10 },
        [headline(design, ink, 2.6), line(design, ink, 0.76)],
        { at: 'bottom' },
      ),
      ...mark.layers,
    ],
  }
}

/** The whole and its detail: a large picture, and smaller ones that overlap it. */
const duo: SetStructure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'accent', 'secondary', 'supporting')
  const ink = readableOn(tokens, ground)
  const [first, ...others] = pictures
  const wide = stage.shape === 'wide'
  const large = wide ? { x: 11, y: 0, w: 9, h: stage.h } : { x: 0, y: 0, w: 14, h: Math.round(stage.h * 0.5) }
  // On other than wide stages a single companion gets 9 units, several get 7 each.
  const size = wide ? 4.4 : others.length > 1 ? 7 : 9
  // Counted up from the last one, which ends `2 + 0.1 * size` below the large picture. That is at
  // most 2.9, and the words begin at 3, so a larger size or offset would run into them. On a wide
  // stage the words end at 9 and the small pictures start at 9.2.
  const small = (index: number) =>
    wide
      ? { x: 9.2, y: 0.8 + index * (size - 0.4), w: size, h: size - 0.8 }
      : { x: 20 - size - 0.6, y: large.h - size * (others.length - index) * 0.9 + 2, w: size, h: size }
  const words = wide
    ? { ...stage.safe, w: 9 - stage.safe.x }
    : inset(stage.safe, 0, large.h + 3 - stage.safe.y, 0, 0)
  const mark = signed(design, words, ground)
  return {
    background: ground,
    layers: [
      ...(first ? [photo(stage, first, large)] : []),
      ...others.map((picture, index) =>
        photo(stage, picture, small(index), { shadow: { color: 'ink/35', blur: 0.03, y: 0.012 } }),
      ),
      ...texts(design, mark.rest, [headline(design, ink, 3.4), line(design, ink)], {
        at: wide ? 'top' : 'bottom',
      }),
      ...mark.layers,
    ],
  }
}

/**
 * `rearrange` and `currentStructure` use the same keys as plain strings, so a new name has to be
 * changed there too.
 */
export const SET_STRUCTURES: Readonly<Record<string, SetStructure>> = { 'grid-set': gridSet, collage, duo }
