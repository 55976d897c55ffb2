/*
 * Builds a brand from one message: a palette, the texts that describe it and three typefaces,
 * returned as a JSON string. The palette is chosen first, because its colour names are worked into
 * the description and the summary. The functions that write these parts are exported, and a
 * refinement runs them again with a changed palette, mode or light. A separate reply condenses the
 * brand into one English paragraph for pictures, and reads the brand anew from its own message.
 */
import { perceivedLuminance } from '#shared/colors.ts'
import { nameColors } from './color-names.ts'
import { type KnownBrand, lowerFirst, readBrand } from './known-brand.ts'

/**
 * The order matters: a role's position here is also its place in each palette of the look, and the
 * texts take their ground, answer and accent from the first three colours.
 */
const ROLES = ['dominant', 'secondary', 'accent', 'supporting']
/** What the owner calls the roles of a palette. */
const WISHES: Record<string, string> = {
  base: 'dominant',
  primary: 'secondary',
  accent: 'accent',
  supporting: 'supporting',
}

export interface ReplyColor {
  hex: string
  name: string
  role: string
}

export function replyAsBrandStrategist(user: string): string {
  const brand = readBrand(user)
  const colors = choosePalette(user, brand)
  // Two media are recognised by name, and whatever else the line says counts as photographic.
  const mode = /^Imagery medium: (photo-led|illustration-led)/m.exec(user)?.[1] ?? 'photographic'
  return JSON.stringify({
    language: brand.language === 'pl' ? 'Polski' : 'English',
    brandContext: writeContext(brand),
    colors,
    description: writeDirection(brand, colors, mode),
    brandSummary: writeSummary(brand, colors),
    fonts: fontOptions(/^Typography preference: (\w+)/m.exec(user)?.[1]?.toLowerCase() ?? '', brand),
  })
}

/** For image models, which read nothing else of the brief. */
function writeContext({ name, industry, audience, language, trade }: KnownBrand): string {
  const business = `${name} is ${industry ? `a business in this field: ${lowerFirst(industry)}` : 'a small business'}, and its world is ${trade.trace.en}.`
  return audience && language === 'en' ? `${business} It works for ${lowerFirst(audience)}.` : business
}

