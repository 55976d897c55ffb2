import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { blendHex } from '#shared/colors.ts'

/**
 * What people write about, as the studio's own icons draw it. A star stands for any ending: Polish words have many.
 */
const WORDS: Record<string, string> = {
  airplane: 'airplane plane flight samolot*',
  anchor: 'anchor kotwic*',
  armchair: 'armchair fotel*',
  avocado: 'avocado awokado',
  axe: 'axe siekier*',
  'baby-carriage': 'stroller pram wózek',
  backpack: 'backpack rucksack plecak*',
  balloon: 'balloon balon*',
  barbell: 'barbell gym fitness workout dumbbell siłown* sztang*',
  'baseball-cap': 'cap czapk*',
  basket: 'basket picnic koszyk* piknik*',
  basketball: 'basketball koszyków*',
  bathtub: 'bathtub bath wann* kąpiel*',
  bed: 'bed sleep bedroom mattress łóżk* sypialn* materac*',
  'beer-stein': 'beer brewery ale lager piw* browar*',
  bell: 'bell dzwon*',
  bicycle: 'bicycle bike cycling cyclist rower*',
  bird: 'bird sparrow robin ptak* wróbel* wróbl*',
  boat: 'boat ship harbour harbor ferry łód* statek* port',
  bone: 'bone kość kości',
  'book-open': 'book novel story library reading reads notebook książ* bibliotek* powieś* czyta*',
  boot: 'boot boots but buty*',
  'bowl-steam': 'soup ramen noodle noodles stew zup* makaron* rosół*',
  'bowl-food': 'salad rice bowl sałat* misk*',
  bread: 'bread dough loaf loaves bakery baker sourdough toast crust rye chleb* piekar* bochen*',
  bridge: 'bridge most mostu mostem',
  broom: 'broom cleaning miotł* sprzątan*',
  buildings: 'city skyline downtown street miast* ulic*',
  bus: 'bus autobus*',
  butterfly: 'butterfly motyl*',
  cactus: 'cactus desert kaktus* pustyn*',
  cake: 'cake birthday cupcake pastry patisserie tort* ciast* urodzin* cukierni*',
  camera: 'camera photographer aparat* fotograf*',
  campfire: 'campfire bonfire ognisk*',
  car: 'car automobile garage samoch* aut*',
  carrot: 'carrot vegetable vegetables marchew* warzyw*',
  'castle-turret': 'castle tower fortress zamek zamk* wież*',
  cat: 'cat kitten kitty kot kota kotem kotek* kocię*',
  chair: 'chair krzesł*',
  champagne: 'champagne prosecco szampan*',
  cheese: 'cheese dairy ser sera serem serow*',
  'chef-hat': 'chef cook cooking restaurant kitchen kuchar* restaurac* kuchni*',
  cherries: 'cherry cherries wiśni* czereśni*',
  church: 'church wedding kościoł* kościół* ślub*',
  city: 'town village wieś miasteczk*',
  clock: 'clock time zegar*',
  clover: 'clover koniczyn*',
  coffee:
    'teapot kettle czajni* coffee cafe café espresso latte cappuccino mug cup kaw* kubek* kubk* filiżank* espress*',
  'coffee-bean': 'beans roastery roaster ziarn* palarni*',
  compass: 'compass expedition kompas*',
  'cooking-pot': 'pot garnek* garnk*',
  cookie: 'cookie cookies biscuit ciastk* herbatnik*',
  couch: 'couch sofa interior sof* kanap* wnętrz*',
  cow: 'cow milk cattle krow* mlek*',
  'cowboy-hat': 'hat kapelusz*',
  crown: 'crown king queen koron* król*',
  desk: 'desk office biurk* biur*',
  'disco-ball': 'party disco club imprez* dyskotek*',
  dog: 'dog puppy hound fox wolf lis lisa wilk* pies psa psem piesek* szczeni*',
  door: 'door doorway drzwi*',
  dress: 'dress gown sukien*',
  drop: 'water wod* kropl*',
  ear: 'ear hearing uch*',
  egg: 'egg breakfast jaj* śniadan*',
  eye: 'eye vision optician ok* oczy wzrok*',
  eyeglasses: 'glasses spectacles eyewear okular*',
  factory: 'factory fabryk*',
  farm: 'farm farmer countryside gospodarstw* rolni*',
  feather: 'feather piór*',
  'film-slate': 'film movie cinema kino film*',
  fire: 'fire flame warm ogień ogni* płomie*',
  fish: 'fish seafood salmon sushi ryb* łoso*',
  flask: 'laboratory chemistry laborator*',
  flower: 'flower flowers blossom daisy florist bouquet kwiat* bukiet* kwiaciar*',
  'flower-lotus': 'lotus spa meditation lilia lotos* medytac*',
  'flower-tulip': 'tulip rose roses tulipan* róż*',
  football: 'football futbol*',
  footprints: 'trail hike hiking szlak* wędrów*',
  'game-controller': 'game gaming console gra gier gry gracz*',
  gavel: 'lawyer attorney court sąd* adwokat* prawnik*',
  ghost: 'ghost halloween duch*',
  gift: 'gift present christmas prezent* święt*',
  globe: 'world globe travel świat* podróż*',
  'graduation-cap': 'school university student graduate course szkoł* uczelni* kurs* studen*',
  grains: 'wheat grain flour field zboż* pszenic* mąk*',
  guitar: 'guitar gitar*',
  'hair-dryer': 'hairdresser barber salon fryzjer* włos*',
  hamburger: 'burger hamburger hamburger*',
  hammer: 'hammer carpenter workshop młot* stolar* cieśl*',
  'hand-soap': 'soap lotion cosmetics skincare cream mydł* kosmety* krem*',
  handbag: 'handbag purse torebk*',
  handshake: 'handshake partnership consulting umow* doradztw*',
  headphones: 'headphones podcast słuchawk*',
  heart: 'heart love health serc* miłoś* zdrow*',
  'high-heel': 'heels szpilk*',
  hoodie: 'hoodie sweatshirt streetwear bluz*',
  horse: 'horse pony stable koń koni* konik*',
  house: 'house home cottage cabin estate dom domu domem domek* mieszkan* nieruchom*',
  'ice-cream': 'gelato sundae lod* lodziar*',
  island: 'island tropical wysp*',
  jar: 'jar honey jam słoik* miód* miod* dżem*',
  key: 'key klucz*',
  knife: 'knife nóż*',
  lamp: 'lamp lighting lamp*',
  laptop: 'laptop computer software app startup komputer* oprogramowan* aplikac*',
  leaf: 'leaf leaves organic natural liść liści* natur* ekolog*',
  lightbulb: 'idea bulb lightbulb żarówk* pomysł*',
  lighthouse: 'lighthouse latarni*',
  lightning: 'lightning storm energy electric burz* energi* elektry*',
  martini: 'cocktail drink bar koktajl* drink*',
  medal: 'medal award medal*',
  megaphone: 'marketing campaign kampani*',
  microphone: 'microphone singer mikrofon* śpiew*',
  moon: 'moon night księżyc* noc* nocn*',
  motorcycle: 'motorcycle motorbike motocykl*',
  mountains: 'mountain mountains alps peak valley gór* góry tatr*',
  'music-notes': 'music song concert jazz muzyk* koncert* piosen*',
  needle: 'sewing tailor needle szyci* krawc* krawiec*',
  newspaper: 'newspaper news gazet* wiadomo*',
  onigiri: 'onigiri japan japanese japoń* japon*',
  orange: 'orange oranges citrus lemon pomarańcz* cytryn* cytrus*',
  oven: 'oven piec piecu pieca',
  'paint-brush': 'paint painter painting artist malar* obraz* artyst*',
  pants: 'trousers jeans pants spodni* dżins*',
  'paw-print': 'pet pets animal vet zwierz* weteryn*',
  pencil: 'pencil drawing sketch ołów* rysun* szkic*',
  pepper: 'pepper chili spicy papryk* chili',
  person: 'person man woman portrait people człowiek* kobiet* mężczyz* portret* ludzi*',
  'person-simple-run': 'runner running run marathon bieg*',
  'person-simple-swim': 'swimmer swimming pool pływa* basen*',
  'piano-keys': 'piano pianino* fortepian*',
  pill: 'pharmacy medicine aptek* lek*',
  pizza: 'pizza pizzeria pizz*',
  planet: 'planet space galaxy cosmos planet* kosmos* kosmicz*',
  plant: 'plant sprout seedling roślin* sadzonk*',
  'potted-plant': 'vase houseplant doniczk* wazon*',
  rabbit: 'rabbit bunny hare królik* zając*',
  rainbow: 'rainbow tęcz*',
  robot: 'robot android automation robot*',
  rocket: 'rocket launch rakiet*',
  sailboat: 'sailboat sail sailing yacht żagl* jacht* żeglar*',
  scales: 'law legal justice notary prawo prawn* kancelar* notari* sprawiedliw*',
  scissors: 'scissors nożycz*',
  'shirt-folded': 'laundry clothes clothing ubran* odzież* prani*',
  shower: 'shower prysznic*',
  shrimp: 'shrimp prawn krewet*',
  skull: 'skull tattoo czaszk* tatuaż*',
  sneaker: 'sneaker sneakers shoe shoes trainers but* sneaker* adidas*',
  snowflake: 'snow winter ice frost śnieg* śnież* zim* mróz*',
  'soccer-ball': 'soccer ball piłk*',
  sparkle: 'magic jewelry jewellery diamond biżuteri* magi* diament*',
  storefront: 'shop store market boutique sklep* targ* butik*',
  suitcase: 'suitcase luggage holiday vacation hotel walizk* wakac* hotel*',
  sun: 'sun sunny summer sunrise sunset słońc* słonecz* lat* lato zachód* wschód*',
  sunglasses: 'sunglasses przeciwsłon*',
  sword: 'sword knight miecz* rycerz*',
  't-shirt': 't-shirt tshirt shirt tee fashion koszulk* koszul* mod*',
  'tea-bag': 'tea herbat*',
  television: 'television tv telewiz*',
  tent: 'tent camping camp namiot* biwak* kemping*',
  ticket: 'ticket event bilet* wydarzen*',
  tooth: 'tooth teeth dentist ząb* zęb* dentyst* stomatolog*',
  tote: 'tote bag torb*',
  tractor: 'tractor traktor*',
  train: 'train railway station pociąg* kolej* dworz* dworc*',
  tram: 'tram tramwaj*',
  tree: 'tree trees forest woods park oak garden drzew* las lasu lesie park* dąb* ogród* ogrod*',
  'tree-evergreen': 'pine spruce fir sosn* świerk* choink*',
  'tree-palm': 'palm beach plaż* palm*',
  trophy: 'trophy winner champion puchar*',
  truck: 'truck delivery moving ciężarówk* dostaw* przeprowadz*',
  umbrella: 'umbrella rain rainy parasol* deszcz*',
  'vinyl-record': 'vinyl record winyl* płyt*',
  watch: 'watch watchmaker zegarek* zegark* zegarmistrz*',
  waves: 'wave waves surf river lake sea ocean fal* rzek* jezior* surf* morz* morsk*',
  windmill: 'windmill wiatrak*',
  wine: 'wine vineyard winery wino win* winnic*',
  wrench: 'repair mechanic plumber tools napraw* mechanik* hydraulik* narzędz*',
  yarn: 'yarn wool knitting włóczk* wełn* dziergan*',
}

