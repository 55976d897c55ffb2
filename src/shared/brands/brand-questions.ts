/*
 * Builds the questions put to a decision model about a brand, together with the `brand` and
 * `products` state that their texts refer to. One set of questions classifies the brand and rates
 * families of images for it; a smaller set reads a user's request for pictures. Both are flat
 * objects whose keys name the questions, so keys must stay distinct within a set. The fixed
 * questions are constants made when the module loads, while those for products and departments are
 * made on each call. The wording is tied to the state: a path such as `brand.brief` in a question
 * must exist there under exactly that name.
 */
import { DEPARTMENTS, SCORED_DEPARTMENTS } from './brand-departments.ts'
import type {
  AXIS_DEFAULTS,
  BrandClassification,
  BrandWorldKey,
  DepartmentCode,
  HowUsed,
  IdentityCarrier,
  PeopleLevel,
  Realism,
  VisualWorld,
} from './brand-plan.ts'
import type { Brand } from './brands.ts'
import {
  type ChoiceQuestion,
  type DecisionQuestions,
  type YesNoQuestion,
  yesOrNo,
} from '#shared/account/decisions.ts'
import { PATTERN_OBJECTS } from './patterns/pattern-objects.ts'

/** A product photo as the decision model gets to know it; its id is its number from 1. */
export interface PlanProduct {
  /**
   * Ends up in the question's key, in its text and in the state. All three must come from the same
   * numbering, or an answer is assigned to the wrong photo.
   */
  id: number
  /**
   * Null and undefined both reach the state as an empty string, so a product without a name looks
   * the same either way.
   */
  name?: string | null
  /**
   * The product question tells the model to judge by this text. When it is missing, the question
   * is still asked, with an empty description in the state.
   */
  description?: string | null
}

/** What the questions about a brand refer to. A stored plan is valid as long as `brand` comes out the same. */
export function buildPlanState(
  brand: Pick<
    Brand,
    | 'name'
    | 'industry'
    | 'companyDescription'
    | 'targetAudience'
    | 'ageRange'
    | 'avoidList'
    | 'imageryNote'
    | 'language'
  >,
  products: readonly PlanProduct[],
) {
  // The fields are picked one by one, so changes elsewhere on the brand leave this result alone.
  // Some are renamed: `companyDescription` becomes `brief`, `targetAudience` becomes `audience`
  // and `avoidList` becomes `avoid`, the names that the questions use. Renaming a key, adding one
  // to `brand` or changing the fallback for a null language makes `brand` come out different for
  // unchanged data, which matters to stored plans.
  return {
    brand: {
      name: brand.name,
      industry: brand.industry,
      brief: brand.companyDescription,
      audience: brand.targetAudience,
      ageRange: brand.ageRange,
      avoid: brand.avoidList,
      imageryNote: brand.imageryNote,
      language: brand.language ?? '',
    },
    products: products.map(({ id, name, description }) => ({
      id,
      name: name ?? '',
      description: description ?? '',
    })),
  }
}

/**
 * Needs only the ids of the products, since their names and descriptions travel in the state. For
 * ids 1 and 2 the set gains `product_1_howUsed` and `product_2_howUsed`; with an empty list it
 * gains no product question. The question about the pattern object is left out unless the caller
 * asks for it.
 */
export function brandPlanQuestions(
  products: readonly Pick<PlanProduct, 'id'>[],
  { patternObjects = false }: { patternObjects?: boolean } = {},
): DecisionQuestions {
  // In a spread a later key silently replaces an equal earlier one, so a new question needs a name
  // that none of the other groups uses. Spreading `false` adds nothing, which is how the optional
  // question drops out.
  return {
    ...AXIS_QUESTIONS,
    ...FACT_QUESTIONS,
    ...Object.fromEntries(products.map(({ id }) => [productQuestionId(id), productQuestion(id)])),
    ...(patternObjects && { patternObject: PATTERN_OBJECT_QUESTION }),
    ...departmentQuestions(
      'How relevant is this family of images to `brand.brief`, `brand.audience` and `brand.avoid`?',
      DEPARTMENT_SCORE_CRITERIA,
    ),
  }
}

