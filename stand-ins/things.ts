/*
 * Recognises things and colours in English and Polish text, and draws a thing as SVG paths from an
 * icon package. A text is cut into words, and each word is looked up in a table whose keys are the
 * meanings: icon names for things, hexadecimal numbers for colours. The name that comes out of the
 * text is therefore the same one that the drawing functions take. Two caches live as long as the
 * module: one search function for each table, and the icons, read from disk when the first is
 * drawn.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { blendHex } from '#shared/colors.ts'

/**
 * What people write about, as the studio's own icons draw it. A star stands for any ending: Polish words have many.
 */
const WORDS: Record<string, string> = {
  airplane: 'airplane plane flight samolot*',
  alien: 'alien monster ufo potwór* potwor* kosmit*',
  anchor: 'anchor kotwic*',
  armchair: 'armchair fotel*',
  avocado: 'avocado awokado',
  axe: 'axe siekier*',
  'baby-carriage': 'stroller pram wózek',
  backpack: 'backpack rucksack plecak*',
  balloon: 'balloon balon*',
  barbell: 'barbell gym fitness workout dumbbell siłown* sztang*',
  barn: 'barn stables stodoł* stajni*',
  'baseball-cap': 'cap czapk*',
  basket: 'basket picnic koszyk* piknik*',
  basketball: 'basketball koszyków*',
  bathtub: 'bathtub bath wann* kąpiel*',
  bed: 'bed sleep bedroom mattress łóżk* sypialn* materac*',
  'beer-stein': 'beer brewery ale lager piw* browar*',
  bell: 'bell dzwon*',
  bicycle: 'bicycle bike cycling cyclist rower*',
  bird: 'bird sparrow robin owl eagle parrot duck penguin chicken sow* papug* kaczk* pingwin* kur* ptak* wróbel* wróbl*',
  boat: 'boat ship harbour harbor ferry łód* statek* port',
  bone: 'bone kość kości',
  'book-open': 'book novel story library reading reads notebook książ* bibliotek* powieś* czyta*',
  boot: 'boot kozak* kalosz*',
  'bowl-food': 'salad rice sałat*',
  'bowl-steam': 'soup ramen noodle noodles stew zup* makaron* rosół*',
  'boxing-glove': 'boxing boxer boks*',
  bread:
    'bread dough loaf loaves bakery baker sourdough toast crust rye sandwich pieczyw* kanapk* chleb* piekar* bochen*',
  bridge: 'bridge mostu mostem moście mosty',
  broom: 'broom cleaning miotł* sprzątan*',
  'bug-beetle': 'bee beetle insect pszczoł* żuk* owad*',
  buildings: 'city skyline downtown street miast* ulic*',
  bus: 'bus autobus*',
  butterfly: 'butterfly motyl*',
  cactus: 'cactus desert kaktus* pustyn*',
  cake: 'cake birthday cupcake pastry patisserie tort* ciast* urodzin* cukierni*',
  camera: 'camera photographer aparat* fotograf*',
  campfire: 'campfire bonfire ognisk*',
  car: 'car automobile samoch* auto auta autem',
  carrot: 'carrot vegetable vegetables marchew* warzyw*',
  'castle-turret': 'castle tower fortress zamek zamk* wież*',
  cat: 'cat kitten kitty lion tiger lew lwa tygrys* kot kota kotem kotek* kocię*',
  chair: 'chair krzesł*',
  champagne: 'champagne prosecco szampan*',
  cheese: 'cheese dairy ser sera serem serow*',
  'chef-hat': 'chef cook cooking restaurant kuchar* restaurac*',
  cherries: 'cherry cherries wiśni* czereśni*',
  church: 'church wedding kościoł* kościół* ślub*',
  city: 'town village wieś miasteczk*',
  clock: 'clock zegar*',
  'cloud-rain': 'cloud clouds chmur*',
  clover: 'clover koniczyn*',
  coffee:
    'coffee cafe café espresso latte cappuccino mug cup teapot kettle kawa kawy kawę kawą kawow* kawiar* czajni* kubek* kubk* filiżank* espress*',
  'coffee-bean': 'beans roastery roaster ziarn* palarni*',
  compass: 'compass expedition kompas*',
  cookie: 'cookie biscuit donut doughnut pączk* ciastk* herbatnik*',
  'cooking-pot': 'pot garnek* garnk*',
  couch: 'couch sofa interior sofy sofie sofę kanap* wnętrz*',
  cow: 'cow milk cattle krow* mlek*',
  'cowboy-hat': 'hat kapelusz*',
  crown: 'crown king queen koron* król*',
  desk: 'desk office biurk* biur*',
  'device-mobile': 'phone smartphone telefon* smartfon*',
  'disco-ball': 'party disco club imprez* dyskotek*',
  dog: 'dog puppy hound fox wolf bear panda niedźwie* lis lisa wilk* pies psa psem piesek* szczeni*',
  door: 'door doorway drzwi*',
  dress: 'dress gown sukien*',
  drop: 'water wod* kropl*',
  ear: 'ear hearing uch*',
  egg: 'egg breakfast jaj* śniadan*',
  eye: 'eye vision optician oko oczy oczu wzrok*',
  eyeglasses: 'glasses spectacles eyewear okular*',
  factory: 'factory fabryk*',
  farm: 'farm farmer countryside gospodarstw* rolni*',
  feather: 'feather piór*',
  'film-slate': 'film movie cinema kino film*',
  fire: 'fire flame candle świec* ogień ogni* płomie*',
  'fire-truck': 'firefighter strażak*',
  fish: 'fish seafood salmon sushi whale dolphin shark wieloryb* delfin* rekin* ryb* łoso*',
  flask: 'laboratory chemistry laborator*',
  flower: 'flower blossom daisy sunflower florist słoneczni* bouquet kwiat* bukiet* kwiaciar*',
  'flower-lotus': 'lotus spa meditation lilia lotos* medytac*',
  'flower-tulip': 'tulip rose roses tulipan* róża róże róży różę',
  football: 'football futbol*',
  footprints: 'trail hike hiking szlak* wędrów*',
  'game-controller': 'game gaming console gra gier gry gracz*',
  garage: 'garage garaż*',
  gavel: 'lawyer attorney court sąd* adwokat* prawnik*',
  ghost: 'ghost halloween duch*',
  gift: 'gift present christmas prezent* święt*',
  globe: 'world globe travel świat świata podróż*',
  'graduation-cap': 'school university student graduate szkoł* uczelni* kurs* studen*',
  grains: 'wheat grain flour zboż* pszenic* mąk*',
  guitar: 'guitar violin skrzyp* gitar*',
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
  horse: 'horse pony unicorn deer zebra jeleń jeleni* koń koni* konik*',
  hourglass: 'hourglass klepsydr*',
  house: 'house home cottage cabin estate dom domu domem domek* mieszkan* nieruchom*',
  'ice-cream': 'icecream gelato sundae lody lodów lodziar*',
  island: 'island tropical wysp*',
  jar: 'jar honey jam słoik* miód* miod* dżem*',
  key: 'key klucz*',
  knife: 'knife nóż*',
  lamp: 'lamp lighting lamp*',
  laptop: 'laptop computer software app startup komputer* oprogramowan* aplikac*',
  leaf: 'leaf leaves organic liść liści* natura naturze przyrod* ekolog*',
  lightbulb: 'idea bulb lightbulb żarówk* pomysł*',
  lighthouse: 'lighthouse latarni*',
  lightning: 'lightning storm energy electric burz* energi* elektry*',
  'magic-wand': 'magic wizard witch magi* czarodzie* czarownic*',
  'map-trifold': 'map mapa mapy mapie',
  martini: 'cocktail drink bar koktajl* drink*',
  medal: 'medal award medal*',
  megaphone: 'marketing campaign kampani*',
  microphone: 'microphone singer mikrofon* śpiew*',
  microscope: 'microscope mikroskop*',
  moon: 'moon night księżyc* noc* nocn*',
  motorcycle: 'motorcycle motorbike motocykl*',
  mountains: 'mountain volcano alps wulkan* peak valley gór* góry tatr*',
  'music-notes': 'music song concert jazz muzyk* koncert* piosen*',
  needle: 'sewing tailor needle szyci* krawc* krawiec*',
  newspaper: 'newspaper news gazet* wiadomo*',
  onigiri: 'onigiri japan japanese japoń* japon*',
  orange: 'orange oranges citrus lemon apple peach fruit jabłk* owoc* brzoskw* pomarańcz* cytryn* cytrus*',
  oven: 'oven piec piecu pieca',
  'paint-brush': 'paint painter painting artist malar* obraz* artyst*',
  palette: 'palette palet*',
  pants: 'trousers jeans pants spodni* dżins*',
  'paw-print': 'pet animal vet elephant słoń słoni* zwierz* weteryn*',
  pencil: 'pencil drawing sketch ołów* rysun* szkic*',
  pepper: 'pepper chili spicy papryk*',
  person:
    'person man woman girl boy child people portrait człowiek* dziewczyn* chłop* dzieck* kobiet* mężczyz* portret* ludzi*',
  'person-simple-run': 'runner running marathon bieg*',
  'person-simple-ski': 'ski skier skiing nart* narciar*',
  'person-simple-snowboard': 'skate skater skateboard snowboard deskorol*',
  'person-simple-swim': 'swimmer swimming pool pływa* basen*',
  'person-simple-tai-chi': 'dancer dancing ballet yoga tancer* taniec tańcz* balet* jog*',
  'piano-keys': 'piano pianino* fortepian*',
  pill: 'pharmacy medicine aptek* leki leków',
  pizza: 'pizza pizzeria pizz*',
  planet: 'planet space galaxy cosmos planet* kosmos* kosmicz*',
  plant: 'plant sprout seedling roślin* sadzonk*',
  popcorn: 'popcorn',
  'potted-plant': 'vase houseplant doniczk* wazon*',
  rabbit: 'rabbit bunny hare królik* zając*',
  rainbow: 'rainbow tęcz*',
  robot: 'robot android automation robot*',
  rocket: 'rocket astronaut spaceship astronau* kosmonau* rakiet*',
  sailboat: 'sailboat sail sailing yacht żagl* jacht* żeglar*',
  scales: 'law legal justice notary prawo prawn* kancelar* notari* sprawiedliw*',
  scissors: 'scissors nożycz*',
  scooter: 'scooter hulajnog*',
  'shirt-folded': 'laundry clothes clothing ubran* odzież* prani*',
  shower: 'shower prysznic*',
  shrimp: 'shrimp prawn krewet*',
  skull: 'skull tattoo czaszk* tatuaż*',
  sneaker: 'sneaker shoe trainers buty butów butami sneaker* adidas*',
  snowflake: 'snow winter ice frost śnieg* śnież* zim* mróz*',
  'soccer-ball': 'soccer ball piłk*',
  sparkle: 'jewelry jewellery diamond biżuteri* diament*',
  stethoscope: 'doctor clinic lekarz* lekark* klinik*',
  storefront: 'shop store market boutique sklep* targ targu targi butik*',
  suitcase: 'suitcase luggage holiday vacation hotel walizk* wakac* hotel*',
  sun: 'sun sunny summer sunrise sunset słońc* słonecz* lato lata latem zachód* wschód*',
  sunglasses: 'sunglasses przeciwsłon*',
  sword: 'sword knight warrior miecz* rycerz*',
  't-shirt': 't-shirt tshirt shirt tee fashion koszulk* koszul* moda mody modow*',
  'tea-bag': 'tea herbat*',
  television: 'television tv telewiz*',
  'tennis-ball': 'tennis tenis*',
  tent: 'tent camping camp namiot* biwak* kemping*',
  ticket: 'ticket event bilet* wydarzen*',
  toolbox: 'toolbox electrician elektryk*',
  tooth: 'tooth teeth dentist ząb* zęb* dentyst* stomatolog*',
  tote: 'tote bag torb*',
  tractor: 'tractor traktor*',
  train: 'train railway station pociąg* kolej* dworz* dworc*',
  tram: 'tram tramwaj*',
  'treasure-chest': 'treasure pirate skarb* pirat*',
  tree: 'tree trees forest woods park oak garden drzew* las lasu lesie park* dąb* ogród* ogrod*',
  'tree-evergreen': 'pine spruce fir sosn* świerk* choink*',
  'tree-palm': 'palm beach plaż* palm*',
  trophy: 'trophy winner champion puchar*',
  truck: 'truck delivery ciężarówk* dostaw* przeprowadz*',
  umbrella: 'umbrella rain rainy parasol* deszcz*',
  'vinyl-record': 'vinyl record winyl* płyt*',
  watch: 'watch watchmaker zegarek* zegark* zegarmistrz*',
  waves:
    'wave waves surf river lake sea ocean surfer surfing waterfall fala fale falach rzek* jezior* morz* morsk*',
  windmill: 'windmill wiatrak*',
  wine: 'wine vineyard winery wino wina winem winie winnic*',
  wrench: 'repair mechanic plumber tools napraw* mechanik* hydraulik* narzędz*',
  yarn: 'yarn wool knitting włóczk* wełn* dziergan*',
}

