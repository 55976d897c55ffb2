/*
 * Builds a set of sample layouts for social posts: five on fixed themes, then the same
 * announcement once for each format. The builders return loose objects, and `samplePosts` sends
 * them through the sanitizer, which gives them their final type. Positions and sizes are fractions
 * rather than pixels, and colours go by role, with an optional opacity after a slash. Much of the
 * variety comes from the index of a layer or format, so the order of the shared lists affects how
 * the samples look.
 */
import { SOCIAL_FORMATS, type SocialFormat } from '#shared/social/social-formats.ts'
import type { SocialRenderLook } from '#shared/social/social-look.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { SOCIAL_PATTERNS, SOCIAL_SHAPES, type SocialTemplate } from '#shared/social/social-template.ts'

/** Made-up posts that together use everything a layout can hold, in every format. */

export const SAMPLE_LOOK: SocialRenderLook = {
  colors: [
    { hex: '#f3ead8', name: 'Oat', role: 'dominant' },
    { hex: '#17324d', name: 'Harbour', role: 'secondary' },
    { hex: '#e4572e', name: 'Buoy', role: 'accent' },
    { hex: '#8fb8a8', name: 'Reed', role: 'supporting' },
  ],
  displayFont: { family: 'Playfair Display', category: 'serif', source: 'google' },
  bodyFont: { family: 'DejaVu Sans', category: 'sans-serif', source: 'local' },
  brandName: 'Northlight Café',
  logoSvgFileName: null,
  logoVariants: null,
}

export interface SampleLogos {
  /** An SVG of the same brand in colours of its own. */
  colored?: string
}

/** `pictures` names media files that the layouts may show. */
export function samplePosts(logos: SampleLogos = {}): SocialTemplate[] {
  // The five themes come first and the formats after them, so a format's layout sits at its own
  // index plus five. `map` also hands `announcement` that index, which picks its picture and its
  // grain.
  return [shapes(), patterns(), photograph(), type(), marks(logos), ...SOCIAL_FORMATS.map(announcement)].map(
    (layout) => sanitizeSocialTemplate(layout, '', false),
  )
}

function shapes() {
  // Dealt out in turn by index modulo six. The first entry is empty and leaves a plain fill; the
  // shape at index 7 gets the second one, an outline in `secondary`.
  const strokes = [
    {},
    { filled: false, stroke: { color: 'secondary', width: 0.006 } },
    { filled: false, stroke: { color: 'accent', width: 0.01, dash: 'dotted' } },
    { stroke: { color: 'ink', width: 0.008, dash: 'dashed' } },
    {
      gradient: {
        type: 'linear',
        angle: 45,
        stops: [
          { color: 'accent', offset: 0 },
          { color: 'supporting', offset: 1 },
        ],
      },
    },
    {
      gradient: {
        type: 'radial',
        center: { x: 0.3, y: 0.2 },
        stops: [
          { color: 'paper', offset: 0 },
          { color: 'secondary/60', offset: 1 },
        ],
      },
    },
  ]
  // Three columns, with rows 0.24 apart: the shape at index 4 stands at x 0.36 and y 0.28. Heights
  // of 0.16 and 0.2 stay below that distance, so unrotated frames don't overlap. The stroke entry
  // is spread last and adds to the fill or, with `filled: false`, turns it off. For indexes other
  // than 8 the shadow expression is false, and spreading false adds nothing.
  return {
    id: 'sample-shapes',
    name: 'Shapes',
    background: 'dominant',
    layers: SOCIAL_SHAPES.map((shape, index) => ({
      type: 'shape',
      shape,
      fill: index % 2 ? 'secondary' : 'accent',
      frame: {
        x: 0.05 + (index % 3) * 0.31,
        y: 0.04 + Math.floor(index / 3) * 0.24,
        w: 0.28,
        h: index % 2 ? 0.2 : 0.16,
      },
      radius: 0.2,
      rotate: index === 7 ? 15 : 0,
      ...(index === 8 && { shadow: { color: 'ink/60', blur: 0.03, x: 0.01, y: 0.02 } }),
      ...strokes[index % strokes.length],
    })),
  }
}

function patterns() {
  // Two columns: the pattern at index 3 stands at x 0.51 and y 0.28. Index 6 begins the fourth row
  // alone, at y 0.76, and takes almost the full width. `scale` is read from a list of seven, so an
  // eighth pattern would get undefined there. Corners grow rounder along the list, from 0 to 0.48
  // at index 6. The dots at the end cover the whole canvas and blend with what is beneath.
  return {
    id: 'sample-patterns',
    name: 'Patterns',
    background: 'secondary',
    backgroundGradient: {
      type: 'linear',
      angle: 135,
      stops: [
        { color: 'secondary', offset: 0 },
        { color: 'ink', offset: 1 },
      ],
    },
    layers: [
      ...SOCIAL_PATTERNS.map((pattern, index) => ({
        type: 'pattern',
        pattern,
        color: index % 2 ? 'accent' : 'paper',
        ...(index % 3 === 0 && { background: 'supporting' }),
        frame: {
          x: 0.05 + (index % 2) * 0.46,
          y: 0.04 + Math.floor(index / 2) * 0.24,
          w: index === 6 ? 0.9 : 0.44,
          h: 0.22,
        },
        scale: [0.05, 0.08, 0.06, 0.04, 0.1, 0.07, 0.09][index],
        angle: index % 2 ? 30 : 0,
        radius: index * 0.08,
      })),
      {
        type: 'pattern',
        pattern: 'dots',
        color: 'dominant/30',
        frame: { x: 0, y: 0, w: 1, h: 1 },
        scale: 0.03,
        blend: 'overlay',
      },
    ],
  }
}