const COLORS: Record<string, string> = {
  '#d64541': 'red scarlet crimson czerwon* szkarłat*',
  '#e8833a': 'orange amber pomarańczow* bursztyn*',
  '#f2c14e': 'yellow golden gold żółt* złot*',
  '#4f8a4b': 'green emerald olive zielon* szmaragd* oliwkow*',
  '#2a9d8f': 'teal turquoise mint turkus* mięt*',
  '#2f6fb3': 'blue navy azure niebiesk* granat* błękit*',
  '#7b5ea7': 'purple violet lavender lilac fiolet* lawend*',
  '#e58fb1': 'pink rose różow*',
  '#8a5a3b': 'brown wooden chocolate brązow* drewnian* czekolad*',
  '#2b2d33': 'black dark charcoal czarn* ciemn*',
  '#f4f1ea': 'white cream ivory biał* kremow*',
  '#8d939c': 'grey gray silver szar* srebrn*',
}

export interface Thing {
  /** Of its icon. */
  name: string
  /** The last colour that the text names before it. */
  color: string | null
}

/** The things that a text speaks of, in its order and each once. */
export function thingsIn(text: string): Thing[] {
  const [thing, color] = [lookUp(WORDS), lookUp(COLORS)]
  const found = new Map<string, Thing>()
  let lastColor: string | null = null
  for (const word of wordsOf(text)) {
    lastColor = color(word) ?? lastColor
    const name = thing(word)
    if (!name || found.has(name)) continue
    found.set(name, { name, color: lastColor })
    lastColor = null
  }
  return [...found.values()]
}

