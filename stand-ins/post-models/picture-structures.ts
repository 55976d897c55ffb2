/*
 * Turns one design and its pictures into the background and layers of a post, with a separate
 * arrangement per structure, looked up by name in the table at the end. Positions are counted in
 * cells on a canvas 20 wide, and each arrangement has one set of numbers for a wide stage and
 * another for the rest. A typical structure picks a ground, derives readable colours from it, lets
 * signed reserve an edge for the mark or name, and sets its copy in the area left over. That order
 * matters, because copy set in the full area could run into the signature. Layers are listed from
 * back to front, so moving an entry changes what covers what.
 */
import type { SocialLayer } from '#shared/social/social-template.ts'
import {
  type Built,
  cta,
  type Design,
  facts,
  form,
  groundFor,
  headline,
  label,
  line,
  markWidth,
  photo,
  type Picture,
  quietForm,
  signed,
  sticker,
  texts,
  veil,
} from './parts.ts'
import { type Area, common, frameOf, inset, type Stage } from './stage.ts'
import { contrast, groundOf, popOn, readableOn } from './tokens.ts'

/** A structure with one or two pictures, or with three where it says so. */
export type Structure = (design: Design, pictures: readonly [Picture, ...Picture[]]) => Built

/**
 * Every shape other than 'wide' takes the tall branch, so the tall numbers have to suit square
 * canvases too, if a stage has one.
 */
const isWide = ({ shape }: Stage) => shape === 'wide'

/** Two fields side by side on a wide canvas, one above the other on a tall one. */
function fields(stage: Stage, share: number): [Area, Area] {
  // The share belongs to the first field, along the width on a wide stage and along the height
  // otherwise. The cut is rounded to a whole cell and the second field takes the remainder, so the
  // two meet without a gap or an overlap.
  const { w, h } = stage
  if (isWide(stage)) {
    const cut = Math.round(w * share)
    return [
      { x: 0, y: 0, w: cut, h },
      { x: cut, y: 0, w: w - cut, h },
    ]
  }
  // With h 24 and a share of 0.56 the cut is 13.44, rounded to 13, which leaves 11 for the lower
  // field.
  const cut = Math.round(h * share)
  return [
    { x: 0, y: 0, w, h: cut },
    { x: 0, y: cut, w, h: h - cut },
  ]
}

/** Where copy can stand in a field. */
function room({ safe }: Stage, field: Area): Area {
  // One cell of air inside the field comes first, then the limit of the safe area. A field that
  // touches the canvas edge therefore gets the stricter of the two margins on that side.
  return common(safe, inset(field, 1))
}

/** The other pictures, where a structure has one hero: small ones that overlap a lower corner of it. */
function beside(
  { stage }: Design,
  [, ...others]: readonly Picture[],
  { x, y, w, h }: Area,
  side: 'left' | 'right' = 'right',
): SocialLayer[] {
  // The shorter side of the hero sets the size, with 3 cells as the least: a hero of 16 by 13
  // gives 5.46, rounded to 5. With a single picture there is nothing left to map and the result is
  // empty.
  const size = Math.max(3, Math.round(Math.min(w, h) * 0.42))
  return others.map((picture, index) => {
    // The first one starts at -1 and so sticks out one cell past the chosen side of the hero. Each
    // further one moves inwards by 1.2 sizes, which leaves a gap of a fifth of a size between
    // neighbours.
    const shift = index * size * 1.2 - 1
    const left = side === 'left' ? x + shift : x + w - size - shift
    // The limits keep a margin of 0.6 cells to both sides of the canvas. Vertically four fifths of
    // the small picture lie on the hero and one fifth hangs below it, so callers that want it
    // inside pass an inset area.
    const place = { x: Math.max(0.6, Math.min(19.4 - size, left)), y: y + h - size * 0.8, w: size, h: size }
    // Radius and shadow reach ordinary pictures only, since photo drops these options for a cutout
    // and gives it a shadow of its own.
    return photo(stage, picture, place, { radius: 0.06, shadow: { color: 'ink/35', blur: 0.03, y: 0.012 } })
  })
}

