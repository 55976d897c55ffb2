/*
 * Plays the text models behind a character and a style form, and draws the sheet that an image
 * model would return. The casting reply fills a form from one of two fixed people, and the style
 * reply picks one of two fixed styles by its images. For a sheet, the fields are read back out of
 * the prompt as JSON and their words are turned into colours and shapes. BEARD and HAIR_COLORS
 * serve both the casting and the drawing, so a change to their words affects both.
 */
import { seeded } from './seeded.ts'

/** Fills in what the form leaves open; on a refinement it only tells what shall change. */
export function replyAsCastingDirector(user: string): string {
  const { form, refine } = JSON.parse(user) as { form: Record<string, string>; refine: string }
  // A refinement returns just one field with the wish itself as its value: "longer hair" gives {
  // hair: "longer hair" }. What matches no pattern goes to the top.
  if (refine) {
    const key = REFINED.find(([words]) => words.test(refine))?.[1] ?? 'top'
    return JSON.stringify({ fields: { [key]: refine }, summary: 'narrow scar through the left eyebrow' })
  }
  // Everything typed is read as one description. If it tells neither a woman nor a man, the
  // message itself is the seed for the pick.
  const person = personFor(Object.values(form).join(' ')) ?? seeded(user).pick(PEOPLE)
  // What was typed always wins, and the person fills the empty fields. The keys are those of the
  // form, so a key the person lacks becomes an empty text.
  const fields = Object.fromEntries(
    Object.entries(form).map(([key, typed]) => [key, typed || person[key] || '']),
  )
  return JSON.stringify({ fields, summary: person['marks'] })
}

/**
 * Has to stay without the g flag, as test() would then remember a position from one call to the
 * next.
 */
const BEARD = /beard|brod[aąęoy]|zarost/i
const REFINED: readonly (readonly [words: RegExp, key: string])[] = [
  [BEARD, 'jaw'],
  [/hair|włos/i, 'hair'],
  [/shoe|boot|but/i, 'shoes'],
]

/** Whoever is described in free words comes as they are described. */
function personFor(wish: string): Record<string, string> | null {
  const isWoman = /woman|girl|\b(?:she|her)\b|kobiet|dziewczyn|\bpani\b/i.test(wish)
  // "Woman" matches this pattern too, which doesn't matter, as WOMAN is taken below when both are
  // true. A beard alone is enough for a man.
  const isMan = /\b\w*m[ae]n\b|\b(?:boy|he|his)\b|mężczyzn|chłop|\bpan\b/i.test(wish) || BEARD.test(wish)
  if (!isWoman && !isMan) return null
  // "A grey beard", "siwe włosy", "rudowłosa": the colour stands before the hair.
  const [hair = ''] = /(?:\p{L}+ ){0,2}\p{L}*(?:hair|beard|brod|włos)/iu.exec(wish) ?? []
  const isOld = /sixties|seventies|eighties|old |elderly|sześćdzies|siedemdzies|starsz/i.test(wish)
  // A colour named beside the hair comes before age. "A man in his sixties with a beard" names
  // none, so he gets "grey, short".
  const color = HAIR_COLORS.find(({ words }) => words.test(hair))?.name ?? (isOld ? 'grey' : null)
  // Later spreads overwrite earlier ones. Without a colour or a beard they spread nothing, and the
  // hair and jaw of the chosen person stay.
  return {
    ...(isWoman ? WOMAN : MAN),
    ...(color && { hair: `${color}, ${isWoman ? 'chin-length' : 'short'}` }),
    ...(BEARD.test(wish) && { jaw: 'hidden by a full beard' }),
  }
}

/**
 * The wording matters to the sheet: "chin-length" there means long hair, "olive" the darker skin,
 * and "black" matches no entry of HAIR_COLORS and so gets the fallback.
 */
const WOMAN: Record<string, string> = {
  face: 'a calm woman with a narrow face',
  age: 'early forties',
  hair: 'black, chin-length, slightly wavy, parted on the left',
  eyes: 'dark brown, a little deep-set',
  skin: 'light olive with faint freckles',
  nose: 'straight and narrow',
  mouth: 'wide, with thin lips',
  brows: 'straight and dense',
  jaw: 'soft and narrow',
  marks: 'a small scar through the left eyebrow',
  build: 'slender, of medium height',
  top: 'a navy wool jumper',
  bottom: 'straight grey trousers',
  shoes: 'plain white trainers',
}

/**
 * In the sheet "copper" gives red hair, "ochre" the yellow jacket, and the jaw a beard.
 */
const MAN: Record<string, string> = {
  face: 'a friendly man with a round face',
  age: 'late twenties',
  hair: 'copper red, short at the sides, curly on top',
  eyes: 'grey green',
  skin: 'fair with many freckles',
  nose: 'short and slightly upturned',
  mouth: 'full lower lip',
  brows: 'light and thin',
  jaw: 'square, with a short beard',
  marks: 'a gap between the front teeth',
  build: 'sturdy and tall',
  top: 'an ochre canvas jacket',
  bottom: 'dark jeans',
  shoes: 'brown leather boots',
}

const PEOPLE = [WOMAN, MAN]