/** About a user's written wish for more pictures, which the state calls `request`. */
export function requestQuestions(): DecisionQuestions {
  // The texts refer to `request`, which `buildPlanState` does not supply, so the caller has to put
  // it into the state. The last level of `count` covers both four or more images and a request
  // that gives no number: "some more pictures" lands there just as "five pictures" does. That
  // answer alone therefore doesn't prove that the user named a number.
  return {
    count: {
      type: 'score',
      instructions: 'How many images does `request` ask for?',
      criteria: ['One image.', 'Two images.', 'Three images.', 'Four or more, or the request does not say.'],
    },
    wantsLogo: yesOrNo(
      'Does `request` ask for the logo?',
      'The request explicitly asks to show, place or use the logo, wordmark or brand mark.',
      'It does not mention the logo, or asks to leave it out.',
    ),
    ...departmentQuestions('How much does `request` ask for this family of images?', [
      'The request does not ask for this.',
      'The request touches on it in passing.',
      'The request asks for this.',
      'This is exactly what the request asks for.',
    ]),
  }
}

/**
 * Exported so that code reading the answers can form the same key as the code that asks: id 3
 * gives `product_3_howUsed`. The prefix keeps it apart from `howUsed`, which asks about the
 * brand's main offer.
 */
export function productQuestionId(id: number): string {
  return `product_${id}_howUsed`
}

/**
 * The plan and the request use the same key for a department, though they ask different things
 * about it. Merging the two sets, or their answers, into one object would lose one of the two
 * scores.
 */
export function departmentQuestionId(code: DepartmentCode): string {
  return `dept_${code}`
}

/**
 * Makes one scored question for each scored department, all with the same criteria. The
 * department's description is appended after a space, so `question` has to be a complete sentence
 * that speaks of "this family of images" and lets the description explain which one.
 */
function departmentQuestions(question: string, criteria: readonly string[]): DecisionQuestions {
  // Runs over the scored codes, not over the keys of `DEPARTMENTS`. A code outside that list gets
  // no question here, so readers of the answers must not expect a score for it.
  return Object.fromEntries(
    SCORED_DEPARTMENTS.map((code) => [
      departmentQuestionId(code),
      { type: 'score', instructions: `${question} ${DEPARTMENTS[code].description}`, criteria },
    ]),
  )
}

/**
 * Offers five of the seven uses: the two taken out describe a place and an offer without a
 * product. The rest pattern copies the remaining entries, so the shared criteria stay intact for
 * the brand's own question.
 */
function productQuestion(id: number): ChoiceQuestion {
  // A product that was photographed is physical.
  const { experienced_in_place: _place, none: _none, ...criteria } = HOW_USED_CRITERIA
  // The id is written into the text because the state lists all products together and the key
  // alone doesn't tell the model which one is meant.
  return {
    type: 'choice',
    instructions: `How is the product with id ${id} in \`products\` physically used, according to its \`description\`?`,
    criteria,
  }
}

/**
 * Shared by the brand's `howUsed` question and the product questions, so a new wording changes
 * both. It has to stand above `AXIS_QUESTIONS`, which reads it while the module loads; below it,
 * the import would throw. `satisfies` makes the compiler demand a text for each `HowUsed` value,
 * and a newly added value is also offered for products unless `productQuestion` takes it out.
 */
const HOW_USED_CRITERIA = {
  worn: 'Put on the body: worn, carried on the body, in the hair.',
  held: 'Held in the hand or applied: picked up, opened, applied to skin, operated by hand, read.',
  consumed: 'Eaten or drunk.',
  used_in_space: 'Used in a room or on a site: sat on, installed, built in, driven, mounted.',
  on_screen: 'Used on a phone, computer or other screen.',
  experienced_in_place: 'Experienced by being somewhere: visiting, staying, training, attending.',
  none: 'No physical product or place; the offer is advice, work or knowledge.',
} satisfies Record<HowUsed, string>

