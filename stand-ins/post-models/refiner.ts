/*
 * Answers a prompt about an existing post with JSON for the changed post. The instruction, layout
 * and colour tokens are read from the prompt text once and handed on as one `Refined`. The rules
 * in `CHANGES` are then tried from the top, and the first whose pattern matches and whose `make`
 * returns something wins. Its partial answer is laid over the present layout, and `readable`
 * recolours texts and logos that the change has left with low contrast. Layers are copied and
 * never altered in place, so they can be found by identity.
 */
import { nearestHex } from '#shared/colors.ts'
import {
  estimateSocialTextBox,
  socialBoxArea,
  socialBoxOverlap,
  socialPaintedBox,
} from '#shared/social/social-boxes.ts'
import { socialCanvasOf } from '#shared/social/social-canvas.ts'
import { lintSocialTemplate } from '#shared/social/social-lint.ts'
import type { SocialLayer, SocialTemplate, SocialTextLayer } from '#shared/social/social-template.ts'
import { COLOR_WORDS } from '../brand-models/color-names.ts'
import { speaksPolish } from '../brand-models/known-brand.ts'
import type { Bilingual } from '../brand-models/strategist.ts'
import { readCopy, readPost, readPresentLayout } from './known-post.ts'
import { quotationsIn } from './post-copy.ts'
import { currentStructure, layOutAnew, readable } from './relaying.ts'
import { popOn, readTokens, type Tokens } from './tokens.ts'
import { VIBES } from './vibes.ts'

/** What an instruction is about, and what the refiner makes of it. */
interface Change {
  /**
   * Must stay without the `g` flag: these patterns are shared between calls, and `test` would then
   * resume where the last match ended.
   */
  words: RegExp
  /**
   * Used unless `make` returns a reply of its own.
   */
  reply: Bilingual
  /** Null when it can't be done here. */
  make: (post: Refined) => Partial<Answer> | null
}

interface Refined {
  /**
   * The whole prompt, kept because `readPost` and the search for new pictures need more than the
   * instruction.
   */
  user: string
  instruction: string
  layout: SocialTemplate
  tokens: Tokens
}

/**
 * What a change may set. Whatever `make` leaves out is taken from the present layout.
 */
type Answer = Pick<SocialTemplate, 'background' | 'layers'> & {
  vibe: string
  cutoutSlots: number[]
  reply: string
}

/** One change to a post, one that can be seen. The first that the instruction speaks of is made. */
export function replyAsPostRefiner(user: string): string {
  // Runs to the blank line before REFINE SCOPE, or to the end of the prompt. Without the heading
  // the instruction is empty.
  const instruction =
    /INSTRUCTION FROM THE USER:\n([^]*?)(?:\n\nREFINE SCOPE|$(?![^]))/.exec(user)?.[1]?.trim() ?? ''
  const layout = readPresentLayout(user)
  const post: Refined = { user, instruction, layout, tokens: readTokens(user) }
  const language = speaksPolish(instruction) ? 'pl' : 'en'
  for (const { words, reply, make } of CHANGES) {
    const changed = words.test(instruction) ? make(post) : null
    // Null passes the instruction on to the next rule, so a rule can match by its words and still
    // decline.
    if (!changed) continue
    const { name, vibe, background, layoutGrid, backgroundGradient, grain, vignette, layers } = layout
    // `changed` is spread last so that its background, layers, vibe, slots and reply win over the
    // defaults before it.
    const answer = { background, layers, cutoutSlots: [], vibe, reply: reply[language], ...changed }
    return JSON.stringify({
      plan: instruction,
      name,
      layoutGrid,
      ...(backgroundGradient && !changed.background && { backgroundGradient }),
      ...(grain && { grain }),
      ...(vignette && { vignette }),
      ...answer,
      layers: readable({ ...layout, background: answer.background, layers: answer.layers }, post.tokens),
    })
  }
  // Reached only with an empty instruction: the last rule matches any other, and `recolor` never
  // declines.
  return '{}'
}

/**
 * Order decides. A supplied picture is tried against any instruction, and `useNewPicture` declines
 * when there is none. Quotations come before removal, so that new words such as "No sugar" are
 * written and not read as a wish to remove something. The last rule takes what is left.
 */