/** A picture from edge to edge, with all words on it. */
const fullBleed: Structure = (design, [picture]) => {
  // Just the first picture is used. The colours are fixed to ink and paper instead of coming from
  // groundFor, because the words stand on the darkened picture and not on a brand ground.
  const { stage } = design
  const { safe } = stage
  // The top 30 percent of a tall picture stays clear of the veil: with h 24 it begins at 7 and is
  // 17 high.
  const dark = Math.round(stage.h * 0.3)
  // The veil has to cover the part where the words go, the left 15 cells on a wide stage and the
  // lower part on a tall one. Anyone who moves the words has to move it as well.
  const shade = isWide(stage)
    ? veil(stage, { ...stage, w: 15 }, 270)
    : veil(stage, { ...stage, y: dark, h: stage.h - dark }, 180)
  const column = { ...safe, w: 10 }
  // Ink is passed as the ground so that the mark gets a colour that reads on darkness, the same
  // assumption as for the paper copy.
  const mark = signed(design, isWide(stage) ? column : safe, 'ink', { at: isWide(stage) ? 'bottom' : 'top' })
  // On a tall stage the mark is at the top and the words start 45 percent down the safe area, so
  // the two are kept apart by position and mark.rest isn't needed.
  const words = isWide(stage) ? mark.rest : inset(safe, 0, Math.round(safe.h * 0.45), 0, 0)
  return {
    background: 'ink',
    grain: 0.08,
    layers: [
      photo(stage, picture, stage),
      shade,
      ...texts(design, words, [headline(design, 'paper', 3.6), line(design, 'paper')], { at: 'bottom' }),
      ...mark.layers,
    ],
  }
}

/** A band of picture between two fields of different height. */
const band: Structure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'secondary', 'supporting', 'accent', 'dominant')
  const ink = readableOn(tokens, ground)
  // All pictures share the band side by side at equal width. Two of them on a tall stage get 10
  // cells each, three on a wide one get 2 each.
  const share = 1 / pictures.length
  // With a safe area from y 2 to 22 the tall band starts at 2 + 8 = 10 and is 7 high. It ignores
  // the safe area sideways and runs from edge to edge.
  const field = isWide(stage)
    ? { x: 12, y: 0, w: 6, h: stage.h }
    : { x: 0, y: stage.safe.y + Math.round(stage.safe.h * 0.42), w: 20, h: Math.round(stage.safe.h * 0.34) }
  const strips = pictures.map((picture, index) =>
    photo(stage, picture, { ...field, x: field.x + field.w * share * index, w: field.w * share }),
  )
  // Ends one cell before the picture: at x 11 on a wide stage, and at y 9 when a tall band starts
  // at 10.
  const above = isWide(stage)
    ? { ...stage.safe, w: 11 - stage.safe.x }
    : { ...stage.safe, h: field.y - stage.safe.y - 1 }
  // Starts one cell under the band and keeps the bottom of the safe area, so y 18 to 22 for a band
  // from 10 to 17. Read on tall stages only; on a wide one the picture takes the full height and
  // nothing is below it.
  const below = inset(stage.safe, 0, field.y + field.h + 1 - stage.safe.y, 0, 0)
  // On a tall stage the mark takes the right half of the lower strip and the line the left 9
  // cells, which is why both can use the same rows. On a wide stage both share one column, so the
  // words have to use mark.rest.
  const mark = signed(design, isWide(stage) ? above : { ...below, x: 11, w: 8 }, ground, {
    align: isWide(stage) ? 'left' : 'right',
  })
  const words = isWide(stage) ? mark.rest : above
  return {
    background: ground,
    layers: [
      ...strips,
      ...texts(design, words, [headline(design, ink, 4), isWide(stage) ? line(design, ink) : null], {
        at: isWide(stage) ? 'top' : 'bottom',
      }),
      ...(isWide(stage) ? [] : texts(design, { ...below, w: 9 }, [line(design, ink)], { at: 'top' })),
      ...mark.layers,
    ],
  }
}

/** A picture held by flat colour, with a sticker on its corner. */
const heldPanel: Structure = (design, pictures) => {
  const { stage, tokens, copy } = design
  const ground = groundFor(design, 'secondary', 'accent', 'supporting')
  const ink = readableOn(tokens, ground)
  const { safe } = stage
  // The tall panel leaves 2 cells of ground on either side. The sticker is placed relative to it
  // and straddles its edge: on a wide stage it covers x 8 to 12 around the panel's left edge at
  // 10, on a tall one it reaches one cell past the upper right corner.
  const panel = isWide(stage)
    ? { x: 10, y: 1, w: safe.x + safe.w - 10, h: Math.floor(stage.h) - 2 }
    : { x: 2, y: safe.y + 1, w: 16, h: Math.round(safe.h * 0.56) }
  // Keeps one cell between panel and copy. With a tall panel from y 3 to 14 the copy starts at 15,
  // and the inset at the top is measured from safe.y, hence the subtraction.
  const copyArea = isWide(stage)
    ? { ...safe, w: 9 - safe.x }
    : inset(safe, 1, panel.y + panel.h + 1 - safe.y, 1, 0)
  // The signature takes its rows from the copy area first; headline and line then share what
  // remains. A tall stage has less room there, so it shows the facts of the line instead of all of
  // it.
  const mark = signed(design, copyArea, ground)
  return {
    background: ground,
    layers: [
      photo(stage, pictures[0], panel, { radius: 0.03 }),
      ...beside(design, pictures, panel),
      ...texts(design, mark.rest, [
        headline(design, ink, 3),
        isWide(stage) ? line(design, ink) : facts(design, ink),
      ]),
      ...mark.layers,
      ...sticker(
        design,
        copy.label,
        isWide(stage) ? { x: panel.x - 2, y: 1, w: 4 } : { x: 14, y: panel.y - 1, w: 5 },
        ground,
      ),
    ],
  }
}

