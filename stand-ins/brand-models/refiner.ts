/*
 * Answers an instruction about a finished brand with a JSON string that carries one of three
 * actions: restart the interview, change nothing, or refine. The first two are settled by a
 * pattern on the instruction alone. What is left goes to refine, which reads the brand's present
 * state out of the same message and returns the parts that move, along with platform, description
 * and summary. That state lives in the message and not here, so the line formats that the helpers
 * look for are a contract with whoever writes it.
 */
import { blendHex } from '#shared/colors.ts'
import { writePlatform, writeSystem } from './art-director.ts'
import { COLOR_WORDS, nameColors } from './color-names.ts'
import { type KnownBrand, type Language, readBrand, speaksPolish } from './known-brand.ts'
import { type Bilingual, fontOptions, type ReplyColor, writeDirection, writeSummary } from './strategist.ts'

/** What an instruction makes of a brand that is finished. */
export function replyAsBrandDirector(user: string): string {
  // Takes everything after the heading to the end of the message, line breaks included: [^]
  // matches those too, and without the m flag $ means the very end.
  const instruction = /INSTRUCTION FROM THE USER:\n([^]*)$/.exec(user)?.[1] ?? ''
  // The reply speaks the language of the instruction, which may differ from brand.language, in
  // which colour names, description and summary are written.
  const language = speaksPolish(instruction) ? 'pl' : 'en'
  if (STARTS_OVER.test(instruction))
    return JSON.stringify({ action: 'restart_interview', reply: START_OVER[language], changes: {} })
  if (WANTS_PICTURE.test(instruction))
    return JSON.stringify({ action: 'no_change', reply: ONE_PICTURE[language], changes: {} })
  return JSON.stringify(refine(readBrand(user), user, instruction, language))
}

const STARTS_OVER =
  /start(?:ing)? (?:all )?over|from scratch|everything is wrong|another business|od nowa|od zera|wszystko jest źle/i
const START_OVER: Bilingual = {
  en: 'This asks for another brand, not for another shade of this one. A fresh interview and a new board will get you there sooner than any change.',
  pl: 'To prośba o inną markę, a nie o inny odcień tej. Nowy wywiad i nowa tablica doprowadzą tam szybciej niż jakakolwiek zmiana.',
}

/**
 * “Show me a cup” matches and is answered as a picture. “Make a bolder logo” is kept out by the
 * lookahead and reaches refine, where it counts as a wish for a logo.
 */
const WANTS_PICTURE =
  /^\s*(?:please )?(?:show|make|create|generate|add|draw) (?:me |us )?(?:a|an|one|another) (?!(?:new |rounder |bolder |simpler )?logo)|^\s*(?:pokaż|dodaj|zrób|narysuj) (?!.*logo)/i
const ONE_PICTURE: Bilingual = {
  en: 'That is one picture rather than a new direction, so the brand stays as it is. Write it into “Create image”: the brand’s style goes with it by itself.',
  pl: 'To jedno zdjęcie, a nie nowy kierunek, więc marka zostaje taka, jaka jest. Wpisz to w „Utwórz obraz”: styl marki dołączy się sam.',
}

interface Mood {
  words: RegExp
  light: Bilingual
  /** What the palette moves towards when the instruction speaks of colours. */
  tint: string
  /**
   * Moves and not positions: each number is added to where the slider stands.
   */
  sliders: Record<string, number>
}

/**
 * The first entry whose words match wins, so the order decides mixed wishes: “warm but dark” gets
 * the warm light and not the single lamp.
 */
const MOODS: readonly Mood[] = [
  {
    words: /warm|co[sz]y|ciep|przytul/i,
    light: { en: 'late, warm light from one side', pl: 'późnym, ciepłym świetle z boku' },
    tint: '#e8862e',
    sliders: { approachableExclusive: -15 },
  },
  {
    words: /cool|fresh|chłod|śwież/i,
    light: { en: 'cool light early in the morning', pl: 'chłodnym świetle wczesnego ranka' },
    tint: '#3a86c8',
    sliders: { traditionInnovation: 10 },
  },
  {
    words: /dark|moody|ciemn|mrocz/i,
    light: { en: 'the light of a single lamp', pl: 'świetle jednej lampy' },
    tint: '#101014',
    sliders: { playfulSerious: 15 },
  },
  {
    words: /bright|light|airy|jasn|lekk/i,
    light: { en: 'high, open daylight', pl: 'wysokim, otwartym świetle dnia' },
    tint: '#ffffff',
    sliders: { playfulSerious: -10 },
  },
  {
    words: /bold|loud|strong|energ|odważ|mocn/i,
    light: { en: 'hard light with short black shadows', pl: 'twardym świetle z krótkim, czarnym cieniem' },
    tint: '#d9301a',
    sliders: { calmBold: 25 },
  },
  {
    words: /calm|quiet|minimal|understat|spokoj|cich/i,
    light: { en: 'even light under a white sky', pl: 'równym świetle pod białym niebem' },
    tint: '#b9b4aa',
    sliders: { calmBold: -25 },
  },
  {
    words: /premium|elegan|luxur|exclusiv|luksus/i,
    light: {
      en: 'a narrow light that follows the edges',
      pl: 'wąskim świetle, które biegnie po krawędziach',
    },
    tint: '#3b2f2a',
    sliders: { approachableExclusive: 25 },
  },
]

