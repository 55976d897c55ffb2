/** What somebody who makes brands knows of a trade: where it happens, what is done there, which shapes it has. */
export interface Trade {
  /**
   * These names are keys as well: the product photographer has a table with one product for each
   * of them, and its Record type stops compiling when one is missing. A new trade therefore needs
   * its name here, an entry in TRADES and a product there.
   */
  name: 'food' | 'care' | 'clothes' | 'software' | 'places' | 'building' | 'advice' | 'making'
  /** Beginnings of words that give the trade away in a brief, English or Polish. */
  words: RegExp
  /** What the eye meets there, for the summary that the owner reads. */
  trace: { en: string; pl: string }
  /** Small things that tell the trade in any picture. */
  details: readonly [string, ...string[]]
  /** For drawings, patterns and type. */
  forms: readonly [string, ...string[]]
}

/**
 * The lookbehind lets a stem match only at the start of a word, which is why “streetwear” is
 * listed beside “wear”. It uses \p{L}, and thus the u flag, because \b knows only ASCII letters
 * and would find no boundary before the “ś” of “świec”. Short words also have a lookahead that
 * closes them, so “tea” doesn't match in “team”. The g flag is needed to count all matches; with
 * it, test or exec would carry lastIndex from one call to the next on these shared patterns.
 */
export const TRADES: readonly Trade[] = [
  {
    name: 'food',
    words:
      /(?<!\p{L})(?:bak|bread|caf[eé]|coffee|restaur|kitchen|food|choco|brew|wine|teas?(?!\p{L})|piek|chleb|kaw|jedz|cukier|herbat)/giu,
    trace: { en: 'flour, crust and worn wood', pl: 'mąka, skórka chleba i wysłużone drewno' },
    details: [
      'flour still in the grain of the wood',
      'a paper bag folded shut',
      'the torn edge of a warm crust',
    ],
    forms: ['the cut that opens a loaf in the heat', 'the round of a plate with one bite missing'],
  },
  {
    name: 'care',
    words:
      /(?<!\p{L})(?:soap|skin|cosmet|perfum|candle|beauty|cream|hair|balm|kosmet|mydł|świec|perfum|krem|włos)/giu,
    trace: {
      en: 'wet stone, linen and skin in daylight',
      pl: 'mokry kamień, len i skóra w dziennym świetle',
    },
    details: [
      'one drop about to fall',
      'a folded linen cloth, still damp',
      'a smear of balm with the ridges of the spatula',
    ],
    forms: ['the ridge that a spatula leaves in soft cream', 'a drop at the moment in which it lets go'],
  },
  {
    name: 'clothes',
    words:
      /(?<!\p{L})(?:cloth|wear|streetwear|hoodie|sneaker|fashion|jewel|rings?(?!\p{L})|shoe|bags?(?!\p{L})|knit|textil|sew|ubra|odzież|biżut|obuw|torb|szyj|szwal)/giu,
    trace: { en: 'thread, cut edges and cloth in motion', pl: 'nić, cięte krawędzie i tkanina w ruchu' },
    details: ['chalk lines on a cutting table', 'a loose end of thread', 'a lining turned out at the cuff'],
    forms: ['a running stitch with one long gap', 'the fold of a collar seen from the side'],
  },
  {
    name: 'software',
    words:
      /(?<!\p{L})(?:apps?(?!\p{L})|software|platform|data|online|digital|startup|code|aplikac|oprogram|cyfrow|danych|internet)/giu,
    trace: { en: 'one bright screen in a real room', pl: 'jeden jasny ekran w prawdziwym pokoju' },
    details: [
      'a phone lying face down',
      'a notebook with one line crossed out',
      'the ring that a cup has left',
    ],
    forms: ['a square with one corner let go', 'a gap between two bars, about to close'],
  },
  {
    name: 'places',
    words:
      /(?<!\p{L})(?:hotel|gym|swim|pool|sport|fitness|yoga|club|gallery|museum|cowork|spa(?!\p{L})|sauna|golf|festival|theat|galeri|muze|siłown|basen|pływ|joga|klub|pensjonat|teatr)/giu,
    trace: {
      en: 'open doors, long light and quiet rooms',
      pl: 'otwarte drzwi, długie światło i ciche wnętrza',
    },
    details: ['wet footprints that lead inside', 'a key on a wooden tag', 'a towel over the back of a bench'],
    forms: ['a doorway with light falling out of it', 'the curve of a path up to a threshold'],
  },
  {
    name: 'building',
    words:
      /(?<!\p{L})(?:build|clean|repair|courier|deliver|garden|roof|plumb|install|construct|budow|sprząt|napraw|kurier|ogrod|dach|instalac|remont)/giu,
    trace: {
      en: 'tools at rest, clear edges and weather',
      pl: 'odłożone narzędzia, czyste krawędzie i pogoda',
    },
    details: [
      'a string line still stretched',
      'a pair of gloves that kept the shape of the hands',
      'fresh dust on a straight edge',
    ],
    forms: ['a level with its bubble just short of the middle', 'the overlap of two tiles'],
  },
  {
    name: 'advice',
    words:
      /(?<!\p{L})(?:law|consult|coach|clinic|school|agency|financ|account|therap|educat|doctor|advis|praw|doradz|klinik|szkoł|agencj|finans|księgow|terap|lekarz)/giu,
    trace: { en: 'paper, daylight and undivided attention', pl: 'papier, dzienne światło i pełna uwaga' },
    details: [
      'a pencil where the question was',
      'a sheet of notes with one word underlined',
      'a coat on the second chair',
    ],
    forms: [
      'a pair of speech marks that lean towards each other',
      'a folded corner that shows the next page',
    ],
  },
]

/** For everybody who makes things, and for briefs that give nothing away. */
export const WORKSHOP: Trade = {
  name: 'making',
  words:
    /(?<!\p{L})(?:furnit|ceram|potter|wood|tool|bicycl|chair|lamp|paper|workshop|mebl|drewn|rower|lamp|papier|warsztat)/giu,
  trace: { en: 'wood, clay and tools with a history', pl: 'drewno, glina i narzędzia z historią' },
  details: ['a curl of shavings', 'chalk numbers on an underside', 'a tool with a handle darkened by use'],
  forms: ['a joint in which two halves hold each other', 'the curl of a shaving'],
}

/** The trade that the industry names, else the one that the brief speaks of most. */
export function tradeOf(brief: string, industry = ''): Trade {
  // With the g flag, match returns each hit and not just the first, so its length is the number of
  // mentions. It returns null when there are none, hence the 0.
  const count = (text: string, { words }: Trade) => text.match(words)?.length ?? 0
  // One hit in the industry weighs as much as a hundred in the brief. For the industry “Bakery”
  // and a brief that says “repair” three times, food has at least 100 and building 3, so food
  // wins. Without an industry, the brief alone decides.
  const mentions = (trade: Trade) => 100 * count(industry, trade) + count(brief, trade)
  // A trade must have strictly more mentions to replace the best so far, which makes the order of
  // TRADES the rule for ties: “coffee and candles” gives food and care one each, and food stays
  // because it comes first. WORKSHOP is the starting value, so it wins when nothing matches and
  // also when it draws level, as with one “bread” and one “wood”.
  return TRADES.reduce((best, trade) => (mentions(trade) > mentions(best) ? trade : best), WORKSHOP)
}