function photograph() {
  // The four pictures take slots 0 to 3 and try different treatments: zoom with focus and tint, a
  // circle with a shadow, a turned arch, and a radial fade. The multiplied, fading panel starts at
  // 0.62, just above the headline at 0.7, and so lies behind both texts. Text frames have no
  // height, unlike those of pictures and shapes.
  return {
    id: 'sample-photograph',
    name: 'Photograph',
    background: 'ink',
    grain: 0.35,
    vignette: { color: 'ink', strength: 0.7 },
    layers: [
      {
        type: 'image',
        slot: 0,
        frame: { x: 0, y: 0, w: 1, h: 1 },
        zoom: 1.3,
        focus: { x: 0.3, y: 0.6 },
        tint: { color: 'secondary', opacity: 0.25 },
      },
      {
        type: 'image',
        slot: 1,
        shape: 'circle',
        frame: { x: 0.06, y: 0.06, w: 0.4, h: 0.32 },
        shadow: { color: 'ink', blur: 0.03, y: 0.01 },
      },
      { type: 'image', slot: 2, shape: 'arch', frame: { x: 0.54, y: 0.06, w: 0.4, h: 0.4 }, rotate: 4 },
      {
        type: 'image',
        slot: 3,
        frame: { x: 0.06, y: 0.5, w: 0.5, h: 0.3 },
        fade: { type: 'radial', start: 0.4, end: 1 },
      },
      {
        type: 'shape',
        shape: 'rect',
        fill: 'accent',
        frame: { x: 0, y: 0.62, w: 1, h: 0.38 },
        blend: 'multiply',
        fade: { type: 'linear', angle: 0, start: 0.3, end: 1 },
      },
      {
        type: 'shape',
        shape: 'ellipse',
        fill: 'paper/70',
        frame: { x: 0.6, y: 0.55, w: 0.3, h: 0.24 },
        blur: 0.03,
      },
      {
        type: 'text',
        role: 'headline',
        text: 'Fresh from\nthe oven',
        font: 'display',
        size: 0.11,
        weight: 700,
        leading: 1,
        color: 'paper',
        frame: { x: 0.06, y: 0.7, w: 0.88 },
      },
      {
        type: 'text',
        role: 'cta',
        text: 'Every day from six',
        size: 0.03,
        fill: 'paper',
        color: 'ink',
        frame: { x: 0.06, y: 0.9, w: 0.88 },
      },
    ],
  }
}

function type() {
  // Spread first in the text layers below, so their own keys win: the headline replaces `role`,
  // and the outlined word replaces `color` with a fully transparent one that leaves just its
  // stroke.
  const text = { type: 'text', color: 'ink', role: 'body' }
  // The two layers with `fit: 'width'` state no size, while the others do. The three pills differ
  // in alignment and stand at y 0.7, 0.78 and 0.86; the middle one has a fill of its own. One
  // paragraph holds Polish letters and runs of blanks in a narrow frame, so it has to wrap.
  return {
    id: 'sample-type',
    name: 'Type',
    background: 'paper',
    format: 'square',
    layers: [
      {
        ...text,
        role: 'headline',
        text: 'Wide as the frame',
        font: 'display',
        weight: 700,
        fit: 'width',
        frame: { x: 0.05, y: 0.04, w: 0.9 },
      },
      {
        ...text,
        text: 'OUTLINED',
        font: 'display',
        size: 0.13,
        weight: 700,
        color: 'paper/0',
        stroke: { color: 'accent', width: 0.004 },
        frame: { x: 0.05, y: 0.2, w: 0.9 },
      },
      {
        ...text,
        text: 'S P A C E D',
        size: 0.035,
        tracking: 0.3,
        align: 'center',
        frame: { x: 0.05, y: 0.38, w: 0.9 },
      },
      {
        ...text,
        text: 'Zażółć gęślą jaźń, a paragraph of several words that has to break somewhere, with   many   blanks.',
        size: 0.032,
        leading: 1.5,
        italic: true,
        frame: { x: 0.05, y: 0.46, w: 0.42 },
      },
      {
        ...text,
        text: 'To the right\nin two lines',
        size: 0.045,
        weight: 600,
        align: 'right',
        shadow: { color: 'accent', blur: 0, x: 0.004, y: 0.004 },
        frame: { x: 0.52, y: 0.46, w: 0.43 },
      },
      ...(['left', 'center', 'right'] as const).map((align, index) => ({
        ...text,
        role: 'cta',
        text: `A pill ${align}`,
        size: 0.03,
        weight: 600,
        fill: index === 1 ? 'secondary' : 'accent',
        color: 'paper',
        align,
        frame: { x: 0.05, y: 0.7 + index * 0.08, w: 0.9 },
      })),
      {
        ...text,
        text: 'Fitted pill',
        fill: 'supporting',
        fit: 'width',
        rotate: -8,
        frame: { x: 0.5, y: 0.6, w: 0.45 },
      },
    ],
  }
}

