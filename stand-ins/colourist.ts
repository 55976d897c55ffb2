/*
 * Answers a wish about a picture's colours with new slider values as JSON. Words in the wish
 * select changes, which are added to the current values found in the same message.
 */
import { parseRecordOrNull } from '#shared/records.ts'

type Change = [key: string, by: number]

/** What a colourist moves for a word, in either language. */
const WISHES: [word: RegExp, changes: Change[]][] = [
  [/warm|golden|ciepl/i, [['temperature', 35]]],
  [/cool|cold|chłodn|zimn/i, [['temperature', -35]]],
  [/bright|light|jaśn/i, [['exposure', 0.4]]],
  [/dark|ciemn/i, [['exposure', -0.5]]],
  [/reds?\b|czerwie/i, [['redSat', 40]]],
  [
    /moody|nastroj/i,
    [
      ['contrast', 20],
      ['highlights', -25],
      ['vibrance', -15],
    ],
  ],
  [
    /film/i,
    [
      ['blacks', 30],
      ['contrast', 10],
      ['toning', 0.35],
    ],
  ],
  [/vivid|colou?rful|żyw|kolorow/i, [['vibrance', 35]]],
  [/black and white|monochrom|czarno-bia/i, [['saturation', -100]]],
]

/** Moves a few sliders from where they stand, as the wish says. */
export function replyAsColourist(user: string): string {
  // With the s flag this takes everything after "Request:", further lines included, while the
  // slider values below have to fit on one line.
  const wish = /^Request: (.*)/ms.exec(user)?.[1] ?? ''
  const current = parseRecordOrNull(/^Current slider values:\n(.*)$/m.exec(user)?.[1]) ?? {}
  const changes = WISHES.flatMap(([word, moves]) => (word.test(wish) ? moves : []))
  // A wish without a known word adds 12 to contrast. A missing slider counts as 0, so "warm" gives
  // temperature 35, or 45 from 10.
  const numbers = (changes.length > 0 ? changes : ([['contrast', 12]] satisfies Change[])).map(
    ([key, by]) => ({ key, value: Number(current[key] ?? 0) + by }),
  )
  const colours = /film/i.test(wish) ? [{ key: 'shadowTone', value: '#0F766E' }] : []
  const moved = numbers.map(({ key }) => key).join(', ')
  const note = /[ąćęłńóśźż]|iej\b/i.test(wish) ? `Zmienione suwaki: ${moved}.` : `Moved ${moved}.`
  return JSON.stringify({ note, numbers, colours })
}