/** Weather and places belong behind the things that a picture is about. */
export const BACKGROUNDS = new Set('sun moon waves buildings city mountains snowflake island'.split(' '))

/** Those that can stand somewhere and be looked at. */
export function objectsIn(text: string): Thing[] {
  return thingsIn(text).filter(({ name }) => !BACKGROUNDS.has(name) && !name.startsWith('person'))
}

/** As hexadecimal numbers. */
export function colorsIn(text: string): string[] {
  const color = lookUp(COLORS)
  return [...new Set(wordsOf(text).flatMap((word) => color(word) ?? []))]
}

function wordsOf(text: string): string[] {
  return text.toLowerCase().match(/t-shirts?|\p{L}{2,}/gu) ?? []
}

const lookUps = new Map<object, (word: string) => string | undefined>()

function lookUp(table: Readonly<Record<string, string>>): (word: string) => string | undefined {
  const known = lookUps.get(table)
  if (known) return known
  const whole = new Map<string, string>()
  const beginnings: [beginning: string, meaning: string][] = []
  for (const [meaning, words] of Object.entries(table)) {
    for (const word of words.split(' ')) {
      if (word.endsWith('*')) beginnings.push([word.slice(0, -1), meaning])
      else whole.set(word, meaning)
    }
  }
  // The longest beginning says most.
  beginnings.sort(([a], [b]) => b.length - a.length)
  const find = (word: string) =>
    whole.get(word) ??
    whole.get(word.replace(/(?<=s|x|ch|sh)es$|s$/, '')) ??
    beginnings.find(([beginning]) => word.startsWith(beginning) && word.length <= beginning.length + 4)?.[1]
  lookUps.set(table, find)
  return find
}

