/*
 * Writes the text of a brand book as JSON, and edits a page of it as HTML. The writer reads the
 * brand from the prompt, takes a full set of stock texts in its language, then lays over them
 * whatever the brief itself can supply: a mission, values, a tagline and a voice. Each of these
 * has a stock answer to fall back on, so a poor brief still fills the book. The designer is
 * independent of this: it takes the page apart with patterns, adds one rule and one paragraph, and
 * puts it together again.
 */
import { isRecord, parseJsonOrNull } from '#shared/records.ts'
import { COPY_LIMITS, COPY_VALUES } from '#shared/brandbook/brandbook-copy.ts'
import { POST_IDEAS } from '../post-models/post-ideas.ts'
import { seeded } from '../seeded.ts'
import { type KnownBrand, type Language, lowerFirst, readBrand } from './known-brand.ts'

/** Writes a whole book's text from what the brief says, in the language that the brand speaks. */
export function replyAsBookWriter(user: string): string {
  const brand = readBrand(user)
  const { name, brief, language, look, trade } = brand
  // A sentence needs its stop: words after the last one are dropped, and a brief without any stop
  // yields no sentences, which leads to the stock mission and stock values. A run such as "..."
  // stays with its sentence.
  const sentences = (brief.match(/[^.!?]+[.!?]+/g) ?? []).map((sentence) => sentence.trim())
  // The first sentence is kept for the mission, so that the values do not repeat it.
  const [opening = '', ...others] = sentences
  // Both functions are called with the same arguments. Only the English one uses the prompt, from
  // which it takes the archetype.
  const texts = { en: englishTexts, pl: polishTexts }[language](brand, user)
  const [summary, does, avoids] = look.voice[language]
  // The saved platform has to stand on one line, since the dot stops at a line break. Without a
  // usable record direction becomes undefined, and JSON.stringify leaves the key out. English adds
  // nothing to the platform; Polish writes over six of its fields and lets others through.
  const platform = parseJsonOrNull(/^Saved creative platform: (\{.*\})$/m.exec(user)?.[1] ?? '')
  // The stock texts are spread first because later keys win. Spread last, they would bring back
  // the stock mission and drop the look's part of the voice.
  return JSON.stringify({
    ...texts,
    tagline: seeded(name).pick(POST_IDEAS[trade.name][language]).headline,
    mission: shortened(opening, COPY_LIMITS.mission) ?? texts.mission,
    values: valuesIn(others, language),
    voice: {
      summary,
      do: [does, ...texts.voice.do],
      dont: [avoids, ...texts.voice.dont],
    },
    direction: isRecord(platform) ? { ...platform, ...texts.direction } : undefined,
  })
}

type Names = Record<Language, string>

/** What a sentence of a brief shows that its people care about. */
const VALUES: readonly [words: RegExp, name: Names][] = [
  [/price|cost|free|paying|billed|cen[aęy]|darmo|płac/i, { en: 'Fair prices', pl: 'Uczciwa cena' }],
  [
    /mend|repair|yesterday|come back|refill|napraw|wraca|wczoraj/i,
    { en: 'Nothing wasted', pl: 'Nic na marne' },
  ],
  [
    /people|neighbo|everybody|anybody|together|share|guest|ludzi|sąsiad|razem|gości/i,
    { en: 'Open doors', pl: 'Otwarte drzwi' },
  ],
  [
    /built|made|makes?\b|hand|bake|sew|seam|oven|zbudow|ręc|robi|wypiek|szyj/i,
    { en: 'Craft', pl: 'Rzemiosło' },
  ],
  [/night|loud|new\b|first|noc|głośn|now[aey]/i, { en: 'Curiosity', pl: 'Ciekawość' }],
  [/each|every|one\b|named|każd|jed[ne]/i, { en: 'Attention', pl: 'Uwaga' }],
]