/** One hard edge between the picture and the words. */
const hardSplit: Structure = (design, pictures) => {
  const { stage, tokens, copy } = design
  // The picture gets the first field, so it is left on a wide stage and on top on a tall one. The
  // smaller share of 0.45 on a wide stage leaves more width for the words.
  const [first, second] = fields(stage, isWide(stage) ? 0.45 : 0.56)
  const ground = groundFor(design, 'accent', 'secondary', 'supporting', 'dominant')
  const ink = readableOn(tokens, ground)
  // Keeping to the second field makes one ground colour enough for mark and copy.
  const mark = signed(design, room(stage, second), ground)
  // The inset of 2 around the small pictures cancels the cell by which beside lets them stick out,
  // so they stay on the picture and don't cross the edge. The sticker does cross it: with a cut at
  // 9 on a wide stage it covers x 6 to 10.
  return {
    background: ground,
    layers: [
      photo(stage, pictures[0], first),
      ...beside(design, pictures, inset(first, 2)),
      ...texts(design, mark.rest, [headline(design, ink, 3.6), line(design, ink)]),
      ...mark.layers,
      ...sticker(
        design,
        copy.label,
        isWide(stage)
          ? { x: first.w - 3, y: Math.floor(stage.h) - 5, w: 4 }
          : { x: 13, y: first.h - 4, w: 5 },
        ground,
        'burst',
      ),
    ],
  }
}

/** Everything aligns to one upright line, clearly off the centre. */
const axis: Structure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'paper', 'supporting')
  const ink = readableOn(tokens, ground)
  const { safe } = stage
  // The line is at cell 7 of 20. Picture, copy and gallery are all measured from this value, but
  // the mark's shift and the gaps next to the line are separate numbers.
  const at = 7
  const right = { x: at, y: safe.y, w: safe.x + safe.w - at, h: safe.h }
  // The picture is to the left of the line on a wide stage and to the right of it on a tall one,
  // where the left column stays free for small pictures and the label.
  const picture = isWide(stage)
    ? { x: 0, y: 0, w: at, h: stage.h }
    : { x: at, y: 0, w: 20 - at, h: Math.round(stage.h * 0.5) }
  // The line is 0.4 cells thick, so wide copy is moved one cell to the right to clear it. Tall
  // copy gets that step later, when its texts are set.
  const words = isWide(stage) ? inset(right, 1, 0, 0, 0) : inset(right, 0, picture.h + 1 - safe.y, 0, 0)
  const mark = signed(design, words, ground)
  const [first, ...others] = pictures
  const part = picture.h / pictures.length
  // On a tall stage the other pictures climb the left column from the lower edge of the main one.
  // With h 24 that edge is at 12 and each is 4 high, so they start at y 8 and 4.
  const small = Math.round(stage.h * 0.18)
  // A wide stage treats all pictures alike and divides the column by height, while a tall one
  // keeps the first picture large.
  const gallery = isWide(stage)
    ? pictures.map((each, index) => photo(stage, each, { ...picture, y: part * index, h: part }))
    : [
        photo(stage, first, picture),
        ...others.map((each, index) =>
          photo(stage, each, { x: 0, y: picture.h - small * (index + 1), w: at, h: small }),
        ),
      ]
  // The signature was placed before tall copy was moved off the line, so its finished frames are
  // shifted by 0.05 to follow the copy. On a wide stage the words area was already moved and no
  // shift is added.
  return {
    background: ground,
    layers: [
      ...gallery,
      form(
        stage,
        'axis',
        'rect',
        { x: at, y: isWide(stage) ? 0 : picture.h, w: 0.4, h: stage.h },
        popOn(tokens, ground),
      ),
      ...texts(design, inset(mark.rest, isWide(stage) ? 0 : 1, 0, 0, 0), [
        headline(design, ink, 3),
        line(design, ink),
      ]),
      ...mark.layers.map((layer) => ({
        ...layer,
        frame: { ...layer.frame, x: layer.frame.x + (isWide(stage) ? 0 : 0.05) },
      })),
      ...(isWide(stage)
        ? []
        : texts(design, { x: 1, y: picture.h + 1, w: at - 2, h: 3 }, [label(design, ink)])),
    ],
  }
}