/**
 * The first match wins, so "grey brown" is grey. The names go into the form and the hex values
 * into the drawing.
 */
const HAIR_COLORS = [
  { name: 'grey', words: /gr[ae]y|white|silver|siw|biał/i, hex: '#b4b4b0' },
  { name: 'red', words: /red|copper|rud/i, hex: '#a5532c' },
  { name: 'blond', words: /blond|jasn/i, hex: '#d6b36a' },
  { name: 'brown', words: /brown|chestnut|brąz|kasztan/i, hex: '#6b4630' },
] as const

function hairColor(text: string): string {
  return HAIR_COLORS.find(({ words }) => words.test(text))?.hex ?? '#2b2320'
}

/** The same images always have the same style. */
export function replyAsStyleAnalyst(_user: string, system: string, images: readonly string[]): string {
  // The Polish texts are taken out so that they don't end up in the reply as a field of their own.
  const { pl, ...style } = seeded(images.join()).pick(STYLES)
  const isPolish = /one line in Polish/.test(system)
  // Spread last, since the Polish name and summary replace the English ones.
  return JSON.stringify({ consistency: 'medium', outliers: [], ...style, ...(isPolish && pl) })
}

/**
 * The keys in `pl` have to be the same as those they replace. The shares of each palette add up to
 * 100.
 */
const STYLES = [
  {
    name: 'Paper Garden',
    summary: 'Gouache on rough paper in large overlapping shapes without outlines',
    pl: {
      name: 'Papierowy ogród',
      summary: 'Gwasz na szorstkim papierze, duże nakładające się kształty bez konturów',
    },
    dna: {
      type: 'illustration',
      medium: 'gouache on cold-press paper',
      rendering: 'flat layers with a dry brush edge',
      line: 'no outlines; 6 px dry strokes for stems',
      edges: 'rough, as if torn',
      shading: 'one darker tone on the side away from the light',
      lighting: 'flat light with one hard shadow to the right',
      palette: [
        { name: 'Paper', hex: '#F4EBDD', role: 'background', share: 44 },
        { name: 'Moss', hex: '#5E7A4C', role: 'dominant', share: 26 },
        { name: 'Brick', hex: '#B4533A', role: 'secondary', share: 16 },
        { name: 'Mustard', hex: '#D9A441', role: 'accent', share: 9 },
        { name: 'Night', hex: '#22303C', role: 'line', share: 5 },
      ],
      valueSaturation: 'middle values, muted colours',
      texture: 'paper grain shows through the paint',
      detailDensity: 'few details on large areas',
      shapeLanguage: 'simple cut shapes, slightly tilted',
      composition: 'wide margins, one group left of the centre',
      camera: null,
      influences: 'picture books of the nineteen-sixties',
      mood: 'playful and unhurried',
      varies: 'the subject and the season',
      recurringMotifs: ['birds', 'leaves'],
    },
    directive:
      'Gouache on cold-press paper in large flat layers with dry brush edges and no outlines. Flat light throws one hard shadow to the right. Paper #F4EBDD is the background, Moss #5E7A4C dominates, Brick #B4533A and Mustard #D9A441 set accents. The grain of the paper shows through the paint.',
    compositionHint: 'One group left of the centre, wide margins, seen straight from the front.',
    sheet: {
      surface:
        'A macro of gouache where a dry stroke crosses a filled area and the edge of a flat shadow; paper shows through.',
      lightForm:
        'A sphere, a cube and a draped cloth in gouache on a plain ground, one hard shadow to the right.',
      specimen: 'A watering can on a low wall, painted in a few large shapes with dry edges.',
      gutter: { name: 'Paper white', hex: '#FAF6EE' },
    },
  },
  {
    name: 'Low Sun Film',
    summary: 'Colour negative film with fine grain in low side light',
    pl: {
      name: 'Film w niskim słońcu',
      summary: 'Kolorowy film negatywowy o drobnym ziarnie, niskie boczne światło',
    },
    dna: {
      type: 'photo',
      medium: '35 mm colour negative film',
      rendering: 'soft contrast with lifted blacks',
      line: 'none',
      edges: 'slip out of focus towards the corners',
      shading: 'long soft shadows that keep their detail',
      lighting: 'low sun from the left',
      palette: [
        { name: 'Linen', hex: '#E6DCCB', role: 'background', share: 38 },
        { name: 'Clay', hex: '#B98562', role: 'dominant', share: 30 },
        { name: 'Olive', hex: '#6B6A45', role: 'secondary', share: 20 },
        { name: 'Umber', hex: '#3B2B22', role: 'shadow', share: 12 },
      ],
      valueSaturation: 'bright middle values, low saturation',
      texture: 'fine film grain over worn surfaces',
      detailDensity: 'one sharp thing, the rest calm',
      shapeLanguage: 'everyday objects with rounded edges',
      composition: 'close, much empty room above',
      camera: '50 mm at f/2, from the height of a table',
      influences: 'editorial photography',
      mood: 'quiet and tactile',
      varies: 'the place',
      recurringMotifs: ['hands', 'ceramic cups'],
    },
    directive:
      'Photographed on 35 mm colour negative film with soft contrast and lifted blacks. Low sun from the left throws long soft shadows. Linen #E6DCCB lies behind, Clay #B98562 dominates, Olive #6B6A45 supports, Umber #3B2B22 fills the shadows. Fine film grain covers worn surfaces.',
    compositionHint: 'Close, from the height of a table, with empty room above.',
    sheet: {
      surface: 'A macro of worn linen in raking light, film grain in the highlights, falling out of focus.',
      lightForm: 'A matt sphere, a cube and a draped cloth on a plain table in low light from the left.',
      specimen: 'A wooden stool with a folded blanket against a bare plaster wall in low side light.',
      gutter: { name: 'Linen white', hex: '#F3EEE4' },
    },
  },
] as const