/** For briefs that say little. */
const KNOWN_VALUES: Record<Language, readonly { name: string; line: string }[]> = {
  en: [
    { name: 'Plain words', line: 'We say what something is and what it costs.' },
    { name: 'Patience', line: 'We finish a thing when it is right, not when the week is over.' },
    { name: 'Closeness', line: 'Whoever asks gets an answer from somebody who does the work.' },
    { name: 'Care', line: 'What we did well yesterday, we look at once more today.' },
  ],
  pl: [
    { name: 'Proste słowa', line: 'Mówimy, czym coś jest i ile kosztuje.' },
    { name: 'Cierpliwość', line: 'Kończymy, kiedy rzecz jest gotowa, a nie kiedy kończy się tydzień.' },
    { name: 'Bliskość', line: 'Kto pyta, dostaje odpowiedź od kogoś, kto sam to robi.' },
    { name: 'Troska', line: 'Na to, co wyszło nam wczoraj, dziś patrzymy jeszcze raz.' },
  ],
}

/**
 * Each sentence gives at most one value, the first in the order of VALUES that is still free. "We
 * bake bread for people nearby." speaks of craft too, but becomes Open doors, which stands
 * earlier; "People share our oven." after it finds that taken and becomes Craft.
 */
function valuesIn(sentences: readonly string[], language: Language): { name: string; line: string }[] {
  const found = new Map<string, string>()
  for (const sentence of sentences) {
    const line = shortened(sentence, COPY_LIMITS.valueLine)
    // The patterns must stay without the g flag, or test would remember where it stopped and miss
    // words in the next sentence.
    const value = VALUES.find(([words, name]) => words.test(sentence) && !found.has(name[language]))
    // A sentence that cannot be shortened takes no name, which stays free for a later sentence.
    if (line && value) found.set(value[1][language], line)
  }
  const own = [...found].map(([name, line]) => ({ name, line }))
  // Own values come first and the known ones fill the remaining places. The two lists share no
  // name, so none appears twice.
  return [...own, ...KNOWN_VALUES[language]].slice(0, COPY_VALUES)
}

/** Up to the last clause that has room. */
function shortened(sentence: string, limit: number): string | null {
  // Empty text becomes null, so that the caller's ?? moves on to the stock text.
  if (sentence.length <= limit) return sentence || null
  const start = sentence.slice(0, limit)
  // A joint that is missing counts as -1, so the largest number is the last joint within the
  // limit, or -1 if there is none.
  const end = Math.max(...[', ', '; ', ': ', ' and ', ' i '].map((joint) => start.lastIndexOf(joint)))
  // A cut in the first quarter would leave too little and gives null. With a limit of 40, "We mend
  // boots and bags, and we teach whoever asks." has joints at 22 (the comma) and 23 (the "and");
  // 23 is above 10, the comma left at the end is removed, and "We mend boots and bags." remains.
  return end > limit / 4 ? `${start.slice(0, end).replace(/,$/, '')}.` : null
}

function englishTexts({ name, industry, audience, trade, look }: KnownBrand, user: string) {
  // Without a Personality line the sentence below begins "This archetype suits", and without a
  // promise its colon is left out as well.
  const [, archetype = 'This', promise = ''] =
    /^Personality: (.+?) archetype — (.+?)\. Traits/m.exec(user) ?? []
  return {
    mission: `${name} works for ${lowerFirst(audience) || 'people nearby'}.`,
    vision: `To be the ${lowerFirst(industry) || 'business'} that ${lowerFirst(audience) || 'people nearby'} think of first, and tell others about.`,
    voice: {
      do: ['Write short sentences', 'Admit what we do not know'],
      dont: ['Use three words for one', 'Hurry anybody'],
    },
    archetypeRationale: `${archetype} archetype suits ${name}${promise && `: ${lowerFirst(promise)}`}. It shows in small things: ${trade.trace.en}.`,
    typographyUsage:
      'The heading face speaks first and gets room around it. The body face stays small and quiet, on labels as well.',
    colorUsage: 'The dominant colour covers most of a surface. The accent marks the one thing to do next.',
    logoRules: [
      'Keep the height of the first letter free on every side.',
      'Never print the mark smaller than 18 mm.',
      'On photographs the mark is white.',
      'Do not turn, stretch or outline it.',
    ],
    photographyDirection: `Pictures are taken in ${look.light.en}, close to the work: ${trade.trace.en}.`,
    // The platform is written in English already.
    direction: {},
  }
}