/** An object on a field of colour, with one large circle behind it. */
const objectStage: Structure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'accent', 'secondary', 'supporting', 'dominant')
  const ink = readableOn(tokens, ground)
  const { safe } = stage
  // Has to come before the disc, whose tall position depends on the space that the signature
  // leaves.
  const mark = signed(design, safe, ground, { align: isWide(stage) ? 'left' : 'right' })
  // The wide disc is larger than the canvas is high: h 11.25 gives 13, placed from y -1 to 12 and
  // from x 8 to 21, so it is cropped on three sides.
  const size = isWide(stage) ? Math.floor(stage.h) + 2 : Math.min(16, Math.round(safe.h * 0.66))
  // signed leaves a free row next to the mark, and the added 1 uses it up. With a safe area from 2
  // to 22 and a mark of two rows, a disc of 13 runs from y 7 to 20, just where the mark begins.
  const disc = isWide(stage)
    ? { x: 20 - size + 1, y: -1, w: size, h: size }
    : { x: Math.round((20 - size) / 2), y: mark.rest.y + mark.rest.h + 1 - size, w: size, h: size }
  // Tall copy may reach two cells into the disc and gets at least 5 rows. Because the photo is
  // listed after the texts, the object covers letters that come that low.
  const words = isWide(stage)
    ? { ...mark.rest, w: disc.x - safe.x }
    : { ...safe, h: Math.max(5, disc.y + 2 - safe.y) }
  // A cutout takes the full disc, and the quiet form stays visible around its outline. A picture
  // with a background would hide the form, so it shrinks by 16 percent on each side, 2 cells for a
  // disc of 13, which leaves a ring.
  const stand = inset(disc, pictures[0].isCutout ? 0 : Math.round(size * 0.16))
  return {
    background: ground,
    layers: [
      quietForm(design, 'disc', 'ellipse', disc, ground),
      ...texts(design, words, [
        headline(design, ink, 4.4),
        isWide(stage) ? line(design, ink) : facts(design, ink),
      ]),
      photo(stage, pictures[0], stand, { shape: 'circle' }),
      ...beside(design, pictures, inset(disc, 1), isWide(stage) ? 'right' : 'left'),
      ...mark.layers,
    ],
  }
}

/** A picture in the shape of a circle, and type that makes way for it. */
const cutShape: Structure = (design, pictures) => {
  const { stage, tokens, copy } = design
  const ground = groundFor(design, 'supporting', 'secondary', 'dominant', 'accent')
  const ink = readableOn(tokens, ground)
  const size = isWide(stage) ? Math.floor(stage.h) + 3 : Math.min(16, Math.round(stage.safe.h * 0.68))
  // The circle hangs over the canvas edge on purpose. A tall one of 14 starts at x 8 and ends at
  // 22, two cells past the right edge.
  const circle = isWide(stage)
    ? { x: 20 - size + 2, y: -1.5, w: size, h: size }
    : { x: 22 - size, y: -2 + Math.max(0, stage.safe.y - 1), w: size, h: size }
  // The wide column ends at the circle's left edge but never gets narrower than 7 cells. Tall copy
  // starts one cell under the circle: from y -1 with size 14 that is y 14.
  const words = isWide(stage)
    ? { ...stage.safe, w: Math.max(7, Math.floor(circle.x) - stage.safe.x) }
    : inset(stage.safe, 0, circle.y + size + 1 - stage.safe.y, 0, 0)
  const mark = signed(design, words, ground)
  return {
    background: ground,
    layers: [
      photo(stage, pictures[0], circle, { shape: 'circle' }),
      ...beside(design, pictures, inset(circle, 2)),
      ...texts(design, mark.rest, [headline(design, ink, 3.6), line(design, ink)], {
        at: isWide(stage) ? 'top' : 'bottom',
      }),
      ...mark.layers,
      ...sticker(
        design,
        copy.label,
        isWide(stage)
          ? { x: circle.x, y: 6, w: 4 }
          : { x: Math.max(1, circle.x - 3), y: Math.round(circle.y + size / 2), w: 5 },
        ground,
      ),
    ],
  }
}

/** The picture bleeds off one corner, the words stand in the opposite one. */
const cornerAnchored: Structure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'secondary', 'accent')
  const ink = readableOn(tokens, ground)
  // Touches the top and right edges of the canvas, so two sides bleed and two show.
  const corner = isWide(stage)
    ? { x: 11, y: 0, w: 9, h: Math.round(stage.h * 0.78) }
    : { x: 8, y: 0, w: 12, h: Math.round(stage.h * 0.54) }
  // The tall area starts level with the picture's lower edge. Two more rows are taken off when the
  // texts are set, because the echo behind the picture already fills the first.
  const words = isWide(stage)
    ? { ...stage.safe, w: 10 - stage.safe.x }
    : inset(stage.safe, 0, corner.h - stage.safe.y, 0, 0)
  // On a tall stage the mark uses the free strip to the left of the picture, so the words don't
  // have to make room for it.
  const mark = signed(design, isWide(stage) ? words : { ...stage.safe, w: 4 }, ground, { at: 'top' })
  const accent = popOn(tokens, ground, 1.5)
  // The echo is the same rectangle moved one cell left and made one cell taller. It must precede
  // the photo, which then leaves just a strip of it visible at the left and the bottom.
  return {
    background: ground,
    layers: [
      form(stage, 'echo', 'rect', { ...corner, x: corner.x - 1, h: corner.h + 1 }, accent),
      photo(stage, pictures[0], corner),
      ...beside(design, pictures, { ...corner, w: corner.w - 2 }),
      ...texts(
        design,
        isWide(stage) ? mark.rest : inset(words, 0, 2, 0, 0),
        [headline(design, ink, 3.8), line(design, ink)],
        { at: 'bottom' },
      ),
      ...mark.layers,
    ],
  }
}