/** For whatever else people want: a step closer, and less official. */
const CLOSER: Mood = {
  words: /./,
  light: { en: 'soft window light', pl: 'miękkim świetle okna' },
  tint: '#e8b98a',
  sliders: { playfulSerious: -20, approachableExclusive: -10 },
}

function refine(brand: KnownBrand, user: string, instruction: string, language: Language) {
  const swatches = readPalette(user)
  const colors = changedPalette(swatches, instruction, brand.language)
  const level = changedLevel(user, instruction)
  const wantsFonts = /\bfonts?\b|typefac|typogra|serif|lettering|krój|kroj|czcion/i.test(instruction)
  const wantsLogo = /\blogo|\bsymbol|\bznak/i.test(instruction)
  // “No more wood, please” gives “wood”, as the capture stops at a comma, full stop or exclamation
  // mark. “No more” has to stand before “no”, or “more” would be captured as well.
  const avoided = /(?:\bno more|\bno|\bnever|\bwithout|\bavoid|\bbez|\bnigdy) ([^,.!]+)/i
    .exec(instruction)?.[1]
    ?.trim()
  // A specific request leaves the mood alone unless it names one too: “new fonts” keeps the light
  // as it is. An instruction that matches nothing at all falls to CLOSER, so the list of changes
  // in the reply is never empty.
  const others = [colors, level !== null, wantsFonts, wantsLogo, avoided].some(Boolean)
  const mood = MOODS.find(({ words }) => words.test(instruction)) ?? (others ? null : CLOSER)
  const light = mood?.light ?? currentLight(user)
  const palette = colors ?? swatches
  const mode = modeOf(level ?? currentLevel(user))
  const platform = currentPlatform(user)
  const told = [
    colors && { en: 'the palette has changed', pl: 'paleta się zmieniła' },
    level !== null && { en: 'the pictures are made in another way', pl: 'obrazy powstają inaczej' },
    wantsFonts && {
      en: 'there are three new typefaces to choose from',
      pl: 'są trzy nowe kroje pisma do wyboru',
    },
    avoided && {
      en: 'what you don’t want to see is on the avoid list',
      pl: 'to, czego nie chcesz widzieć, jest na liście wykluczeń',
    },
    mood && { en: `the brand now lives in ${mood.light.en}`, pl: `marka żyje teraz w ${mood.light.pl}` },
    wantsLogo && { en: 'the logo is drawn anew', pl: 'logo powstaje na nowo' },
  ].flatMap((each) => (each ? [each[language]] : []))
  const list = new Intl.ListFormat(language)
  return {
    action: 'refine',
    reply:
      language === 'pl'
        ? `Gotowe: ${list.format(told)}. Pomysł na markę zostaje.`
        : `Done: ${list.format(told)}. The idea behind the brand stays.`,
    changes: {
      creativePlatform: mood
        ? {
            ...platform,
            photographicSignature: `${brand.trade.trace.en}, in ${mood.light.en}; fine grain, frames taken from close by.`,
          }
        : platform,
      description: writeDirection(brand, palette, mode, light),
      brandSummary: writeSummary(brand, palette),
      ...(mood && { sliders: movedSliders(user, mood.sliders) }),
      ...(colors && { colors }),
      ...(level !== null && {
        illustrationLevel: level,
        illustrationSystem: level > 5 ? writeSystem(brand.trade.forms) : null,
      }),
      ...(wantsFonts && {
        fonts: fontOptions(wantedStyle(instruction), brand),
        typographyStyle: wantedStyle(instruction),
      }),
      ...(avoided && { avoidList: [/^Avoid: (.+)\.$/m.exec(user)?.[1], avoided].filter(Boolean).join(', ') }),
    },
    regenerateImages: {
      suggested: Boolean(colors ?? mood ?? level),
      reason: 'The board still shows the brand as it was.',
    },
    ...(wantsLogo && {
      logoRequest: `Keep the idea and the silhouette of the current logo. Change what its owner asks for, and nothing else: ${instruction.trim()}`,
    }),
  }
}