/** The colours that the owner fixed stay as they are; the rest comes from the next palette that nobody turned down. */
function choosePalette(user: string, { name, language, look: { palettes } }: KnownBrand): ReplyColor[] {
  // Neighbours of one trade don't begin with the same colours.
  const first = name.length
  // Counts the lines that begin, without any space in front, with a number, a full stop and a hex
  // sign. Each one moves the start a palette further: with three palettes, a name of five letters
  // and one such line, the search begins at (5 + 1) % 3 = 0.
  const turnedDown = user.match(/^\d+\. #/gm)?.length ?? 0
  const fixed = new Map<string, string>()
  const surplus: string[] = []
  const asked = /^Colors the user asked for.*$/m.exec(user)?.[0] ?? ''
  for (const [, hex = '', wish = ''] of asked.matchAll(/(#[\da-f]{6}) \(([^)]*)\)/gi)) {
    // The first colour for a role holds it. Of two marked “base”, the first becomes dominant and
    // the second goes to the surplus, as does a colour whose wish isn't in WISHES.
    const role = WISHES[wish]
    if (role && !fixed.has(role)) fixed.set(role, hex)
    else surplus.push(hex)
  }
  const dominant = fixed.get('dominant')
  const isDark = dominant !== undefined && perceivedLuminance(dominant) < 0.45
  const open = (index: number) => {
    // On a dark ground the light colour answers.
    const place = isDark && index === 1 ? 0 : index
    const offered = palettes.map(
      (_, round) => palettes[(first + turnedDown + round) % palettes.length]?.[place],
    )
    // Prefers a colour that the message doesn't mention, which passes over the ones listed there
    // as well as those already fixed. If all are mentioned, the first candidate is used after all.
    // The message is lowercased because a hex in it may have capitals, so the palettes need
    // lowercase ones to be compared with it.
    return offered.find((hex) => hex && !user.toLowerCase().includes(hex)) ?? offered[0] ?? '#808080'
  }
  // The four roles come first and in order. The surplus lies beyond the end of ROLES and so gets
  // the role “additional”.
  const hexes = [...ROLES.map((role, index) => fixed.get(role) ?? open(index)), ...surplus]
  const names = nameColors(hexes, language)
  return hexes.map((hex, index) => ({ hex, name: names[index] ?? hex, role: ROLES[index] ?? 'additional' }))
}

/** The direction that the owner reads and that all pictures follow. */
export function writeDirection(
  { language, trade, look }: KnownBrand,
  colors: readonly ReplyColor[],
  mode: string,
  light: Bilingual = look.light,
): string {
  const [ground, answer, accent] = colors.map(({ name }) => name)
  if (language === 'pl') {
    // These keys, and the same ones in the English version, must cover each mode that callers
    // pass: the cast hides a missing one from the type check, and the text would begin with
    // “undefined”.
    const medium = {
      'illustration-led': `Rysunki z kilku dużych form i jednej równej linii, w ${light.pl}. Ich światem są ${trade.trace.pl}.`,
      'photo-led': `Zdjęcia z bliska, w ${light.pl}, na których jedna rysowana linia podejmuje to, co widać. Ich światem są ${trade.trace.pl}.`,
      photographic: `Zdjęcia z bliska, w ${light.pl}, z głębokim, ale czytelnym cieniem. Ich światem są ${trade.trace.pl}.`,
    }
    return `${medium[mode as keyof typeof medium]} „${ground}” leży na dużych, spokojnych płaszczyznach, „${answer}” odpowiada w tkaninie, papierze i farbie, a „${accent}” pojawia się raz w kadrze, nie większy niż dłoń. Ludzie są w środku gestu i nikt nie pozuje.`
  }
  const medium = {
    'illustration-led': `Drawings of a few generous shapes and one even line, in ${light.en}. Their world is ${trade.trace.en}.`,
    'photo-led': `Photographs from close by, in ${light.en}, on which one drawn line takes up what is there. Their world is ${trade.trace.en}.`,
    photographic: `Photographs from close by, in ${light.en}, with shadows that are deep and still open. Their world is ${trade.trace.en}.`,
  }
  return `${medium[mode as keyof typeof medium]} ${ground} lies on large calm surfaces, ${answer} answers it in cloth, paper and paint, and ${accent} appears once in a frame, no larger than a hand. People are in the middle of a gesture, and nobody poses.`
}

export interface Bilingual {
  en: string
  pl: string
}

/** The one paragraph that goes with every picture. */
export function replyWithEssence(user: string): string {
  const { trade, look } = readBrand(user)
  // Without a match the mode is one that the record lacks, which selects the photographic wording
  // in the return.
  const [, mode = ''] = /^Imagery medium: (photo-led|illustration-led)/m.exec(user) ?? []
  const medium: Record<string, string> = {
    'illustration-led':
      'Drawings of a few generous shapes, one even line for what moves, flat fills with exact edges, two planes without perspective',
    'photo-led': `Photographs in ${look.light.en} on which one drawn line in a single ink takes up the edge of the subject and carries it on`,
  }
  return `${medium[mode] ?? `Photographs from close by in ${look.light.en}, deep shadows with open detail, fine grain`}, one dominant colour across large calm surfaces and the accent no larger than a hand, the feel of ${trade.trace.en}, one straight edge through every frame, unhurried people in the middle of a gesture.`
}

/** The business in its owner's words, its audience, and why the design suits it. */
export function writeSummary(
  { name, industry, brief, audience, language, trade }: KnownBrand,
  colors: readonly ReplyColor[],
): string {
  const [ground, , accent] = colors.map((color) => color.name)
  // The owner's own first sentence, if it is of a usable length. At least 20 characters must come
  // before the closing mark, so “We bake. Bread for the whole street.” is taken as one piece, and
  // the dot in “2.5” ends nothing because no space follows. If no end comes within the limit or
  // before a line break, a sentence is built from name and industry instead.
  const opening = /^.{20,220}?[.!?](?=\s|$)/.exec(brief)?.[0]
  if (language === 'pl') {
    return [
      opening ?? `${name}: ${industry || 'mała firma z własnym warsztatem'}.`,
      `Odbiorcy to ${lowerFirst(audience) || 'ludzie z sąsiedztwa'}, a marka woli pokazać im swoją pracę, niż ją zachwalać.`,
      `„${ground}” daje jej oddech, „${accent}” wskazuje to, co najważniejsze, a ${trade.trace.pl} przypominają, skąd pochodzi.`,
    ].join(' ')
  }
  return [
    opening ??
      `${name} is ${industry ? `at home in ${lowerFirst(industry)}` : 'a small business with a workshop of its own'}.`,
    `It speaks to ${lowerFirst(audience) || 'people nearby'} and would rather show its work than praise it.`,
    `${ground} gives it room, ${accent} points to what matters, and ${trade.trace.en} keep it close to where it comes from.`,
  ].join(' ')
}

/** Those that the demo has. */
const FONTS: Record<'classic' | 'modern' | 'expressive', readonly [family: string, category: string][]> = {
  classic: [
    ['Lora', 'serif'],
    ['Inter', 'sans-serif'],
    ['DM Sans', 'sans-serif'],
  ],
  modern: [
    ['DM Sans', 'sans-serif'],
    ['Space Grotesk', 'sans-serif'],
    ['Inter', 'sans-serif'],
  ],
  expressive: [
    ['Bebas Neue', 'display'],
    ['Caveat', 'handwriting'],
    ['Space Grotesk', 'sans-serif'],
  ],
}

/** The safe choice, the strong contender and the black sheep. */
const FONT_REASONS: readonly Bilingual[] = [
  {
    en: 'Clear at every size, and calm enough to let the work speak.',
    pl: 'Czytelny w każdym rozmiarze i na tyle spokojny, by mówiła praca.',
  },
  {
    en: 'As dependable, with letters that are recognised after one word.',
    pl: 'Równie pewny, a litery poznaje się po jednym słowie.',
  },
  {
    en: 'Nobody else in the street would dare to use it, and it suits the name.',
    pl: 'Nikt inny na tej ulicy by się nie odważył, a do nazwy pasuje.',
  },
]

/** The brand's look names the first one, and others of its kind follow. */
export function fontOptions(wanted: string, { language, look }: Pick<KnownBrand, 'language' | 'look'>) {
  const style = wanted === 'classic' || wanted === 'expressive' ? wanted : 'modern'
  // Searched across all styles, since the look may name a family that belongs to another one. If
  // its modern font were Caveat, the result would be Caveat, DM Sans and Space Grotesk, with Inter
  // cut off. A family that FONTS lacks leaves the style's own three.
  const all = Object.values(FONTS).flat()
  const first = all.find(([family]) => family === look.fonts[style])
  const others = FONTS[style].filter(([family]) => family !== first?.[0])
  // Reasons go by position and not by family, so the same typeface can be given a different one
  // elsewhere.
  return [...(first ? [first] : []), ...others].slice(0, 3).map(([family, category], index) => ({
    family,
    category,
    reason: FONT_REASONS[index]?.[language] ?? '',
  }))
}