/** Everything on one upright axis in the middle. */
const stackedSymmetry: Structure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'paper', 'supporting')
  const ink = readableOn(tokens, ground)
  const { safe } = stage
  // This signature is for tall stages. The wide branch makes its own, centred in the narrower
  // column between the arches.
  const mark = signed(design, safe, ground, { align: 'center' })
  if (isWide(stage)) {
    const arch = { x: 1, y: 1, w: 5, h: Math.floor(stage.h) - 2 }
    const [first, second] = pictures
    // With two arches the copy spans x 7 to 13, one cell from the arches at 1 to 6 and 14 to 19,
    // so the whole is symmetrical about 10. Without a second one it extends to the right of the
    // safe area. A third picture isn't drawn in either branch.
    const words = { x: 7, y: safe.y, w: second ? 6 : safe.x + safe.w - 7, h: safe.h }
    const signature = signed(design, words, ground, { align: 'center' })
    return {
      background: ground,
      layers: [
        photo(stage, first, arch, { shape: 'arch' }),
        ...(second ? [photo(stage, second, { ...arch, x: 14 }, { shape: 'arch' })] : []),
        ...texts(design, signature.rest, [headline(design, ink, 2), facts(design, ink)], { align: 'center' }),
        ...signature.layers,
      ],
    }
  }
  const height = Math.round(mark.rest.h * 0.5)
  // Both cases are centred on x 10: one arch spans 5 to 15, two span 3 to 10 and 10 to 17. The
  // halo behind is centred there too, so a change of x or w has to keep that middle.
  const window = {
    x: pictures[1] ? 3 : 5,
    y: mark.rest.y + Math.round(mark.rest.h * 0.32),
    w: pictures[1] ? 7 : 10,
    h: height,
  }
  const top = { ...safe, h: window.y - safe.y - 1 }
  // Copy above and below keeps one cell from the window. For a rest from y 2 to 19 the window is 7
  // to 16, the headline ends at 6, and the line gets 17 to 19.
  const under = { ...safe, y: window.y + height + 1, h: mark.rest.y + mark.rest.h - window.y - height - 1 }
  return {
    background: ground,
    layers: [
      quietForm(
        design,
        'halo',
        'ellipse',
        { x: 10 - height / 2 - 1, y: window.y - 1, w: height + 2, h: height + 2 },
        ground,
      ),
      ...pictures
        .slice(0, 2)
        .map((picture, index) =>
          photo(stage, picture, { ...window, x: window.x + index * 7 }, { shape: 'arch' }),
        ),
      ...texts(design, top, [headline(design, ink, 3)], { align: 'center', at: 'bottom' }),
      ...texts(design, under, [line(design, ink)], { align: 'center' }),
      ...mark.layers,
    ],
  }
}

/** A picture seen through an arch, with the headline on its shoulder. */
const shapeWindow: Structure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'secondary', 'accent', 'supporting')
  const ink = readableOn(tokens, ground)
  const { safe } = stage
  // The arch has its foot at the lower edge of the canvas rather than at the safe area, so it
  // seems to rise from there.
  const window = isWide(stage)
    ? { x: 11, y: 1, w: 8, h: stage.h - 1 }
    : { x: 8, y: safe.y + 5, w: 12, h: Math.round(stage.h - safe.y - 5) }
  // The 7 tall rows overlap the window, which starts 5 rows down, by two. The texts come after the
  // photo, so the headline lies on the arch and isn't hidden by it.
  const words = isWide(stage) ? { ...safe, w: 10 - safe.x } : { ...safe, h: 7 }
  // A tall stage puts the mark in the narrow column left of the arch, at the bottom, away from the
  // headline.
  const mark = signed(design, isWide(stage) ? words : { ...safe, w: 5 }, ground)
  return {
    background: ground,
    layers: [
      form(stage, 'echo', 'arch', { ...window, x: window.x - 1 }, 'paper/0', {
        filled: false,
        stroke: { color: popOn(tokens, ground, 1.6), width: 0.005 },
      }),
      photo(stage, pictures[0], window, { shape: 'arch' }),
      ...beside(design, pictures, inset(window, 2)),
      ...texts(design, isWide(stage) ? mark.rest : words, [
        headline(design, ink, 4.2),
        isWide(stage) ? line(design, ink) : facts(design, ink),
      ]),
      ...mark.layers,
    ],
  }
}