/** Each is answered with one word of the planner's vocabulary. */
const AXIS_QUESTIONS = {
  world: {
    type: 'choice',
    instructions:
      'Judging from `brand.brief`, `brand.industry` and `brand.audience`, what is the physical world of this brand made of? Choose the option that describes what a photographer would mostly point the camera at.',
    criteria: {
      packaged_product:
        'The brand sells things in packaging that customers keep and see: jars, tubes, bottles, boxes, sachets, bags of coffee, cans. The packaging is what people recognise.',
      worn_product:
        'The brand sells things worn on the body: clothes, jewellery, watches, glasses, bags, hair accessories, shoes. The product lives on a person.',
      object_product:
        'The brand sells physical objects that are used but not worn and whose packaging is secondary: furniture, tools, electronics, kitchenware, stationery, bikes, cars, toys.',
      food_drink:
        'The brand makes or serves food or drink that is eaten or drunk: bakery, café, restaurant, bar, catering, snacks, beverages served on site.',
      place:
        'The brand is a place people go to and spend time in: club, coworking, hotel, salon, gym, studio, gallery, venue. The space itself is the offer.',
      people_service:
        'The brand sells expertise delivered by people: consulting, finance, law, accounting, education, coaching, therapy, clinic, agency, software house. No physical product to photograph.',
      field_service:
        'The brand performs a physical service on site or in transit and has a visible artefact: courier, moving, cleaning, repairs, installation, construction, delivery.',
      digital_product:
        'The brand is software: an app, a platform, an AI tool, a SaaS, a game. The product is seen on screens.',
      personal_brand:
        'The brand is one named person: a creator, expert, coach, artist or influencer building their own name.',
      culture_community:
        'The brand is a cultural or community organisation: festival, museum, publisher, NGO, sports club, school, church, community project.',
      industrial_trade:
        'The brand sells goods to professionals and businesses in volume: pipes, roof tiles, fittings, timber, steel, chemicals, machine parts, building materials. Used by installers and trades, bought by the pallet.',
    } satisfies Record<BrandWorldKey, string>,
  },
  howUsed: {
    type: 'choice',
    instructions:
      "How does a customer physically meet the brand's main product or offer, according to `brand.brief`?",
    criteria: HOW_USED_CRITERIA,
  },
  peopleLevel: {
    type: 'choice',
    instructions:
      "How present should people be in this brand's imagery, given `brand.brief`, `brand.audience` and `brand.avoid`?",
    criteria: {
      none: "The brand's world is objects or graphics; people would distract, or `brand.avoid` excludes them.",
      hands: 'Hands doing the thing are enough: making, holding, applying; no faces needed.',
      supporting: 'People appear naturally in some images but the product, place or type carries the brand.',
      hero: 'The brand is about people: service, hospitality, education, community, fashion, family. People are the main subject in many images.',
    } satisfies Record<PeopleLevel, string>,
  },
  identityCarrier: {
    type: 'choice',
    instructions:
      'What should carry the visual identity when the logo is not in the frame, given `brand.brief`, `brand.imageryNote` and `brand.avoid`?',
    criteria: {
      type: 'The name, wordmark and typography: the brand is about words, attitude or expertise.',
      packaging: 'The pack, label and product family.',
      motif: 'A recurring drawn or geometric motif or pattern.',
      environment: 'The place: architecture, signage, interior, materials.',
      character: 'Illustrated characters or a drawn world.',
      photography: 'A recognisable photographic style: light, framing, subjects.',
    } satisfies Record<IdentityCarrier, string>,
  },
  realism: {
    type: 'choice',
    instructions:
      'Which photographic register does `brand.brief`, `brand.imageryNote` and `brand.avoid` call for?',
    criteria: {
      documentary: 'Real places and people, natural light, candid, imperfect, no staging.',
      editorial: 'Art-directed but believable: considered light, styling and framing, magazine feel.',
      studio: 'Controlled studio: flat or coloured backgrounds, product on surfaces, crisp light.',
    } satisfies Record<Realism, string>,
  },
  visualWorld: {
    type: 'choice',
    instructions:
      'Does the brief ask for images of real things and people, for a clean abstract graphic world, or both?',
    criteria: {
      figurative: 'Real scenes, objects, places or people.',
      abstract:
        'The brief asks for a clean world with no people and no objects: gradients, geometry, patterns, colour fields, abstract shapes.',
      mixed: 'Mostly real scenes with room for some abstract graphic images.',
    } satisfies Record<VisualWorld, string>,
  },
} satisfies Record<keyof typeof AXIS_DEFAULTS, ChoiceQuestion>

