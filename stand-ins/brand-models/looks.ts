/*
 * Decides how a brand looks and speaks by counting clue words in what is known about it. Each look
 * ties a pattern of word beginnings to palettes, typefaces, a light, a mark weight and a voice,
 * and lookOf returns the look whose pattern is found most, with earlier texts weighing more.
 * readBrand passes the industry first, then the brief, then the archetype, so the order of its
 * arguments is the ranking of the evidence. The looks are shared constants that are handed out as
 * they are, so callers should only read them.
 */
import type { MarkWeight } from '../things.ts'

/** What a brand looks like and how it speaks: all who answer about brands read it here. */
export interface Look {
  /** Beginnings of words, in the brief, its archetype and the trade, English or Polish. */
  words: RegExp
  /** Dominant, secondary, accent, supporting: one palette for each round of a guided build. */
  palettes: readonly (readonly [string, string, string, string])[]
  /** The typefaces that it would choose first, for each preference of the owner. */
  fonts: Readonly<Record<'classic' | 'modern' | 'expressive', string>>
  /**
   * A phrase without a capital or a full stop, since the book writer sets it in the middle of a
   * sentence, after "taken in" or the Polish "w". The Polish words therefore stand in the locative
   * case.
   */
  light: { en: string; pl: string }
  /** How heavy its mark is. */
  weight: MarkWeight
  /**
   * The last two parts become the first items of the do and don't lists. In English the avoided
   * thing is named bare, as "Sound like a poster", while in Polish it is a whole sentence with its
   * own "nie". A new look has to keep this difference, or its list will say the opposite.
   */
  voice: Record<'en' | 'pl', Voice>
}

/** How it speaks, one thing that it does and one that it never does. */
export type Voice = readonly [summary: string, does: string, avoids: string]

/**
 * Kept under its own name because lookOf starts from it. Its pattern shows what all of them need:
 * the g flag, so that match counts every mention and not just one, and the u flag for \p{L}. The
 * lookbehind admits only beginnings of words, so "wood" counts in "wooden" but not in "plywood". A
 * plain \b would not do, as it takes Polish letters for gaps between words and would miss "świec"
 * after a space.
 */
const WARM: Look = {
  words:
    /(?<!\p{L})(?:bak|bread|caf[eé]|oven|famil|neighbo|handmade|wood|caregiver|everyman|piek|chleb|kaw|rodzin|sąsiad|drewn|opiekun)/giu,
  palettes: [
    ['#e4ede6', '#2f5d50', '#f0a202', '#20262b'],
    ['#f6e7e4', '#7a3e48', '#3a86c8', '#2b2024'],
    ['#eaeaf2', '#4b4e8f', '#e5b94e', '#1c1d2e'],
    ['#f3ebdd', '#33475b', '#d9572b', '#1f1b18'],
  ],
  fonts: { classic: 'Lora', modern: 'DM Sans', expressive: 'Caveat' },
  light: { en: 'low light from one side', pl: 'niskim świetle z boku' },
  weight: 'fill',
  voice: {
    en: [
      'Warm and concrete, like somebody who talks across a counter.',
      'Name the people and the things',
      'Sound like a poster',
    ],
    pl: [
      'Ciepło i konkretnie, jak ktoś, kto rozmawia przez ladę.',
      'Mówimy o ludziach i rzeczach',
      'Nie brzmimy jak plakat',
    ],
  },
}

/**
 * The order matters only for ties, where the earlier look stays: one "law" and one "street" in the
 * same text give the look with "law". Short beginnings that would catch other words are closed
 * with (?!\p{L}), so that "spa" is not found in "spare" nor "sea" in "season". The number of
 * palettes differs, four for the warm look and three for the others, so a round has to be counted
 * within the look's own list.
 */