function marks({ colored }: SampleLogos) {
  // Six grounds, matched by index with the variants below and with the list of logo colours
  // further down. An entry added to one list needs a partner in the others.
  const grounds = ['paper', 'secondary', 'accent', 'ink', 'supporting', 'dominant']
  // The last one is the caller's own SVG, and undefined when none was passed, just like the first
  // two.
  const variants = [undefined, undefined, 'mono', 'negative', 'original', colored]
  return {
    id: 'sample-marks',
    name: 'Logos',
    background: 'paper',
    layers: grounds.flatMap((fill, index) => {
      // Tiles of half the width and a third of the height fill the canvas in two columns and three
      // rows. Index 3 starts at x 0.5 and y 1/3, and its logo is set in by 0.05 on both axes.
      const frame = { x: (index % 2) * 0.5, y: Math.floor(index / 2) / 3, w: 0.5, h: 1 / 3 }
      return [
        { type: 'shape', fill, frame },
        {
          type: 'logo',
          color: ['ink', 'paper', 'paper/60', 'ink', 'supporting', 'accent'][index],
          variant: variants[index],
          align: (['left', 'center', 'right'] as const)[index % 3],
          frame: { x: frame.x + 0.05, y: frame.y + 0.05, w: 0.4, h: 0.2 },
        },
      ]
    }),
  }
}

/** The same message in any shape of canvas. */
function announcement({ id, w, h }: SocialFormat, index: number) {
  const wide = w / h
  // Strictly more than three times as wide as high: 1500 by 500 still gets the ordinary layout,
  // while 1600 by 400 is a banner. For that banner the unit below is 0.25, which makes the
  // headline 0.38 × 0.25 = 0.095; square and upright canvases have a unit of 1.
  const banner = wide > 3
  // Texts keep their share of the shorter side.
  const unit = Math.min(1, h / w)
  // Leaves out size and frame, because the two layouts set them differently: a banner gives a
  // fixed size, and the others fit the text to the width of its frame.
  const headline = {
    type: 'text',
    role: 'headline',
    text: 'Harbour market',
    font: 'display',
    weight: 700,
    leading: 1,
    color: 'ink',
  }
  // The index gives each format its own picture slot, and adds grain to the first format and every
  // third one after it. The burst's frame makes up for the canvas shape so that it stays square:
  // on 1600 by 400 it is 0.2 of the width and 0.8 of the height, 320 pixels both ways. The fitted
  // headline's frame shrinks below 0.86 once the canvas is wider than about 2.56 to 1, which keeps
  // its letters from growing too tall. The small text never goes below 0.012, however flat the
  // canvas.
  return {
    id: `sample-${id}`,
    name: id,
    format: id,
    background: 'dominant',
    ...(index % 3 === 0 && { grain: 0.2 }),
    layers: [
      banner
        ? {
            type: 'image',
            slot: index,
            frame: { x: 0, y: 0, w: 0.3, h: 1 },
            fade: { type: 'linear', angle: 90, start: 0.6, end: 1 },
          }
        : { type: 'image', slot: index, frame: { x: 0, y: 0, w: 1, h: 0.55 } },
      {
        type: 'shape',
        shape: 'burst',
        fill: 'accent',
        rotate: 12,
        frame: banner
          ? { x: 0.86, y: 0.1, w: 0.8 * unit, h: 0.8 }
          : { x: 0.7, y: 0.42, w: 0.24, h: 0.24 * wide },
      },
      banner
        ? { ...headline, size: 0.38 * unit, frame: { x: 0.32, y: 0.14, w: 0.5 } }
        : { ...headline, fit: 'width', frame: { x: 0.07, y: 0.62, w: Math.min(0.86, 2.2 * unit) } },
      {
        type: 'text',
        text: 'Saturday at eight, quay four',
        size: Math.max(0.012, (banner ? 0.2 : 0.05) * unit),
        color: 'secondary',
        frame: banner ? { x: 0.32, y: 0.6, w: 0.5 } : { x: 0.07, y: 0.84, w: 0.86 },
      },
      {
        type: 'logo',
        color: 'ink',
        align: 'right',
        frame: banner ? { x: 0.7, y: 0.2, w: 0.12, h: 0.6 } : { x: 0.73, y: 0.05, w: 0.2, h: 0.1 },
      },
    ],
  }
}