/**
 * Also a key of COLORS below, so the grey that a text names and the grey that other code imports
 * are the same value.
 */
export const GREY = '#8d939c'

/**
 * The key is what a lookup gives back. Some words stand here and in WORDS too: "orange" is a
 * colour and a fruit, and thingsIn asks both tables about it.
 */
const COLORS: Record<string, string> = {
  '#d64541': 'red scarlet crimson czerwon* szkarłat*',
  '#e8833a': 'orange amber pomarańczow* bursztyn*',
  '#f2c14e': 'yellow golden gold żółt* złot*',
  '#4f8a4b': 'green emerald olive zielon* zieleni zieleń szmaragd* oliwkow*',
  '#2a9d8f': 'teal turquoise mint turkus* mięt*',
  '#2f6fb3': 'blue navy azure niebiesk* granat* błękit*',
  '#7b5ea7': 'purple violet lavender lilac fiolet* lawend*',
  '#e58fb1': 'pink rose różow*',
  '#8a5a3b': 'brown wooden chocolate brązow* drewnian* czekolad*',
  '#2b2d33': 'black dark charcoal czarn* ciemn*',
  '#f4f1ea': 'white cream ivory biał* kremow*',
  [GREY]: 'grey gray silver szar* srebrn*',
}

/** What things are like when nobody says it. */
const NATURAL_COLORS: Record<string, string> = {
  '#4f8a4b': 'tree tree-evergreen tree-palm plant leaf cactus clover avocado potted-plant pepper tractor',
  '#d99a55': 'bread cookie grains dog cow horse hamburger basket guitar jar cat',
  '#e8833a': 'fire campfire carrot orange basketball',
  '#f2c14e': 'cheese crown trophy medal lightning lightbulb bug-beetle champagne beer-stein pizza',
  '#d64541': 'cherries heart fire-truck boxing-glove flower-tulip shrimp',
  '#8a5a3b': 'coffee-bean football chair barn treasure-chest boot cowboy-hat',
  '#5b9bd5': 'drop fish airplane cloud-rain umbrella',
  '#f4f1ea': 'egg skull tooth rabbit ghost chef-hat snowflake bone bathtub newspaper',
  '#c9b8e8': 'flower-lotus butterfly magic-wand',
}