/** One big headline, and a sticker over its corner. */
const stickerStack: Structure = (design, pictures) => {
  const { stage, tokens, copy } = design
  const ground = groundFor(design, 'accent', 'secondary', 'dominant')
  const ink = readableOn(tokens, ground)
  // Words come first and the picture second, the reverse of hardSplit.
  const [top, bottom] = fields(stage, isWide(stage) ? 0.6 : 0.54)
  // Two rows at the bottom of the tall field are kept free, since the sticker rises three rows
  // into it.
  const words = isWide(stage) ? room(stage, top) : inset(room(stage, top), 0, 0, 0, 2)
  // The tall mark stands on the photograph and not on the ground. It is coloured for ink because
  // the veil is laid under it.
  const mark = signed(design, isWide(stage) ? words : room(stage, bottom), isWide(stage) ? ground : 'ink', {
    align: 'left',
  })
  // The veil starts at the middle of the picture or 4 rows above the end of the safe area,
  // whichever is higher, so that it reaches behind the mark. With h 24 the middle is 18.5 and the
  // other limit 18, so it starts at 18.
  const dusk = Math.floor(Math.min(bottom.y + bottom.h / 2, stage.safe.y + stage.safe.h - 4))
  return {
    background: ground,
    layers: [
      photo(stage, pictures[0], bottom),
      ...beside(design, pictures, inset(bottom, 2)),
      ...(isWide(stage) ? [] : [veil(stage, { ...bottom, y: dusk, h: stage.h - dusk }, 180)]),
      ...texts(design, isWide(stage) ? mark.rest : words, [
        headline(design, ink, 5),
        isWide(stage) ? line(design, ink) : facts(design, ink),
      ]),
      ...mark.layers,
      ...sticker(
        design,
        copy.label,
        isWide(stage) ? { x: top.w - 2, y: 5, w: 4 } : { x: 13, y: top.h - 3, w: 6 },
        ground,
      ),
    ],
  }
}

/** A number or a word as the ground, with an object in front of it. */
const numberHero: Structure = (design, pictures) => {
  const { stage, tokens, copy } = design
  const ground = groundFor(design, 'accent', 'supporting', 'secondary')
  const ink = readableOn(tokens, ground)
  const { safe } = stage
  // Built by hand because no helper in parts.ts makes a run from copy.hero. It is set first, so
  // that the picture can stand in front of it.
  const hero = {
    id: 'hero',
    role: 'kicker' as const,
    text: copy.hero,
    font: 'display' as const,
    weight: 800,
    tracking: -0.04,
    leading: 0.9,
    color: popOn(tokens, ground),
    size: 14,
  }
  const heroArea = isWide(stage)
    ? { x: 8, y: 1, w: 11, h: Math.floor(stage.h) - 1 }
    : { ...safe, h: Math.round(safe.h * 0.5) }
  const words = isWide(stage) ? { ...safe, w: 8 - safe.x } : inset(safe, 0, Math.round(safe.h * 0.7), 0, 0)
  // On a tall stage the mark sits at the right of the same rows as the copy, which is limited to
  // 11 cells for that reason.
  const mark = signed(design, isWide(stage) ? words : { ...words, x: 12, w: 7 }, ground, {
    align: isWide(stage) ? 'left' : 'right',
  })
  const size = isWide(stage) ? Math.floor(stage.h) - 2 : Math.min(12, Math.round(safe.h * 0.5))
  // The tall object ends where the copy begins: with a safe area from 2 to 22, a size of 10 gives
  // y 6 to 16. The negative inset then enlarges a cutout by 18 percent on each side, from 10 to
  // 13.6, about the same centre.
  const object = inset(
    isWide(stage)
      ? { x: 11, y: 2, w: size, h: size }
      : { x: 7, y: safe.y + Math.round(safe.h * 0.7) - size, w: size, h: size },
    pictures[0].isCutout ? -size * 0.18 : 0,
  )
  return {
    background: ground,
    layers: [
      ...texts(design, heroArea, [hero], { align: isWide(stage) ? 'right' : 'left' }),
      photo(stage, pictures[0], object, {
        shape: 'circle',
        shadow: { color: 'ink/40', blur: 0.04, y: 0.02 },
      }),
      ...beside(design, pictures, object),
      ...texts(
        design,
        isWide(stage) ? mark.rest : { ...words, w: 11 },
        [headline(design, ink, 2.2), line(design, ink)],
        { at: isWide(stage) ? 'top' : 'bottom' },
      ),
      ...mark.layers,
    ],
  }
}

