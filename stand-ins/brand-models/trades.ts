/** What somebody who makes brands knows of a trade: where it happens, what is done there, which shapes it has. */
export interface Trade {
  /** Beginnings of words that give the trade away in a brief, English or Polish. */
  words: RegExp
  /** What the eye meets there, for the summary that the owner reads. */
  trace: { en: string; pl: string }
  /** Places and things without anybody in the picture. */
  settings: readonly [string, ...string[]]
  /** What people do with their hands. */
  gestures: readonly [string, ...string[]]
  /** For drawings, patterns and type. */
  forms: readonly [string, ...string[]]
}

export const TRADES: readonly Trade[] = [
  {
    words:
      /(?<!\p{L})(?:bak|bread|caf[eé]|coffee|restaur|kitchen|food|choco|brew|wine|teas?(?!\p{L})|piek|chleb|kaw|jedz|cukier|herbat)/giu,
    trace: { en: 'flour, crust and worn wood', pl: 'mąka, skórka chleba i wysłużone drewno' },
    settings: [
      'a counter before opening, flour still in the grain of the boards and one paper bag folded shut',
      'an oven door left ajar, a dark iron shelf and the warm edge of what has just come out',
      'a window seat with a plate pushed aside, crumbs and a ring of coffee on bare wood',
      'a delivery crate on the pavement at dawn, the street wet and every shop but one still dark',
    ],
    gestures: [
      'Two hands break something open and steam rises between the thumbs.',
      'Somebody wipes the counter with one long sweep and leaves a clean arc behind the cloth.',
      'A hand passes a warm parcel across the counter, and another already reaches for it.',
    ],
    forms: ['the three cuts that open a loaf in the heat', 'the round of a plate with one bite missing'],
  },
  {
    words:
      /(?<!\p{L})(?:soap|skin|cosmet|perfum|candle|beauty|cream|hair|balm|kosmet|mydł|świec|perfum|krem|włos)/giu,
    trace: {
      en: 'wet stone, linen and skin in daylight',
      pl: 'mokry kamień, len i skóra w dziennym świetle',
    },
    settings: [
      'the edge of a stone basin, one drop about to fall and a folded linen cloth beside it',
      'a shelf by a bathroom window, the glass misted over up to the height of a hand',
      'a marble slab with a smear of balm drawn out by a spatula, its ridges catching the light',
      'dried petals and a brass scoop on brown paper, sorted into three small heaps',
    ],
    gestures: [
      'A thumb spreads a little cream over the back of the other hand, slowly and without looking.',
      'Somebody bends over the basin, sleeves pushed up, water running off both wrists.',
      'Fingers twist a lid shut and leave a print on the cold surface.',
    ],
    forms: ['the ridge that a spatula leaves in soft cream', 'a drop at the moment in which it lets go'],
  },
  {
    words:
      /(?<!\p{L})(?:cloth|wear|fashion|jewel|rings?(?!\p{L})|shoe|bags?(?!\p{L})|knit|textil|sew|ubra|odzież|biżut|obuw|torb|szyj|szwal)/giu,
    trace: { en: 'thread, cut edges and cloth in motion', pl: 'nić, cięte krawędzie i tkanina w ruchu' },
    settings: [
      'a cutting table with one pattern piece left on it, chalk lines running over its edge',
      'a coat thrown over the back of a chair by the door, its lining turned out',
      'a fitting-room curtain half drawn, a pair of shoes side by side below its hem',
      'a rail of finished pieces along a brick wall, every hanger turned the same way',
    ],
    gestures: [
      'Somebody pulls a sleeve straight while already walking on.',
      'Two fingers test the weight of the cloth where it hangs in a fold.',
      'A hand bites off the thread and smooths the seam with the side of a thumb.',
    ],
    forms: ['a running stitch with one long gap', 'the fold of a collar seen from the side'],
  },
  {
    words:
      /(?<!\p{L})(?:apps?(?!\p{L})|software|platform|data|online|digital|startup|code|aplikac|oprogram|cyfrow|danych|internet)/giu,
    trace: { en: 'one bright screen in a real room', pl: 'jeden jasny ekran w prawdziwym pokoju' },
    settings: [
      'a kitchen table late in the evening, a phone lying between keys and a half-eaten apple',
      'a train seat by the window, a dark screen mirroring the fields that pass',
      'a desk that has been cleared except for one notebook and the print of a cup',
      'a stairwell with bicycles, a phone propped on the lowest step and lit from the street door',
    ],
    gestures: [
      'Somebody puts the phone face down and leans back, finished earlier than expected.',
      'A thumb rests a finger’s breadth above the glass, the decision already made.',
      'Two colleagues look at the same small screen, one of them laughing.',
    ],
    forms: ['a square with one corner let go', 'two bars that are about to close into one'],
  },
  {
    words:
      /(?<!\p{L})(?:hotel|gym|yoga|club|gallery|museum|cowork|spa(?!\p{L})|sauna|golf|festival|theat|galeri|muze|siłown|joga|klub|pensjonat|teatr)/giu,
    trace: {
      en: 'open doors, long light and quiet rooms',
      pl: 'otwarte drzwi, długie światło i ciche wnętrza',
    },
    settings: [
      'an entrance hall just after rain, wet footprints leading in and none leading out',
      'a long corridor with every second door open and a stripe of sun from each',
      'a bench under coat hooks, one towel on it and the floor still drying',
      'a terrace before the guests come, chairs turned towards the view',
    ],
    gestures: [
      'Somebody holds the door open with a shoulder, both arms full.',
      'Two people cross the room in opposite directions and nod without stopping.',
      'A hand runs along the rail on the way up.',
    ],
    forms: ['a doorway with light falling out of it', 'the curve of a path up to a threshold'],
  },
  {
    words:
      /(?<!\p{L})(?:build|clean|repair|courier|deliver|garden|roof|plumb|install|construct|budow|sprząt|napraw|kurier|ogrod|dach|instalac|remont)/giu,
    trace: {
      en: 'tools at rest, clear edges and weather',
      pl: 'odłożone narzędzia, czyste krawędzie i pogoda',
    },
    settings: [
      'the open back of a van at a kerb, every tool in its own place and one strap hanging loose',
      'a finished wall with the string line still stretched along its upper edge',
      'a pair of gloves on a gatepost, stiff with the shape of the hands that wore them',
      'a yard at seven in the morning, breath and steam in the air, the first gate just opened',
    ],
    gestures: [
      'Somebody checks a straight edge with one eye closed.',
      'Two people carry something heavy through a narrow gate and talk with their eyes only.',
      'A gloved hand brushes the dust off the last joint.',
    ],
    forms: ['a level with its bubble just short of the middle', 'the overlap of two tiles'],
  },
  {
    words:
      /(?<!\p{L})(?:law|consult|coach|clinic|school|agency|financ|account|therap|educat|doctor|advis|praw|doradz|klinik|szkoł|agencj|finans|księgow|terap|lekarz)/giu,
    trace: { en: 'paper, daylight and undivided attention', pl: 'papier, dzienne światło i pełna uwaga' },
    settings: [
      'a table with two chairs at its corner, a sheet of notes between them and the window open',
      'a waiting room with one magazine left open and a coat on the only occupied chair',
      'a wall of sketches held by tape, the newest one still curling',
      'a desk at the end of the day, the lamp on and a single folder squared to the edge',
    ],
    gestures: [
      'Somebody turns a sheet of paper round so that the other can read it.',
      'Two people bend over one page, a pencil resting where the question was.',
      'A hand draws the last line of a sketch and lets go of the pencil.',
    ],
    forms: ['two speech marks that lean towards each other', 'a folded corner that shows the next page'],
  },
]