/**
 * Turned round for the lookup, from a colour with many names to a name with its colour. The names
 * are those of the icons, not words from a text, and a name listed under two colours would keep
 * the later one.
 */
const naturalColors = new Map(
  Object.entries(NATURAL_COLORS).flatMap(([color, names]) => names.split(' ').map((name) => [name, color])),
)

/**
 * Gives undefined for a thing without a colour of its own here, so the caller needs another to
 * fall back on.
 */
export function naturalColor(thing: string): string | undefined {
  return naturalColors.get(thing)
}

export interface Thing {
  /** Of its icon. */
  name: string
  /** The last colour that the text names before it. */
  color: string | null
}

/** So many words can stand between a colour and its thing. */
const COLOR_REACH = 2

/** The things that a text speaks of, in its order and each once. */
export function thingsIn(text: string): Thing[] {
  // Both tables are asked about each word, colour first, so a word that is in both can colour
  // itself: "orange" alone gives an orange that is orange.
  const [thing, color] = [lookUp(WORDS), lookUp(COLORS)]
  const found = new Map<string, Thing>()
  // The latest colour that no new thing has taken yet, with its place counted in words. A newer
  // colour replaces it: in "red and white cat" the cat is white.
  let last: { color: string; place: number } | null = null
  for (const [place, word] of wordsOf(text).entries()) {
    const named = color(word)
    if (named) last = { color: named, place }
    const name = thing(word)
    // A thing that comes again keeps its first entry, even if that had no colour. It leaves the
    // waiting colour alone, so the next new thing may still take it.
    if (!name || found.has(name)) continue
    // The places may differ by two at most. In "red old mug" the mug is red; in "red big old mug"
    // they differ by three, and its colour is null.
    found.set(name, { name, color: last && place - last.place <= COLOR_REACH ? last.color : null })
    // A colour serves one thing. In "red mug, cat" the cat is near enough to the red, but the mug
    // has already taken it.
    last = null
  }
  // A Map keeps the order in which its keys were added, which is the order of first mention.
  return [...found.values()]
}