/**
 * Each entry gives the question, then what speaks for yes, then what speaks for no. Several of the
 * no texts also cover a silent brief: if it never mentions the name or typography,
 * `typeHeroAllowed` is a no. The keys must be fields of `BrandClassification`, but because of
 * `Partial` the compiler doesn't report a field that has no question.
 */
const FACT_QUESTIONS = {
  showsChildren: yesOrNo(
    'Should children appear as subjects in the images?',
    'The offer is for children or families and `brand.brief` or `brand.audience` describes children as users, wearers or participants.',
    'Children are not the users, or `brand.avoid` excludes them.',
  ),
  typeHeroAllowed: yesOrNo(
    "May the brand's name or wordmark be the whole picture: huge, cropped, on a flat colour field?",
    '`brand.brief` treats the name, wordmark or typography as a visible part of the identity, or the name itself carries the joke, attitude or promise.',
    'The brief does not mention the name, wordmark or typography as a feature; the identity is meant to come from products, places or people.',
  ),
  isPersonalBrand: yesOrNo(
    'Is this the brand of one named person?',
    '`brand.brief` is written by or about one person building their own name (I, my, creator, coach, expert, influencer).',
    'A company, place, product or organisation.',
  ),
  localFlavour: yesOrNo(
    'Should a specific country, city or region be visible in the images?',
    '`brand.brief` or `brand.imageryNote` names a place that should be recognisable in the imagery.',
    'No place is named, or the brief says it could be anywhere, or `brand.avoid` excludes landmarks.',
  ),
  hasDigitalTouchpoint: yesOrNo(
    'Does the brand have a real app, website state or screen that customers use and that could appear in an image?',
    'The brief describes an app, platform, online shop, booking or dashboard customers use.',
    'No screen product; a plain website alone does not count.',
  ),
  showsAnimals: yesOrNo(
    'Should animals appear as subjects?',
    "The offer is for or about animals (pet food, grooming, vets, riding, farm) or `brand.brief` puts an animal in the brand's world.",
    'Animals are not part of the offer.',
  ),
  productIsPackaging: yesOrNo(
    "Is the product's packaging itself what customers recognise and keep?",
    'Jars, tubes, bottles, boxes, sachets, cans or bags that stay with the product in use.',
    'The product is used without packaging in view (clothes, jewellery, furniture, services) or is not physical.',
  ),
} satisfies Partial<Record<keyof BrandClassification, YesNoQuestion>>

/**
 * The options are built once at load from the list of objects, with the object's id as the answer
 * and its English name and `fit` as the explanation. An object named "Tote bag" with the fit
 * "shops and fairs" would read "Tote bag: shops and fairs." The full stop is added here, so `fit`
 * should come without one. Two objects with the same id would leave only the later one.
 */
const PATTERN_OBJECT_QUESTION: ChoiceQuestion = {
  type: 'choice',
  instructions:
    "The brand has its own repeat pattern. On which object would this brand's customers most naturally meet it, given `brand.brief`, `brand.industry` and `brand.audience`? Prefer what this business really hands out, sells or uses.",
  criteria: Object.fromEntries(PATTERN_OBJECTS.map(({ id, name, fit }) => [id, `${name.en}: ${fit}.`])),
}

/**
 * The levels have no keys, so their order carries the meaning: from unsuitable to central.
 * Reordering them would turn the scores round without any type error. An exclusion by the brand
 * shares the lowest level with a plain misfit, so the score doesn't tell the two apart.
 */
const DEPARTMENT_SCORE_CRITERIA = [
  'Does not fit this brand or is excluded by `brand.avoid`.',
  'Could appear once without harm.',
  'Fits this brand.',
  'Central to how this brand should look.',
]