/** For everybody who makes things, and for briefs that give nothing away. */
export const WORKSHOP: Trade = {
  words:
    /(?<!\p{L})(?:furnit|ceram|potter|wood|tool|bicycl|chair|lamp|paper|workshop|mebl|drewn|rower|lamp|papier|warsztat)/giu,
  trace: { en: 'wood, clay and tools with a history', pl: 'drewno, glina i narzędzia z historią' },
  settings: [
    'a workbench by a north window, shavings swept into a heap and one tool still warm from use',
    'a shelf of unfinished pieces, chalk numbers on their undersides',
    'a doorway between workshop and shop, sawdust on one side of the step and none on the other',
    'a finished piece under a cloth, one edge showing',
  ],
  gestures: [
    'Two hands turn the piece towards the light and look for the place that is not right yet.',
    'Somebody blows the dust off an edge and runs a finger along it.',
    'A hand takes the tool from its hook without looking up.',
  ],
  forms: ['a joint in which two halves hold each other', 'the curl of a shaving'],
}

/** The trade that the brief speaks of most. */
export function tradeOf(brief: string): Trade {
  const mentions = (trade: Trade) => brief.match(trade.words)?.length ?? 0
  return TRADES.reduce((best, trade) => (mentions(trade) > mentions(best) ? trade : best), WORKSHOP)
}