const LOOKS: readonly Look[] = [
  WARM,
  {
    words:
      /(?<!\p{L})(?:law|legal|financ|account|insur|consult|contract|notar|audit|engineer|software|data|sage|ruler|praw|finans|księgow|umow|doradz|inżynier|dan(?:e|ych)|mędrzec|władca)/giu,
    palettes: [
      ['#eef1f4', '#1f3a5f', '#b8862f', '#14181f'],
      ['#e9ede8', '#24483e', '#c2513c', '#161b19'],
      ['#f2f0eb', '#3d3a50', '#2f7f8f', '#17161d'],
    ],
    fonts: { classic: 'Lora', modern: 'Inter', expressive: 'Space Grotesk' },
    light: { en: 'even light from a north window', pl: 'równym świetle z północnego okna' },
    weight: 'regular',
    voice: {
      en: [
        'Calm and exact. A sentence says one thing, and says it plainly.',
        'Say what it costs and when it ends',
        'Hide behind long words',
      ],
      pl: [
        'Spokojnie i dokładnie. Zdanie mówi jedną rzecz i mówi ją wprost.',
        'Mówimy, ile to kosztuje i kiedy się skończy',
        'Nie chowamy się za długimi słowami',
      ],
    },
  },
  {
    words:
      /(?<!\p{L})(?:street|skat|music|record|vinyl|club|night|loud|young|neon|hoodie|sneaker|tattoo|game|outlaw|rebel|ulic|deskorol|muzyk|płyt|klub|noc|młod|gra(?:cz|ch)|buntownik)/giu,
    palettes: [
      ['#f4f1ea', '#1b1b1f', '#ff5a1f', '#2d3cff'],
      ['#20124d', '#ffb3f0', '#36e0c2', '#fdf7ff'],
      ['#17141f', '#d8ff3e', '#ff4f7b', '#f4f1ff'],
    ],
    fonts: { classic: 'Lora', modern: 'Space Grotesk', expressive: 'Bebas Neue' },
    light: { en: 'the hard flash of a small camera', pl: 'ostrym błysku małego aparatu' },
    weight: 'fill',
    voice: {
      en: [
        'Short, loud and a little rude, but never to the people who wear it.',
        'Leave out every second word',
        'Explain the joke',
      ],
      pl: [
        'Krótko, głośno i trochę bezczelnie, ale nigdy wobec swoich.',
        'Skreślamy co drugie słowo',
        'Nie tłumaczymy żartu',
      ],
    },
  },
  {
    words:
      /(?<!\p{L})(?:skin|soap|spa(?!\p{L})|yoga|cosmet|perfum|candle|lotion|beauty|calm|lover|innocent|skór|mydł|kosmet|świec|joga|piękn|spok|kochan|niewinn)/giu,
    palettes: [
      ['#f7ece6', '#8f5b66', '#d99a5b', '#2e2226'],
      ['#eef0ea', '#5f7468', '#d98f8f', '#22282a'],
      ['#f3eef5', '#6c5a86', '#c9a24a', '#25202c'],
    ],
    fonts: { classic: 'Lora', modern: 'DM Sans', expressive: 'Caveat' },
    light: { en: 'soft daylight through linen', pl: 'miękkim świetle przez len' },
    weight: 'light',
    voice: {
      en: [
        'Quiet and close, as one speaks in a room where somebody is resting.',
        'Describe how it feels',
        'Promise to be younger',
      ],
      pl: [
        'Cicho i blisko, jak mówi się tam, gdzie ktoś odpoczywa.',
        'Opisujemy, jakie to uczucie',
        'Nie obiecujemy młodości',
      ],
    },
  },
  {
    words:
      /(?<!\p{L})(?:garden|forest|outdoor|hik|farm|organic|plant|mountain|tent|camp|explorer|ogrod|ogród|las(?!\p{L})|wędrów|gospodar|ekolog|roślin|gór|namiot|odkrywca)/giu,
    palettes: [
      ['#e9efe0', '#3f6b4a', '#e07a3f', '#1f2a22'],
      ['#f1ead9', '#5b6b2f', '#c8553d', '#24261c'],
      ['#e2ecef', '#2f5f6f', '#e9b44c', '#1c262a'],
    ],
    fonts: { classic: 'Lora', modern: 'DM Sans', expressive: 'Caveat' },
    light: { en: 'open shade after rain', pl: 'otwartym cieniu po deszczu' },
    weight: 'bold',
    voice: {
      en: [
        'Plain and unhurried, with an eye for weather, ground and season.',
        'Name the place and the month',
        'Talk of nature in general',
      ],
      pl: [
        'Prosto i bez pośpiechu, z uwagą na pogodę, ziemię i porę roku.',
        'Nazywamy miejsce i miesiąc',
        'Nie mówimy o naturze w ogóle',
      ],
    },
  },
  {
    words:
      /(?<!\p{L})(?:child|kids|toy|play|ice ?cream|party|pet|jester|dzieci|zabaw|lod(?:y|ów)|imprez|zwierz|błazen)/giu,
    palettes: [
      ['#fff1cf', '#2b6fd0', '#f2545b', '#2c2a4a'],
      ['#e3f4ff', '#f08a24', '#3aa76d', '#23304a'],
      ['#ffe6ea', '#6a4cc2', '#ffb400', '#2a2140'],
    ],
    fonts: { classic: 'Lora', modern: 'DM Sans', expressive: 'Bebas Neue' },
    light: { en: 'bright noon light with short shadows', pl: 'jasnym świetle południa z krótkim cieniem' },
    weight: 'bold',
    voice: {
      en: [
        'Cheerful and quick, in words that a child could repeat.',
        'Ask a question now and then',
        'Talk down to anybody',
      ],
      pl: [
        'Wesoło i szybko, słowami, które powtórzy dziecko.',
        'Czasem o coś pytamy',
        'Nie mówimy do nikogo z góry',
      ],
    },
  },
  {
    words:
      /(?<!\p{L})(?:swim|sport|fitness|gym|runn|cycl|train(?:er|ing)|water|sea(?!\p{L})|sail|surf|div(?:e|ing)|hero|pływ|basen|siłown|bieg|trening|wod[aęyn]|morz|żegl|bohater)/giu,
    palettes: [
      ['#e4f2f4', '#0f5e78', '#ff6a4d', '#0c2530'],
      ['#f2f0e8', '#1d3f8f', '#f5b82e', '#10162b'],
      ['#e6f4ec', '#12715b', '#ff8552', '#0e2a24'],
    ],
    fonts: { classic: 'Lora', modern: 'Space Grotesk', expressive: 'Bebas Neue' },
    light: { en: 'the clear light of an early morning', pl: 'czystym świetle wczesnego poranka' },
    weight: 'bold',
    voice: {
      en: [
        'Direct and encouraging, like a coach who has time.',
        'Say what the next step is',
        'Shout, or count anybody out',
      ],
      pl: [
        'Wprost i z zachętą, jak trener, który ma czas.',
        'Mówimy, jaki jest następny krok',
        'Nie krzyczymy i nikogo nie skreślamy',
      ],
    },
  },
  {
    words:
      /(?<!\p{L})(?:repair|watch|clock|mechanic|workshop|tools?(?!\p{L})|metal|steel|carpent|furnitur|bicycl|ceram|potter|napraw|zegar|mechani|warsztat|narzędz|stal(?!\p{L})|stolar|mebl|rower|garncar)/giu,
    palettes: [
      ['#e8e3d8', '#2f4038', '#c0562b', '#161b18'],
      ['#efe8da', '#5a3b2a', '#2d8079', '#1e1611'],
      ['#e3e6e6', '#474f57', '#e0a021', '#17191c'],
    ],
    fonts: { classic: 'Playfair Display', modern: 'Space Grotesk', expressive: 'Abril Fatface' },
    light: { en: 'the lamp above a workbench', pl: 'świetle lampy nad warsztatem' },
    weight: 'fill',
    voice: {
      en: [
        'Dry and precise, with respect for whatever was made well.',
        'Name the part and what was done to it',
        'Call anything a miracle',
      ],
      pl: [
        'Rzeczowo i dokładnie, z szacunkiem dla wszystkiego, co dobrze zrobiono.',
        'Nazywamy część i to, co z nią zrobiono',
        'Niczego nie nazywamy cudem',
      ],
    },
  },
]

/** The look that the texts speak for most, the first of them loudest; without any clue the warm one. */
export function lookOf(...texts: readonly string[]): Look {
  // Each text weighs a tenth of the one before it. For "bakery", "A workshop for repair of clocks"
  // and "sage", the warm look gets 1, the one for repairs 3 / 10 = 0.3 and the one with "sage" 1 /
  // 100 = 0.01, so warm wins. Ten mentions in the second text would equal one in the first. A
  // pattern that finds nothing gives null, hence the zero. Unlike test, match starts from the
  // beginning each time, so the shared patterns carry nothing over between calls.
  const mentions = ({ words }: Look) =>
    texts.reduce((sum, text, place) => sum + (text.match(words)?.length ?? 0) / 10 ** place, 0)
  // Only a strictly higher sum replaces the best so far. The warm look is the starting value, so
  // it wins when all sums are zero and also when another look merely equals it; among the others
  // the earlier one keeps its place.
  return LOOKS.reduce((best, look) => (mentions(look) > mentions(best) ? look : best), WARM)
}