/** Weather and places belong behind the things that a picture is about. */
export const BACKGROUNDS = new Set('sun moon waves buildings city mountains snowflake island'.split(' '))

/** Those that can stand somewhere and be looked at. */
export function objectsIn(text: string): Thing[] {
  // The filter comes after the colours are shared out, so a background still uses up its own: in
  // "blue sea boat" the blue goes to the sea, which is dropped, and the boat has no colour.
  return thingsIn(text).filter(({ name }) => !BACKGROUNDS.has(name) && name !== 'person')
}

/** As hexadecimal numbers. */
export function colorsIn(text: string): string[] {
  const color = lookUp(COLORS)
  // A word without a colour becomes an empty list, which flatMap leaves out. The Set keeps the
  // first of equal colours, so "scarlet and red" gives one entry, and callers that want one colour
  // take the first.
  return [...new Set(wordsOf(text).flatMap((word) => color(word) ?? []))]
}

function wordsOf(text: string): string[] {
  // The t-shirt is tried first because the second pattern would break it at the hyphen. Digits and
  // single letters are no words and don't count for the distance between a colour and its thing:
  // in "red a mug" the mug follows directly.
  return text.toLowerCase().match(/t-shirts?|\p{L}{2,}/gu) ?? []
}

/**
 * Keyed by the table object itself, not by its content. A table that changed after its first
 * lookup would go on being answered from the old words.
 */