/** An object on the line where two grounds meet. */
const objectOnLine: Structure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'dominant', 'supporting')
  const ink = readableOn(tokens, ground)
  const { safe } = stage
  // The horizon has to be known before signed can be called, so the mark's height is worked out in
  // advance. An aspect of 3 gives a width of 5 and 5 / 3, so 2 rows; a written name takes one.
  const markRows = design.mark ? Math.ceil(markWidth(design.mark) / design.mark) : 1
  // The floor must stay high enough for the mark to fit on it. With h 24, a safe area ending at 22
  // and 2 rows, both limits give 19, and the mark gets exactly rows 20 to 22.
  const horizon = isWide(stage)
    ? Math.floor(stage.h) - 1
    : Math.min(Math.round(stage.h * 0.78), safe.y + safe.h - markRows - 1)
  // Tokens too close to the ground are left out, or the line on which the object stands would
  // hardly show.
  const floor = groundOf(
    tokens,
    ['secondary', 'supporting', 'accent', 'ink'].filter((token) => contrast(tokens, token, ground) > 1.25),
  )
  const size = isWide(stage) ? horizon - 1 : Math.min(13, Math.round(safe.h * 0.54))
  // There is air around an object without its background.
  const air = pictures[0].isCutout ? size * 0.2 : 0
  // The extra 0.4 puts the foot slightly below the horizon, so the object stands on the floor
  // instead of touching its edge.
  const object = { x: isWide(stage) ? 18 - size : 6, y: horizon - size + 0.4, w: size, h: size }
  const beforeObject = { ...safe, w: object.x - safe.x - 1, h: horizon - safe.y }
  // The signature lies above the horizon on a wide stage and below it on a tall one, so the ground
  // passed along has to change with it to keep the colour readable.
  const mark = isWide(stage)
    ? signed(design, inset(beforeObject, 0, 0, 0, 1), ground)
    : signed(design, { ...safe, y: horizon + 1, h: safe.y + safe.h - horizon - 1, w: 9 }, floor)
  const words = isWide(stage) ? mark.rest : { ...safe, h: Math.max(5, Math.floor(object.y) - safe.y) }
  return {
    background: ground,
    layers: [
      form(stage, 'floor', 'rect', { x: 0, y: horizon, w: 20, h: stage.h - horizon }, floor),
      photo(stage, pictures[0], inset(object, -air), {
        shape: 'arch',
        shadow: { color: 'ink/35', blur: 0.03, y: 0.01 },
      }),
      ...beside(design, pictures, object),
      ...texts(design, words, [headline(design, ink, 4), line(design, ink)]),
      ...mark.layers,
    ],
  }
}

/** Enormous type, and a strip of picture that its letters touch. */
const oversizedType: Structure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = groundFor(design, 'ink', 'secondary', 'dominant')
  const { safe } = stage
  // The headline's colour is chosen from accent and paper alone, while the smaller copy is always
  // paper.
  const color = popOn(tokens, ground, 4.5, ['accent', 'paper'])
  // The rounded height is subtracted from h, so the strip ends exactly at the canvas edge even
  // when h isn't whole.
  const strip = isWide(stage)
    ? { x: 14, y: 0, w: 6, h: stage.h }
    : { x: 0, y: stage.h - Math.round(stage.h * 0.34), w: 20, h: Math.round(stage.h * 0.34) }
  // No row is kept free above the tall strip. Together with the setting at the bottom and the
  // headline as the last run, this brings the letters down to the picture.
  const words = isWide(stage) ? { ...safe, w: 13 - safe.x } : { ...safe, h: Math.floor(strip.y) - safe.y }
  const mark = signed(design, words, ground, { at: 'top' })
  const width = strip.w / pictures.length
  return {
    background: ground,
    layers: [
      ...pictures.map((picture, index) =>
        photo(stage, picture, { ...strip, x: strip.x + width * index, w: width }),
      ),
      ...texts(
        design,
        mark.rest,
        [
          isWide(stage) ? facts(design, 'paper') : line(design, 'paper'),
          headline(design, color, 6, { weight: 800, leading: 0.94, tracking: -0.04 }),
        ],
        { at: 'bottom' },
      ),
      ...mark.layers,
    ],
  }
}