function currentLight(user: string): Bilingual {
  // A refinement writes its light word for word into the description, so those exact words are
  // looked for in the whole message, in either language. If the wording of a light is changed,
  // texts written with the old one no longer match, and the look's own light is used instead.
  const lights = [...MOODS, CLOSER].map(({ light }) => light)
  return lights.find(({ en, pl }) => user.includes(en) || user.includes(pl)) ?? readBrand(user).look.light
}

function readPalette(user: string): ReplyColor[] {
  // Expects lines such as “  1. #aabbcc — "Sand" (dominant)”, with the two spaces in front. Other
  // lines are skipped, and without any match the palette is empty.
  return [...user.matchAll(/^ {2}\d+\. (#[\da-f]{6}) — "([^"]*)" \((\w+)\)$/gim)].map(
    ([, hex = '', name = '', role = '']) => ({ hex, name, role }),
  )
}

/**
 * Tested from the top, so “the main text colour” means dominant. A named colour without any of
 * these words goes to the accent.
 */
const ROLE_WORDS: readonly [words: RegExp, role: string][] = [
  [/background|dominant|\bmain|\btło|\btła|główn/i, 'dominant'],
  [/secondary|drug/i, 'secondary'],
  [/supporting|\btext|tekst/i, 'supporting'],
]

/** One swatch that is named, or all of them a step towards the new mood. Null when the colours stay. */
function changedPalette(
  palette: readonly ReplyColor[],
  instruction: string,
  language: Language,
): ReplyColor[] | null {
  const named = COLOR_WORDS.find(([words]) => words.test(instruction))?.[1]
  const speaksOfColors = /colou?r|palette|\bkolor|\bpalet|\bbarw/i.test(instruction)
  const tint = speaksOfColors && MOODS.find(({ words }) => words.test(instruction))?.tint
  // Unless a colour is named, a mood needs a word about colours beside it to touch the swatches:
  // “warmer” alone returns null, “warmer colours” tints them all.
  if (!named && !tint) return null
  const wanted = ROLE_WORDS.find(([words]) => words.test(instruction))?.[1] ?? 'accent'
  const hexes = palette.map(({ hex, role }) => {
    if (named) return role === wanted ? named : hex
    return blendHex(tint || hex, 0.1, hex)
  })
  const names = nameColors(hexes, language)
  return palette.map((color, index) => {
    const hex = hexes[index] ?? color.hex
    // A swatch whose hex stayed the same keeps its old name too, although names were made for the
    // whole list.
    return hex === color.hex ? color : { ...color, hex, name: names[index] ?? hex }
  })
}

function currentLevel(user: string): number {
  return Number(/^Current illustration level: (\d+)/m.exec(user)?.[1] ?? 0)
}

function changedLevel(user: string, instruction: string): number | null {
  const drawn = /illustrat|drawn|drawing|ilustr|rysun|rysow/i.test(instruction)
  const photographed = /photo|zdję|fotogr/i.test(instruction)
  if (!drawn && !photographed) return null
  // Both kinds together give 30, drawings alone 100, photographs alone 0. A level already in force
  // counts as no change, so “more drawings” at level 100 returns null.
  const level = drawn && photographed ? 30 : drawn ? 100 : 0
  return level === currentLevel(user) ? null : level
}

/**
 * Level 100 is illustration-led, 30 photo-led and 0 photographic. The result must be one of the
 * keys that writeDirection looks up, and the bound at 5 is the one that also decides whether
 * refine writes an illustrationSystem.
 */
function modeOf(level: number): string {
  if (level >= 75) return 'illustration-led'
  return level > 5 ? 'photo-led' : 'photographic'
}

function currentPlatform(user: string): ReturnType<typeof writePlatform> {
  // The saved platform has to stand on one line as valid JSON, since JSON.parse throws otherwise.
  // Without that line, a platform is written from the message.
  const stored = /^Saved creative platform: (\{.*\})$/m.exec(user)?.[1]
  return stored ? JSON.parse(stored) : writePlatform(user)
}

function movedSliders(user: string, moves: Record<string, number>): Record<string, number> {
  const stored = /^Current sliders \(0-100\): (\{.*\})$/m.exec(user)?.[1] ?? '{}'
  const sliders = JSON.parse(stored) as Record<string, number>
  // Returns the moved axes and no others. An axis without a stored value starts from 50, so a bold
  // mood then puts calmBold at 50 + 25 = 75.
  return Object.fromEntries(Object.entries(moves).map(([axis, move]) => [axis, (sliders[axis] ?? 50) + move]))
}

function wantedStyle(instruction: string): string {
  if (/classic|serif|tradition|klasycz|szeryf/i.test(instruction)) return 'classic'
  return /express|bold|loud|wyrazist|odważ/i.test(instruction) ? 'expressive' : 'modern'
}
