/*
 * Walks a brand through the guided build with the answers that a user would give, and returns it
 * once nothing is being generated any more. The pictures are drawn first and stored as media
 * files, since the brand is created with their names. From then on the steps alternate: a request
 * over the bridge moves the build on, and a wait lets the work behind it come to rest. The order
 * matters, because each answer picks from what the step before has left on the stored brand.
 */
import { setBrandPatternMode } from '#main/brands/brand-patterns.ts'
import { createBrand, requireBrand } from '#main/brands/brand-store.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { shortMediaId } from '#main/media/media-names.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { drawAnswer } from '#stand-ins/pictures.ts'
import { openBridge } from '../tests/support/bridge.ts'
import { until } from '../tests/support/until.ts'

/**
 * The keys are also the locales in which the inspiration is analysed, so a further language needs
 * an entry here and a place in the `language` type of `buildBrand`.
 */
const BRIEFS = {
  en: {
    name: 'Rye & Ember',
    industry: 'Bakery',
    targetAudience: 'Neighbours who care what they eat',
    avoidList: 'wheat ears, chef hats',
    companyDescription: `Rye & Ember is a bakery on the ground floor of an old tram depot. Two sisters bake sourdough
bread in a wood-fired oven that they built themselves, and sell it over the counter from six in the morning until it is
gone. There are five loaves, and each is named after a tram line that once ended here. Whoever comes late gets yesterday's
bread for half the price, and a story with it. On Saturdays people bring their own dough and bake it in the last heat of
the oven. The bakery delivers by cargo bicycle to a dozen cafés nearby, in boxes that come back.`,
  },
  pl: {
    name: 'Żyto i Żar',
    industry: 'Piekarnia',
    targetAudience: 'Sąsiedzi, którym zależy na tym, co jedzą',
    avoidList: 'kłosy zboża, czapki kucharskie',
    companyDescription: `Żyto i Żar to piekarnia na parterze dawnej zajezdni tramwajowej. Dwie siostry wypiekają chleb
na zakwasie w piecu opalanym drewnem, który same zbudowały, i sprzedają go od szóstej rano, aż się skończy. Bochenków jest
pięć, a każdy nosi imię linii tramwajowej, która kiedyś się tu kończyła. Kto przyjdzie późno, dostanie wczorajszy chleb za
pół ceny, a do niego opowieść. W soboty ludzie przynoszą własne ciasto i pieką je w ostatnim cieple pieca. Piekarnia
dowozi chleb rowerem towarowym do kilkunastu okolicznych kawiarni, w skrzynkach, które wracają.`,
  },
}

/**
 * The whole brief is spread into `createBrand`, so each field arrives there under the name that it
 * has here.
 */
export interface SampleBrief {
  name: string
  industry: string
  targetAudience: string
  avoidList: string
  companyDescription: string
  typographyStyle?: 'classic' | 'modern' | 'expressive'
}

/** Builds a brand against the stand-ins, from its brief to a finished board. */
export function buildSampleBrand(language: keyof typeof BRIEFS, illustrationLevel = 0): Promise<Brand> {
  // Three reference pictures and one product picture go with either language; only the words of
  // the brief differ.
  return buildBrand(BRIEFS[language], {
    language,
    illustrationLevel,
    photos: ['wall', 'stool', 'linen'],
    products: ['loaf'],
  })
}

/** `photos` and `products` say what pictures of it show. */
export async function buildBrand(
  brief: SampleBrief,
  options: { language: 'en' | 'pl'; illustrationLevel: number; photos: string[]; products: string[] },
): Promise<Brand> {
  const { language, illustrationLevel, photos, products } = options
  const { bridge } = openBridge()
  // The pictures are awaited inside the argument, references before products, so all files are
  // written before the brand is created. If one can't be written, no brand is created.
  const { id } = createBrand({
    ...brief,
    // Only the sources break their lines.
    companyDescription: brief.companyDescription.replaceAll('\n', ' '),
    illustrationLevel,
    referenceFileNames: await addPhotos(photos),
    productFileNames: await addPhotos(products),
  })
  // Set before the analysis and the generation are asked for, so that both find the mode on the
  // brand.
  setBrandPatternMode(id, 'suggest')
  await bridge.analyseBrandInspiration({ id, locale: language })
  // The request above answers before the text is read. As long as the brand has no inspiration,
  // the comparison is with undefined and the wait goes on.
  await until(() => requireBrand(id).inspiration?.status === 'review')
  // The text is accepted as it was read, without a correction.
  await bridge.acceptBrandInspiration({ id, text: requireBrand(id).inspiration?.text ?? '' })
  await bridge.generateBrand(id)
  await brandAtRest(id)
  await bridge.acceptBrandPalette(id)
  // Read again after the wait: the logo candidates are taken from the brand as it is once the work
  // after the palette is over.
  const { buildState } = await brandAtRest(id)
  // The first candidate is taken. Without one, an empty id goes out in its place.
  await bridge.selectBrandLogoCandidate({ id, candidateId: buildState?.logoCandidates[0]?.id ?? '' })
  await bridge.acceptBrandLogo(id)
  const { patterns } = await brandAtRest(id)
  // Takes the first two patterns at most: of four, the ids of the first and second; of one, just
  // that one.
  await bridge.acceptBrandPatterns(
    id,
    patterns.slice(0, 2).map((pattern) => pattern.id),
  )
  return brandAtRest(id)
}

/**
 * Waits only for the work to be over and doesn't look at how it ended. The brand is read after the
 * wait, so the caller gets its latest state.
 */
export async function brandAtRest(id: string): Promise<Brand> {
  await until(() => !isBrandGenerationActive(id))
  return requireBrand(id)
}

/** As if somebody had uploaded them. */
export async function addPhotos(subjects: readonly string[]): Promise<string[]> {
  // All pictures are started together. The names still come back in the order of the subjects, and
  // one failure fails the whole call.
  const files = subjects.map(async (subject) => {
    const picture = await drawAnswer({ model: 'camera', prompt: subject, output_format: 'jpeg' })
    // A media type of "image/jpeg" leaves "jpeg", which becomes the ending "jpg"; "image/png"
    // leaves "png", which stays.
    const extension = picture.media_type.slice('image/'.length)
    const name = `ref-${shortMediaId()}.${extension === 'jpeg' ? 'jpg' : extension}`
    const file = await writeGeneratedMediaFile(name, Buffer.from(picture.b64_json, 'base64'))
    // A failed write comes back as a result, not as an exception; throwing here keeps a missing
    // file out of the list.
    if (!file.ok) throw new Error(file.error)
    return file.fileName
  })
  return Promise.all(files)
}
