import type { BrandWorldKey } from '../brand-plan.ts'

/** Something that a brand's pattern can be shown on. */
export interface PatternObject {
  id: string
  name: { en: string; pl: string }
  /** For the image prompt: the object, and where the pattern sits on it. */
  description: string
  /** The printed surface in millimetres, so that the pattern appears at its real scale. */
  surface: { w: number; h: number }
  shot: string
  /** Best fit first. */
  worlds: readonly BrandWorldKey[]
  /** Businesses that meet their customers with this object. */
  fit: string
}

/** The order breaks ties and is that of the fallback. */
export const PATTERN_OBJECTS: readonly PatternObject[] = [
  {
    id: 'tote_bag',
    name: { en: 'Tote bag', pl: 'Torba bawełniana' },
    description: 'a cotton canvas tote bag, the pattern printed all over the body, plain straps',
    surface: { w: 380, h: 420 },
    shot: 'hanging flat or standing upright, front-on',
    worlds: ['food_drink', 'place', 'culture_community', 'worn_product'],
    fit: 'cafés, bakeries, shops, bookstores, events, community brands',
  },
  {
    id: 'paper_bag',
    name: { en: 'Paper shopping bag', pl: 'Torba papierowa' },
    description: 'a paper shopping bag with twisted handles, the pattern printed on its sides',
    surface: { w: 320, h: 400 },
    shot: 'standing, three-quarter view',
    worlds: ['worn_product', 'packaged_product', 'object_product', 'place'],
    fit: 'retail, fashion, boutiques, delis',
  },
  {
    id: 'pastry_box',
    name: { en: 'Pastry box', pl: 'Pudełko na ciastka' },
    description: 'a small square card pastry box with a lid, the pattern covering lid and sides',
    surface: { w: 200, h: 200 },
    shot: 'three-quarter view from slightly above, lid closed',
    worlds: ['food_drink'],
    fit: 'bakeries, patisseries, cafés, chocolatiers',
  },
  {
    id: 'gift_box',
    name: { en: 'Gift box', pl: 'Pudełko prezentowe' },
    description: 'a rigid gift box with a separate lid, the pattern wrapped around it',
    surface: { w: 250, h: 250 },
    shot: 'three-quarter view, lid slightly offset',
    worlds: ['packaged_product', 'object_product', 'worn_product'],
    fit: 'cosmetics, jewellery, premium goods, gifting',
  },
  {
    id: 'mailer_box',
    name: { en: 'Mailer box', pl: 'Karton wysyłkowy' },
    description: 'a corrugated e-commerce mailer box, the pattern printed on the outside',
    surface: { w: 300, h: 220 },
    shot: 'closed, three-quarter view',
    worlds: ['packaged_product', 'object_product', 'worn_product', 'digital_product'],
    fit: 'online shops, subscription boxes, direct-to-consumer brands',
  },
  {
    id: 'tissue_paper',
    name: { en: 'Tissue paper', pl: 'Bibuła' },
    description: 'printed tissue paper loosely folded in an open box',
    surface: { w: 500, h: 500 },
    shot: 'from above, soft folds',
    worlds: ['worn_product', 'packaged_product'],
    fit: 'fashion, lingerie, gifting, unboxing',
  },
  {
    id: 'wrapping_paper',
    name: { en: 'Wrapping paper', pl: 'Papier do pakowania' },
    description: 'a roll of wrapping paper, partly unrolled, with one wrapped parcel',
    surface: { w: 500, h: 700 },
    shot: 'from above or low angle on a table',
    worlds: ['object_product', 'packaged_product', 'culture_community'],
    fit: 'gift shops, florists, seasonal and festive brands',
  },
  {
    id: 'notebook',
    name: { en: 'Notebook', pl: 'Notes' },
    description: 'an A5 notebook with the pattern on its cover',
    surface: { w: 148, h: 210 },
    shot: 'flat lay or slightly angled, closed',
    worlds: ['people_service', 'personal_brand', 'culture_community', 'digital_product'],
    fit: 'studios, schools, coaches, creators, agencies',
  },
  {
    id: 'stationery_set',
    name: { en: 'Stationery set', pl: 'Zestaw firmowy' },
    description:
      'a stationery set: letterhead, envelope and business card, the pattern on the envelope lining and the card back',
    surface: { w: 220, h: 110 },
    shot: 'flat lay, neatly overlapped',
    worlds: ['people_service', 'field_service', 'industrial_trade', 'digital_product'],
    fit: 'law, finance, consulting, B2B and corporate brands',
  },
  {
    id: 'business_cards',
    name: { en: 'Business cards', pl: 'Wizytówki' },
    description: 'a small stack of business cards, the pattern on the back, one card flipped',
    surface: { w: 85, h: 55 },
    shot: 'close flat lay, two or three cards',
    worlds: ['people_service', 'personal_brand', 'field_service'],
    fit: 'professionals, studios, personal brands',
  },
  {
    id: 'folder',
    name: { en: 'Presentation folder', pl: 'Teczka' },
    description: 'an A4 presentation folder, the pattern on the cover and inside flap',
    surface: { w: 220, h: 310 },
    shot: 'slightly open, flat lay',
    worlds: ['industrial_trade', 'people_service', 'field_service'],
    fit: 'corporate, real estate, B2B sales, finance',
  },
  {
    id: 'sticker_sheet',
    name: { en: 'Sticker sheet', pl: 'Naklejki' },
    description: 'a sheet of die-cut stickers cut from the pattern, a few peeled off',
    surface: { w: 150, h: 200 },
    shot: 'flat lay, close',
    worlds: ['digital_product', 'culture_community', 'personal_brand'],
    fit: 'apps, startups, youth and community brands',
  },
  {
    id: 'hang_tag',
    name: { en: 'Hang tag', pl: 'Metka' },
    description: 'a few card hang tags on strings, the pattern on one side',
    surface: { w: 50, h: 90 },
    shot: 'close-up, tags slightly fanned',
    worlds: ['worn_product', 'object_product'],
    fit: 'clothing, accessories, handmade goods',
  },
  {
    id: 'label_set',
    name: { en: 'Product labels', pl: 'Etykiety' },
    description: 'jars or bottles wearing labels printed with the pattern',
    surface: { w: 90, h: 70 },
    shot: 'three products in a row, front-on',
    worlds: ['packaged_product', 'food_drink'],
    fit: 'jams, cosmetics, craft drinks, pantry goods',
  },
  {
    id: 'coffee_cup',
    name: { en: 'Takeaway cup', pl: 'Kubek na wynos' },
    description: 'a takeaway paper cup with a sleeve, the pattern on the sleeve',
    surface: { w: 260, h: 60 },
    shot: 'standing, eye level, one or two cups',
    worlds: ['food_drink', 'place'],
    fit: 'cafés, bakeries, juice bars',
  },
  {
    id: 'can',
    name: { en: 'Drink can', pl: 'Puszka' },
    description: 'a drink can wrapped in the pattern',
    surface: { w: 210, h: 110 },
    shot: 'standing, eye level, condensation optional',
    worlds: ['food_drink', 'packaged_product'],
    fit: 'drinks, breweries, functional beverages',
  },
  {
    id: 'pouch',
    name: { en: 'Stand-up pouch', pl: 'Saszetka' },
    description: 'a stand-up pouch with the pattern printed on the front',
    surface: { w: 160, h: 230 },
    shot: 'standing, front-on',
    worlds: ['packaged_product', 'food_drink'],
    fit: 'coffee, tea, snacks, pet food',
  },
  {
    id: 'apron',
    name: { en: 'Apron', pl: 'Fartuch' },
    description: 'a canvas apron made from the pattern',
    surface: { w: 600, h: 800 },
    shot: 'hanging on a hook, front-on',
    worlds: ['food_drink', 'place', 'field_service'],
    fit: 'restaurants, bakeries, workshops, crafts',
  },
  {
    id: 't_shirt',
    name: { en: 'T-shirt', pl: 'Koszulka' },
    description: 'a folded t-shirt with an all-over print of the pattern',
    surface: { w: 500, h: 700 },
    shot: 'folded flat lay',
    worlds: ['worn_product', 'culture_community'],
    fit: 'apparel, events, sports clubs',
  },
  {
    id: 'cushion',
    name: { en: 'Cushion', pl: 'Poduszka' },
    description: 'a square cushion upholstered in the pattern',
    surface: { w: 450, h: 450 },
    shot: 'on a simple chair or plinth, front-on',
    worlds: ['object_product', 'place'],
    fit: 'interiors, hotels, home goods',
  },
  {
    id: 'wallpaper',
    name: { en: 'Wallpaper corner', pl: 'Tapeta' },
    description: 'a corner of a room papered with the pattern, a plain bench in front',
    surface: { w: 1000, h: 1300 },
    shot: 'straight-on, minimal room corner',
    worlds: ['place', 'object_product'],
    fit: 'interiors, hotels, salons, clinics',
  },
  {
    id: 'tiles',
    name: { en: 'Ceramic tiles', pl: 'Płytki' },
    description: 'a few square ceramic tiles with the pattern glazed on them',
    surface: { w: 200, h: 200 },
    shot: 'from above, tiles slightly apart',
    worlds: ['place', 'industrial_trade', 'object_product'],
    fit: 'architecture, building materials, restaurants',
  },
  {
    id: 'phone_case',
    name: { en: 'Phone case', pl: 'Etui na telefon' },
    description: 'a phone case printed with the pattern',
    surface: { w: 75, h: 155 },
    shot: 'back view, slight angle',
    worlds: ['digital_product', 'worn_product'],
    fit: 'tech, apps, accessories',
  },
  {
    id: 'gift_card',
    name: { en: 'Gift card', pl: 'Karta podarunkowa' },
    description: 'a gift card with the pattern, in its paper sleeve',
    surface: { w: 85, h: 55 },
    shot: 'close flat lay',
    worlds: ['place', 'people_service', 'worn_product'],
    fit: 'salons, spas, shops, restaurants',
  },
  {
    id: 'umbrella',
    name: { en: 'Umbrella', pl: 'Parasol' },
    description: 'an open umbrella with the pattern on its canopy',
    surface: { w: 600, h: 600 },
    shot: 'open, from slightly above',
    worlds: ['culture_community', 'field_service', 'industrial_trade'],
    fit: 'events, travel, corporate merchandise',
  },
  {
    id: 'lanyard_badge',
    name: { en: 'Event badge', pl: 'Identyfikator' },
    description: 'a conference badge and lanyard, the pattern on the badge and strap',
    surface: { w: 100, h: 140 },
    shot: 'flat lay, lanyard curled',
    worlds: ['culture_community', 'digital_product', 'industrial_trade'],
    fit: 'conferences, tech, associations',
  },
]

export function patternObject(id: string | null | undefined): PatternObject | null {
  return PATTERN_OBJECTS.find((object) => object.id === id) ?? null
}

/** Two objects for a brand whose own were never chosen. */
export function fallbackPatternObjects(world: string | null | undefined): [PatternObject, PatternObject] {
  const place = (object: PatternObject) => object.worlds.findIndex((key) => key === world)
  const fitting = PATTERN_OBJECTS.filter((object) => place(object) !== -1).toSorted(
    (a, b) => place(a) - place(b),
  )
  const [first, second] = new Set([...fitting, ...PATTERN_OBJECTS])
  if (!first || !second) throw new Error('The catalogue of pattern objects is empty.')
  return [first, second]
}