/** A plane in the accent is the loudest thing on the post. */
const accentPlane: Structure = (design, pictures) => {
  const { stage, tokens } = design
  const ground = 'paper'
  // With a single name the rotation in groundFor has no effect. All copy stands on this plane and
  // not on the paper, so ink and mark are matched to it.
  const plane = groundFor(design, 'accent')
  const ink = readableOn(tokens, plane)
  const { safe } = stage
  const area = isWide(stage)
    ? { x: 0, y: 0, w: 11, h: stage.h }
    : { x: 0, y: Math.round(stage.h * 0.42), w: 15, h: stage.h - Math.round(stage.h * 0.42) }
  // The window overlaps the plane and ties the two together: by one column on a wide stage, and by
  // rows 10 to 13 on a tall one with h 24 and safe.y 2.
  const window = isWide(stage)
    ? { x: 10, y: 1, w: 9, h: Math.floor(stage.h) - 2 }
    : { x: 4, y: Math.max(1, safe.y - 2), w: 15, h: Math.round(stage.h * 0.5) }
  // The tall copy begins one row under the window and ends at x 14, inside the plane that ends at
  // 15. Wider copy would run onto the paper, for which its colour wasn't chosen.
  const words = isWide(stage)
    ? { ...safe, w: 9 - safe.x }
    : {
        x: 1,
        y: Math.round(window.y + window.h) + 1,
        w: 13,
        h: safe.y + safe.h - Math.round(window.y + window.h) - 1,
      }
  const mark = signed(design, words, plane)
  // Three pictures in a window of 15 get 5 cells each. All but the last give up 0.3 for a gap, so
  // the row still ends at the window's edge.
  const share = window.w / Math.min(pictures.length, 4)
  return {
    background: ground,
    layers: [
      form(stage, 'plane', 'rect', area, plane),
      ...pictures.map((picture, index) =>
        photo(stage, picture, {
          ...window,
          x: window.x + share * index,
          w: share - (index < pictures.length - 1 ? 0.3 : 0),
        }),
      ),
      ...texts(design, mark.rest, [
        headline(design, ink, 3),
        // An accent is often too loud for small copy.
        contrast(tokens, ink, plane) >= 4.5 ? line(design, ink) : facts(design, ink, 1.1),
      ]),
      ...mark.layers,
    ],
  }
}

/** Information first, like a ticket: fields, a dashed line, one large word. */
const ticket: Structure = (design, pictures) => {
  const { stage, tokens } = design
  // This colour shows around the card and again in the dots of the tear, which makes them look
  // like holes through the card.
  const ground = groundFor(design, 'accent', 'secondary', 'dominant')
  const card = 'paper'
  const ink = readableOn(tokens, card)
  const { safe } = stage
  const area = isWide(stage)
    ? { x: 1, y: 1, w: 18, h: Math.floor(stage.h) - 2 }
    : { x: 2, y: safe.y + 1, w: 16, h: safe.h - 2 }
  const stub = isWide(stage) ? { ...area, x: 13, w: 6 } : { ...area, h: Math.round(area.h * 0.4) }
  // Body and stub divide the card without overlap: at x 13 on a wide stage, at the stub's lower
  // edge on a tall one.
  const body = isWide(stage) ? { ...area, w: 12 } : inset(area, 0, stub.h, 0, 0)
  const inner = common(inset(body, 1), safe)
  const mark = signed(design, inner, card)
  // The tear takes the one cell of the body next to the stub. Copy stays clear of it because inner
  // is inset by that same cell.
  const tear = isWide(stage)
    ? { x: stub.x - 1, y: area.y, w: 1, h: area.h }
    : { x: area.x, y: stub.y + stub.h, w: area.w, h: 1 }
  const share = stub.w / pictures.length
  // The call to action appears on tall stages only, in the last two rows of the body and 6 cells
  // in, beside the mark. A wide stage passes no runs there, so its empty area is never filled.
  return {
    background: ground,
    layers: [
      form(stage, 'card', 'rect', area, card, { radius: 0.04 }),
      ...pictures.map((picture, index) =>
        photo(stage, picture, inset({ ...stub, x: stub.x + share * index, w: share }, 0.6), { radius: 0.03 }),
      ),
      {
        id: 'perforation',
        type: 'pattern',
        pattern: 'dots',
        color: ground,
        scale: 0.05,
        angle: 0,
        radius: 0,
        frame: frameOf(stage, tear),
      },
      ...texts(
        design,
        mark.rest,
        isWide(stage)
          ? [headline(design, ink, 3), facts(design, ink)]
          : [label(design, ink), headline(design, ink, 3), line(design, ink)],
      ),
      ...mark.layers,
      ...texts(
        design,
        isWide(stage)
          ? { x: 0, y: 0, w: 0, h: 0 }
          : { ...inner, x: inner.x + 6, w: inner.w - 6, y: inner.y + inner.h - 2, h: 2 },
        isWide(stage) ? [] : [cta(design, card)],
        { align: 'right' },
      ),
    ],
  }
}

/**
 * A structure can be reached from outside through this table alone, so a new one has to be added
 * here. Keys are plain strings, which means that a misspelled name passes the type check and gives
 * undefined at run time.
 */
export const PICTURE_STRUCTURES: Readonly<Record<string, Structure>> = {
  'number-hero': numberHero,
  'object-on-line': objectOnLine,
  'shape-window': shapeWindow,
  'sticker-stack': stickerStack,
  'full-bleed': fullBleed,
  band,
  'held-panel': heldPanel,
  'hard-split': hardSplit,
  axis,
  'object-stage': objectStage,
  'cut-shape': cutShape,
  'corner-anchored': cornerAnchored,
  'stacked-symmetry': stackedSymmetry,
  'accent-plane': accentPlane,
  'oversized-type': oversizedType,
  ticket,
}