export function asksForCharacterSheet(prompt: string): boolean {
  return /^Create a photographic (identity|full-body) reference sheet/.test(prompt)
}

/** The same person three times: heads, or whole figures. */
export function drawCharacterSheet(
  prompt: string,
  { width, height }: { width: number; height: number },
): string {
  // A prompt without readable fields still gives a person: dark short hair, no beard, light skin
  // and a navy top.
  const { hair = '', jaw = '', top = 'navy', skin = '' } = readFields(prompt)
  const isBody = prompt.startsWith('Create a photographic full-body')
  const colors = {
    hair: hairColor(hair),
    isLong: /chin|shoulder|long|dług/i.test(hair),
    // A beard whose colour isn't told has that of the hair.
    beard: BEARD.test(jaw) ? hairColor(`${jaw} ${hair}`) : null,
    skin: /olive|brown|dark/i.test(skin) ? '#d3a27c' : '#f0cdb2',
    top: /ochre|yellow/i.test(top) ? '#c08a35' : /red|czerw/i.test(top) ? '#b5352f' : '#2c3e5c',
  }
  const figures = [0, 1, 2].map((view) => {
    // A full figure is laid out on 300 units of height. With its origin at 20 percent, or 60
    // units, the shoes end at 278. A head gets 170 units, so the picture's lower edge cuts the
    // body.
    const scale = isBody ? height / 300 : height / 170
    // The middle of each third: at a width of 1536 these are 256, 768 and 1280.
    const x = (width * (2 * view + 1)) / 6
    return `<g transform="translate(${x} ${height * (isBody ? 0.2 : 0.46)}) scale(${scale})">${drawPerson(colors, view, isBody)}</g>`
  })
  return `<rect width="${width}" height="${height}" fill="#dcdcda"/>${figures.join('')}`
}

function readFields(prompt: string): Record<string, string> {
  // The match ends at the first closing brace that a full stop follows. The data therefore has to
  // be on one line, and no value may hold that pair of signs.
  const data = /(?:Identity data|form details accurately): (\{.*?\})\./.exec(prompt)?.[1]
  return data ? (JSON.parse(data) as Record<string, string>) : {}
}

function drawPerson(
  colors: { hair: string; isLong: boolean; beard: string | null; skin: string; top: string },
  view: number,
  isBody: boolean,
): string {
  // Moves eyes and mouth by 0, 7 and 14 units, so the head seems to turn further with each view.
  const look = view * 7
  // The third full figure shows its back. The third head is turned instead and keeps one eye.
  const fromBehind = isBody && view === 2
  const beard =
    colors.beard && !fromBehind
      ? `<path d="M-25 0c-2 26 6 42 25 42s27-16 25-42c-3 12-12 8-25 8s-22 4-25-8z" fill="${colors.beard}"/>`
      : ''
  // Long hair hangs behind the shoulders from the front and over them from the back, so the same
  // shape is painted either before the body or last.
  const falling = colors.isLong ? `<path d="M-28-8v46q28 9 56 0v-46z" fill="${colors.hair}"/>` : ''
  const face = fromBehind
    ? ''
    : `<circle cx="${look - 8}" cy="-2" r="2.6" fill="#2a2320"/>${view === 2 ? '' : `<circle cx="${look + 8}" cy="-2" r="2.6" fill="#2a2320"/>`}<path d="M${look - 7} 14q7 5 14 0" stroke="#9c4b42" stroke-width="2.4" fill="none"/>`
  const legs = isBody
    ? '<path d="M-20 120h18v90h-16zM2 120h18l-2 90h-16z" fill="#565a60"/><path d="M-24 208h24v10h-24zM0 208h24v10h-24z" fill="#f2f2f0"/>'
    : ''
  // Painted from back to front: the body, the neck, the head, the hair on top, then beard and
  // face. From behind the head is filled with the colour of the hair, and the face stays empty.
  return `${legs}${fromBehind ? '' : falling}<path d="M-40 130q0-82 26-90h28q26 8 26 90z" fill="${colors.top}"/><path d="M-9 22h18v26h-18z" fill="${colors.skin}"/>
    <ellipse rx="25" ry="31" fill="${fromBehind ? colors.hair : colors.skin}"/><path d="M-28 6c-6-50 62-52 56 0-4-20-14-26-28-26s-24 6-28 26z" fill="${colors.hair}"/>${beard}${face}${fromBehind ? falling : ''}`
}