/**
 * The audience stands before a colon, where the owner's words can keep the form in which they
 * came. The archetype is not named, so the prompt is not needed.
 */
function polishTexts({ name, audience, trade, look }: KnownBrand) {
  return {
    mission: `${name} pracuje dla tych, którzy są blisko.`,
    vision: audience
      ? `${audience}: chcemy, żeby najpierw pomyśleli o nas i opowiedzieli o nas dalej.`
      : 'Chcemy być pierwszymi, o których się tu pomyśli i opowie dalej.',
    voice: {
      do: ['Piszemy krótko', 'Przyznajemy, czego nie wiemy'],
      dont: ['Nie mówimy okrężnie', 'Nikogo nie poganiamy'],
    },
    archetypeRationale: `Ten archetyp pasuje do marki ${name}, bo widać go w drobiazgach. Są to ${trade.trace.pl}.`,
    typographyUsage: 'Font nagłówków mówi pierwszy i ma wokół siebie miejsce. Tekst zostaje mały i spokojny.',
    colorUsage: 'Kolor dominujący zajmuje najwięcej miejsca, akcent wskazuje jedną rzecz do zrobienia.',
    logoRules: [
      'Z każdej strony zostaw miejsce równe wysokości pierwszej litery.',
      'Nie drukuj znaku mniejszego niż 18 mm.',
      'Na zdjęciach znak jest biały.',
      'Nie obracaj go i nie rozciągaj.',
    ],
    photographyDirection: `Zdjęcia powstają w ${look.light.pl}, blisko pracy: ${trade.trace.pl}.`,
    direction: {
      centralIdea: `${name} pokazuje swoją pracę na chwilę przed jej końcem.`,
      signatureDevice: 'Jedna prosta krawędź przecina każdy kadr, a to, co ważne, trochę ją przekracza.',
      photographicSignature: `Kadry z bliska, w ${look.light.pl}, z głębokim, ale czytelnym cieniem.`,
      colorLogic: 'Kolor dominujący leży na jednej dużej płaszczyźnie, akcent pojawia się raz.',
      typographyRole: 'Jedno słowo albo nazwa, mało i blisko krawędzi.',
      humanEnergy: 'Ludzie są zajęci pracą i nie patrzą na nas.',
    },
  }
}

/** Turns the page to the accent colour and writes the wish on it, so that everybody sees what has changed. */
export function replyAsBookDesigner(user: string): string {
  // The page runs to the end of the prompt. If the headings are not found, instruction and page
  // are both empty and the answer is a new section with an empty wish.
  const [, instruction = '', page = ''] =
    /\nInstruction:\n([\s\S]*?)\n\nCurrent page:\n([\s\S]*)$/.exec(user) ?? []
  // The note takes its colours and typeface from the page's own variables, so it follows the
  // brand.
  const rule =
    '.bb-wish { position: absolute; right: 64px; bottom: 72px; max-width: 420px; padding: 20px 28px; background: var(--bb-accent); color: var(--bb-paper); font-family: var(--bb-head); font-size: 26px; }'
  // The characters that would begin a tag or an entity go first, so the 80 count only what is
  // kept.
  const wish = instruction.replaceAll(/[<&]/g, '').slice(0, 80)
  // A style block at the start is split off so that the new rule can join it. A page without one
  // is all body.
  const [, style = '', body = page] = /^\s*<style>([\s\S]*?)<\/style>\s*([\s\S]*)$/.exec(page) ?? []
  // Whatever arrives, a designer hands back a whole page.
  const section = /^<section\b[^>]*\bbb-page\b/.test(body) ? body : `<section class="bb-page">${body}`
  // The last closing tag comes off so that the wish lands inside the section; the return puts one
  // back, also for a body that was wrapped just now.
  const open = section.replace(/<\/section>\s*$/, '')
  return `<style>${style}${rule}\n</style>\n${open}<p class="bb-wish">${wish}</p></section>`
}