export interface ThingColors {
  body: string
  line: string
}

/** The thing in two colours, 256 units on each side. */
export function drawThing(name: string, { body, line }: ThingColors): string {
  const [shade = '', outline = ''] = icon(`${name}-duotone`).match(/(?<= d=")[^"]*/g) ?? []
  const light = blendHex('#ffffff', 0.35, body)
  // The outline begins with its outer edge, mostly: nothing behind it may show through.
  const [edge = ''] = /^M[^mz]*/i.exec(outline) ?? []
  return [
    [edge, light],
    [thingPath(name), light],
    [shade, body],
    [outline, line],
  ]
    .map(([d, color]) => `<path d="${d}" fill="${color}"/>`)
    .join('')
}

/** One solid shape, as a mark. `weight` goes from the thinnest line to the filled shape. */
export type MarkWeight = 'thin' | 'light' | 'regular' | 'bold' | 'fill'

export function thingPath(name: string, weight: MarkWeight = 'fill'): string {
  const body = icon(weight === 'regular' ? name : `${name}-${weight}`)
  return [...body.matchAll(/ d="([^"]*)"/g)].map(([, path = '']) => path).join('')
}

type Icons = Record<string, { body: string }>
let icons: Icons | undefined

/** Thousands of drawings, read with the first one that is wanted. */
function icon(name: string): string {
  icons ??= readIcons()
  return icons[name]?.body ?? ''
}

function readIcons(): Icons {
  const path = createRequire(import.meta.url).resolve('@iconify-json/ph/icons.json')
  return (JSON.parse(readFileSync(path, 'utf8')) as { icons: Icons }).icons
}