const lookUps = new Map<object, (word: string) => string | undefined>()

/**
 * Turns a table of words into a search function, and gives the same function again for the same
 * table. Sorting and splitting hundreds of words thus happens once, not for each text.
 */
function lookUp(table: Readonly<Record<string, string>>): (word: string) => string | undefined {
  const known = lookUps.get(table)
  if (known) return known
  // Words without a star. One that is listed under two meanings keeps the later.
  const whole = new Map<string, string>()
  const beginnings: [beginning: string, meaning: string][] = []
  for (const [meaning, words] of Object.entries(table)) {
    for (const word of words.split(' ')) {
      // The star is cut off here, so what is kept is the bare beginning, to be compared with
      // startsWith.
      if (word.endsWith('*')) beginnings.push([word.slice(0, -1), meaning])
      else whole.set(word, meaning)
    }
  }
  // The longest beginning says most.
  beginnings.sort(([a], [b]) => b.length - a.length)
  // Tries the exact word, then the word without an English plural ending ("mugs" as "mug",
  // "dresses" as "dress"), then the beginnings. At most four letters may follow a beginning:
  // "uch*" takes "ucho", but not "uchodzić", which has five more.
  const meaningOf = (word: string) =>
    whole.get(word) ??
    whole.get(word.replace(/(?<=s|x|ch|sh)es$|s$/, '')) ??
    beginnings.find(([beginning]) => word.startsWith(beginning) && word.length <= beginning.length + 4)?.[1]
  // Remembers each word that was asked for, also those without a meaning, because they are the
  // slowest: they run through all the beginnings. It grows with every new word and is never
  // emptied.
  const meanings = new Map<string, string | undefined>()
  const find = (word: string) => {
    // Asks has() and not get(), since a stored undefined is an answer too and would otherwise be
    // searched for again each time.
    if (!meanings.has(word)) meanings.set(word, meaningOf(word))
    return meanings.get(word)
  }
  lookUps.set(table, find)
  return find
}