const CHANGES: readonly Change[] = [
  {
    words: /background|isolat|cut.?out|\btł[aoe]\b|wytnij/i,
    reply: {
      en: 'The object now stands free on the colour of the post.',
      pl: 'Przedmiot stoi teraz wolno na kolorze posta.',
    },
    // The word "background" alone may be about colour. "Remove the background" cuts the picture
    // out, while "make the background blue" is declined here and ends at `recolor`.
    make: ({ instruction, layout }) =>
      /remov|without|isolat|cut|usuń|bez|wytnij/i.test(instruction) ? cutOut(layout) : null,
  },
  {
    words: /./,
    reply: { en: 'Your picture is in the post.', pl: 'Twoje zdjęcie jest już w poście.' },
    make: useNewPicture,
  },
  {
    words: /["“„«]/,
    reply: {
      en: 'The new words are in, set to fill their place.',
      pl: 'Nowy tekst jest na miejscu i wypełnia je w całości.',
    },
    make: rewrite,
  },
  {
    words: /remov|delet|without|get rid|\bno\b|usuń|\bbez\b|skasuj/i,
    reply: {
      en: 'It is gone. Everything else stays where it was.',
      pl: 'Nie ma już tego. Reszta została na miejscu.',
    },
    make: remove,
  },
  {
    words: /layout|arrang|structure|different|another|układ|inacz|inny|inna/i,
    reply: { en: 'The same post, arranged in another way.', pl: 'Ten sam post, ułożony inaczej.' },
    make: rearrange,
  },
  {
    words: /bigger|larger|big\b|huge|louder|więk|duż|głośn/i,
    reply: { en: 'It is as large as the post allows.', pl: 'Jest tak duże, jak pozwala post.' },
    // Largest first, since `scale` takes the first factor that fits: a size of 0.1 is tried as
    // 0.15, 0.135, 0.12 and 0.11.
    make: (post) => scale(post, [1.5, 1.35, 1.2, 1.1]),
  },
  {
    words: /smaller|quieter|\bmniej|ciszej|drobn/i,
    reply: {
      en: 'It is quieter now and leaves room around it.',
      pl: 'Jest teraz cichsze i zostawia wokół siebie miejsce.',
    },
    make: (post) => scale(post, [0.7]),
  },
  {
    words: /./,
    reply: {
      en: 'The post stands on another colour of your palette.',
      pl: 'Post stoi na innym kolorze z Twojej palety.',
    },
    make: recolor,
  },
]

function firstPicture(layers: readonly SocialLayer[]) {
  return layers.find((layer) => layer.type === 'image' && !layer.hidden)
}

function cutOut({ layers }: SocialTemplate): Partial<Answer> | null {
  const hero = firstPicture(layers)
  // Without a visible picture, "remove the background" goes on to `remove`, which answers that
  // there is no such thing.
  if (hero?.type !== 'image') return null
  // Drops what crops or colours the picture, so that the object shows whole and in its own
  // colours.
  const { tint: _tint, zoom: _zoom, focus: _focus, radius: _radius, ...bare } = hero
  const free = {
    ...bare,
    fit: 'contain' as const,
    shape: 'rect' as const,
    shadow: { color: 'ink/40', blur: 0.04, y: 0.025 },
  }
  // Nothing is cut out here; the slot number is only passed on in the answer.
  return { cutoutSlots: [hero.slot], layers: layers.map((layer) => (layer === hero ? free : layer)) }
}

/** In place of the picture that is there, or as one more. */
function useNewPicture({ user, instruction, layout: { layers } }: Refined): Partial<Answer> | null {
  const slots = [...user.matchAll(/^ {2}NEW PICTURE SUPPLIED BY THE USER — slot (\d+)/gm)].map(([, slot]) =>
    Number(slot),
  )
  const [first] = slots
  // Compares with undefined because slot 0 is a valid match and would fail a plain truth test.
  if (first === undefined) return null
  const pictures = layers.filter((layer) => layer.type === 'image' && !layer.hidden)
  // "Replace picture 2" means the second visible picture in layer order. No number means the
  // first, and so does one that is out of range.
  const number = Number(/\d+/.exec(instruction)?.[0] ?? 1)
  const hero = pictures[number - 1] ?? pictures[0]
  if (hero && !/\badd|\bdodaj|\bdołóż/i.test(instruction)) {
    return { layers: layers.map((layer) => (layer === hero ? { ...hero, slot: first } : layer)) }
  }
  // Stands in the top right corner, 0.06 from both edges (0.62 + 0.32 = 0.94). `OWN_IDS` in
  // relaying.ts doesn't list this id, so `layOutAnew` leaves the layer in place as long as the
  // structure stays.
  const added: SocialLayer = {
    id: 'added-picture',
    type: 'image',
    slot: first,
    fit: 'cover',
    frame: { x: 0.62, y: 0.06, w: 0.32, h: 0.26 },
    shadow: { color: 'ink/35', blur: 0.03, y: 0.012 },
  }
  return { layers: [...layers, added] }
}

/** Which text the instruction means, by the names that people have for them. */
function wantedText(instruction: string): 'line' | 'cta' | 'label' | 'headline' {
  // The first match wins: "the small button" is the cta, but "the small label" is the line,
  // because "small" is tested before "label".
  if (/button|cta|call to action|przycisk/i.test(instruction)) return 'cta'
  if (/subtitle|second line|small|body|podtytuł|drug/i.test(instruction)) return 'line'
  return /sticker|label|badge|naklejk|etykiet/i.test(instruction) ? 'label' : 'headline'
}

function rewrite({ user, instruction, layout }: Refined): Partial<Answer> | null {
  // The last quotation is the new text, as in: change "Old" to "New". A quotation mark that is
  // never closed yields none, and the rule declines.
  const text = quotationsIn(instruction).at(-1)
  if (!text) return null
  const wanted = wantedText(instruction)
  const ids = { headline: ['headline'], line: ['line'], cta: ['cta'], label: ['label', 'sticker-text'] }[
    wanted
  ]
  // The headline is also known by its role, for layouts that use other ids.
  const isMeant = (layer: SocialTextLayer) =>
    ids.includes(layer.id) || (wanted === 'headline' && layer.role === 'headline')
  const layers = layout.layers.map((layer) =>
    layer.type === 'text' && isMeant(layer) ? { ...layer, text } : layer,
  )
  // The text goes in twice. `layOutAnew` sizes the type for the words in `copy`, but keeps the
  // text of layers that are already there, apart from the line.
  const copy = { ...readCopy(layout), [wanted]: text }
  return { layers: layOutAnew(readPost(user), { ...layout, layers }, { copy }).layers }
}

/**
 * The first match wins here too. The headline has to stand before the line, because "headline"
 * contains "line", and `scale` falls back on the first entry.
 */
const THINGS: readonly [words: RegExp, isMeant: (layer: SocialLayer) => boolean][] = [
  [
    /headline|\btitle|\btext|\btype|nagłów|\btytuł|tekst|napis/i,
    (layer) => layer.type === 'text' && layer.role === 'headline',
  ],
  [/sticker|badge|naklejk/i, ({ id }) => id.startsWith('sticker')],
  [/button|cta|przycisk/i, (layer) => layer.type === 'text' && layer.role === 'cta'],
  [/logo|mark\b|znak/i, ({ type }) => type === 'logo'],
  [/picture|photo|image|zdjęci|obraz/i, ({ type }) => type === 'image'],
  [/line|subtitle|small|podtytuł|drobn/i, (layer) => layer.type === 'text' && layer.role === 'body'],
  [/label|etykiet/i, ({ id }) => id === 'label'],
]

function remove({ instruction, layout: { layers } }: Refined): Partial<Answer> {
  const isMeant = THINGS.find(([words]) => words.test(instruction))?.[1]
  const kept = isMeant ? layers.filter((layer) => !isMeant(layer)) : layers
  // A removal that would leave the post without any text isn't made. The layers then stay as they
  // are and only a reply goes back.
  if (kept.length < layers.length && kept.some(({ type }) => type === 'text')) return { layers: kept }
  return {
    reply: speaksPolish(instruction) ? 'Tego nie ma w tym poście.' : 'There is no such thing in this post.',
  }
}

/** The next structure that suits as many pictures. */
function rearrange({ user, layout }: Refined): Partial<Answer> {
  const pictures = layout.layers.filter(({ type }) => type === 'image').length
  // Indexed by the number of pictures: none, one or two. Three or more fall through to the sets.
  const keys = [
    ['type-poster', 'type-monolith', 'type-ledger', 'sticker-stack'],
    [
      'hard-split',
      'shape-window',
      'cut-shape',
      'corner-anchored',
      'accent-plane',
      'held-panel',
      'full-bleed',
    ],
    ['duo', 'band', 'accent-plane', 'held-panel'],
  ][pictures] ?? ['grid-set', 'collage']
  // Wraps around: with two pictures "duo" leads to "band", and "held-panel" back to "duo". A
  // structure that isn't listed has index -1 and so leads to the first.
  const structure = keys[(keys.indexOf(currentStructure(layout)) + 1) % keys.length] ?? 'hard-split'
  const { background, layers } = layOutAnew(readPost(user), layout, { structure })
  // The vibe has to change along with the structure, because `currentStructure` reads it first the
  // next time.
  return { background, layers, vibe: VIBES[structure] ?? '' }
}

/** As far as nothing gets in the way of anything. Type that can't grow speaks up in another colour. */
function scale(post: Refined, factors: readonly number[]): Partial<Answer> | null {
  const { instruction, layout, tokens } = post
  const isMeant = (THINGS.find(([words]) => words.test(instruction)) ?? THINGS[0])?.[1]
  const meant = layout.layers.filter((layer) => isMeant?.(layer))
  if (meant.length === 0) return null
  const colors = [...tokens].map(([role, hex]) => ({ role, hex }))
  const faults = (layers: SocialLayer[]) =>
    lintSocialTemplate({ ...layout, layers }, colors).filter(({ level }) => level !== 'note').length
  const tries = factors.map((factor) =>
    layout.layers.map((layer) => (meant.includes(layer) ? scaled(layer, factor) : layer)),
  )
  // Measured against the present post, not against perfection: faults that are there already don't
  // block a change, only additional ones do. A text that lies 0.10 on a picture may end at 0.13,
  // no further.
  const layers = tries.find(
    (changed) =>
      faults(changed) <= faults(layout.layers) &&
      onPictures({ ...layout, layers: changed }) <= onPictures(layout) + 0.03,
  )
  return layers ? { layers } : speakUp(post, meant)
}

/** How much of the texts lies on pictures, behind or before them. */
function onPictures(layout: SocialTemplate): number {
  const { ratio } = socialCanvasOf(layout)
  const pictures = layout.layers.flatMap((layer) =>
    layer.type === 'image' ? (socialPaintedBox(layer, ratio) ?? []) : [],
  )
  const shares = layout.layers.flatMap((layer) => {
    if (layer.type !== 'text') return []
    const box = estimateSocialTextBox(layer, ratio)
    // The share of the text that is covered: an overlap of 0.02 on a text of 0.10 gives 0.2. The
    // floor prevents a division by zero.
    return pictures.map((picture) => socialBoxOverlap(box, picture) / Math.max(1e-6, socialBoxArea(box)))
  })
  // The worst single pair counts, not the sum. The 0 covers a post without texts or pictures.
  return Math.max(0, ...shares)
}

function speakUp({ instruction, layout, tokens }: Refined, meant: readonly SocialLayer[]): Partial<Answer> {
  const color = popOn(tokens, layout.background, 3)
  const layers = layout.layers.map((layer) =>
    meant.includes(layer) && layer.type === 'text' ? { ...layer, color, weight: 900 } : layer,
  )
  const reply = speaksPolish(instruction)
    ? 'Większe zasłoniłoby obraz, więc mówi teraz głośniej kolorem i grubością.'
    : 'Any larger it would run into the picture, so it now speaks up in colour and weight.'
  return { layers, reply }
}

function scaled(layer: SocialLayer, factor: number): SocialLayer {
  const { x, y, w, h } = layer.frame
  if (layer.type === 'text') {
    // Text never gets narrower, and grows only until its right edge reaches 0.95: x 0.1 and w 0.6
    // at factor 1.5 give 0.85, not 0.9.
    const width = Math.max(w, Math.min(w * factor, 0.95 - x))
    return { ...layer, size: layer.size * factor, frame: { ...layer.frame, w: width } }
  }
  const height = h ?? 0
  // Moves the layer left when it would pass 0.95: x 0.62 and w 0.32 at factor 1.5 give a width of
  // 0.48 and a left edge of 0.47.
  const left = Math.max(0.05, Math.min(x, 0.95 - w * factor))
  const top = Math.max(0.04, Math.min(y, 0.96 - height * factor))
  return { ...layer, frame: { x: left, y: top, w: w * factor, h: height * factor } }
}

const MOODS: readonly [words: RegExp, ground: string][] = [
  [/dark|night|ciemn|noc/i, 'ink'],
  [/light|bright|white|jasn|biał/i, 'paper'],
  [/accent|akcent/i, 'accent'],
]

function recolor({ instruction, layout, tokens }: Refined): Partial<Answer> {
  const named = COLOR_WORDS.find(([words]) => words.test(instruction))?.[1]
  // A colour that is named becomes the nearest one in the palette, so the post never leaves its
  // own colours.
  const nearest = named && nearestHex(named, [...tokens.values()])
  const wanted =
    [...tokens].find(([, hex]) => hex === nearest)?.[0] ??
    MOODS.find(([words]) => words.test(instruction))?.[1] ??
    layout.background
  // Compares the colours and not the names, since two roles can share one hex and the change would
  // not be seen.
  const isNew = (token: string) => tokens.get(token) !== tokens.get(layout.background)
  const next = ['dominant', 'secondary', 'accent', 'supporting'].find(isNew) ?? 'ink'
  // Asking for the colour that is already there, or for none in particular, moves on to the next
  // role that differs.
  return { background: isNew(wanted) ? wanted : next }
}