/**
 * Both go into the markup as they are. The body must be a hexadecimal colour, because a lighter
 * tone is mixed from it.
 */
export interface ThingColors {
  body: string
  line: string
}

/** The thing in two colours, 256 units on each side. */
export function drawThing(name: string, { body, line }: ThingColors): string {
  // The duotone icon holds two paths, the shaded part first and the outline second, and the order
  // of this destructuring relies on that. A name without an icon gives empty strings, so the paths
  // are there but show nothing.
  const [shade = '', outline = ''] = icon(`${name}-duotone`).match(/(?<= d=")[^"]*/g) ?? []
  const light = blendHex('#ffffff', 0.35, body)
  // The outline begins with its outer edge, mostly: nothing behind it may show through.
  const [edge = ''] = /^M[^mz]*/i.exec(outline) ?? []
  // Painted from the bottom up: the silhouette and the filled icon in the light tone, the shaded
  // part in the body colour, and the outline on top. With the outline any earlier, the fills would
  // cover its inner half.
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

/**
 * All paths of the icon joined into the text of one d attribute, so that the caller can fill them
 * in a single colour. An unknown name gives an empty string.
 */
export function thingPath(name: string, weight: MarkWeight = 'fill'): string {
  // The package names the regular weight by the bare icon name, and the others by a suffix: "cat"
  // beside "cat-bold".
  const body = icon(weight === 'regular' ? name : `${name}-${weight}`)
  return [...body.matchAll(/ d="([^"]*)"/g)].map(([, path = '']) => path).join('')
}

type Icons = Record<string, { body: string }>
/**
 * Stays undefined until the first drawing, so a program that only searches texts never reads the
 * file.
 */
let icons: Icons | undefined

/** Thousands of drawings, read with the first one that is wanted. */
function icon(name: string): string {
  // Reading is synchronous, so the first drawing blocks until the whole file is parsed. If that
  // throws, nothing is stored and the next call tries again.
  icons ??= readIcons()
  // Names may come from anywhere, so a missing icon is an empty body here and not an error. The
  // callers then find no paths in it.
  return icons[name]?.body ?? ''
}

function readIcons(): Icons {
  // An ES module has no require of its own, so one is made to find the file wherever the package
  // is installed. It is then read as plain JSON, of which the icons are kept and the rest is
  // dropped.
  const path = createRequire(import.meta.url).resolve('@iconify-json/ph/icons.json')
  return (JSON.parse(readFileSync(path, 'utf8')) as { icons: Icons }).icons
}
