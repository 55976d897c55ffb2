/*
 * Plans the pages of a brandbook from the brand, its pictures, the written copy and the stored
 * state. All planners share one picture allocator, which hands out pictures in the order it is
 * asked, so moving a call changes which page shows what. Each planner returns its pages without
 * chapter, folio or look; these are added afterwards, when empty chapters have been skipped. The
 * gallery chooses last, from what the others left over, and the layout to remember is read only
 * when everything has been placed.
 */
import type { BrandbookCopy } from '#shared/brandbook/brandbook-copy.ts'
import {
  type BrandbookLayout,
  type BrandbookState,
  brandbookFileRef,
} from '#shared/brandbook/brandbook-state.ts'
import { isSingleFamilySet } from '#interface/brands/brand-font-sets.ts'
import { selectedFontSet } from '#shared/brands/brand-fonts.ts'
import { openingSentences } from '#shared/brands/brand-text.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import { patternObject } from '#shared/brands/patterns/pattern-objects.ts'
import { patternShotAssignments, patternShotImages } from '#shared/brands/patterns/pattern-selection.ts'
import { type BrandbookLabels, brandbookLocale } from './brandbook-labels.ts'
import {
  type BrandbookChapter,
  type BrandbookPage,
  chunkGallery,
  type PlannedPage,
  slotKey,
  type TextBlock,
} from './brandbook-pages.ts'
import { createSlotPictures, fileRefImage, layoutRefs } from './slot-pictures.ts'

/**
 * These limits go to `openingSentences` for the brand's longer texts. Copy written for the book is
 * used at full length.
 */
const LEAD_MAX = 360
const DIRECTION_LEAD_MAX = 420
const AUDIENCE_MAX = 220
const PALETTE_IMAGES_MAX = 5
/** With fewer pictures left over, the gallery shows all of them again. */
const GALLERY_MIN = 4

export interface BrandbookSources {
  brand: Brand
  images: readonly MoodImage[]
  /**
   * When null, the brand's own texts fill in where they can, and the page on values and voice is
   * left out.
   */
  copy: BrandbookCopy | null
  labels: BrandbookLabels
  /**
   * Null means look 0 for every page and no slot decided beforehand.
   */
  state: BrandbookState | null
  /** Pages that were rewritten. */
  aiPageIds?: ReadonlySet<string>
  hasLockups?: boolean
  patternShots?: readonly MoodImage[]
}

export interface BrandbookPlan {
  pages: BrandbookPage[]
  /** Slots whose new picture is still being made. */
  pending: string[]
  /** The file of every slot that the user or an earlier showing decided. */
  picks: ReadonlyMap<string, string>
  /** To be remembered, so that the book keeps its pictures. */
  layout: BrandbookLayout
}

/** The pages of a brand's book. The order in which they ask for pictures decides who gets which. */
export function planBrandbookPages(sources: BrandbookSources): BrandbookPlan {
  const { copy, labels, state, aiPageIds } = sources
  const pictures = createSlotPictures(sources.images, state)
  const lookOf = (pageId: string) => {
    // Looks 0 to 2 pass unchanged. Look 3 counts only while the page is among the rewritten ones;
    // otherwise 3 % 3 brings it back to 0.
    const wanted = state?.variants[pageId] ?? 0
    return wanted === 3 && aiPageIds?.has(pageId) ? 3 : wanted % 3
  }
  const planner: Planner = {
    ...sources,
    pictures,
    lookOf,
    // In look 2 the allocator isn't asked at all, so the picture stays free for a later slot.
    textImage: (slot) => (lookOf(slot) === 2 ? null : pictures.take(slot)),
  }

  // Asked before any chapter, so the contents page has first choice although it is assembled
  // further down.
  const contentsImage = planner.textImage('contents')
  // Only prepares the gallery. The pictures are chosen when `pages()` runs, which has to remain
  // the last entry of the array below, as the entries are evaluated in order.
  const gallery = planGallery(planner)
  const chapters: [title: string, pages: PlannedPage[]][] = [
    [labels.about, planAbout(planner)],
    [labels.direction, planDirection(planner)],
    [labels.archetype, [{ id: 'archetype', kind: 'archetype', rationale: copy?.archetypeRationale ?? '' }]],
    [labels.typography, planTypography(planner)],
    [labels.color, planColor(planner)],
    [labels.logo, planLogo(planner)],
    [labels.pattern, planPatterns(planner)],
    [labels.inspiration, gallery.pages()],
  ]

  const pages: BrandbookPage[] = []
  const toc: { num: string; title: string; page: number }[] = []
  // The cover is page 1 and the contents page 2.
  let folio = 3
  for (const [title, planned] of chapters) {
    // A skipped chapter uses up neither a number nor a folio: if the direction is missing, the
    // archetype chapter becomes `02`.
    if (planned.length === 0) continue
    const chapter: BrandbookChapter = { num: String(toc.length + 1).padStart(2, '0'), title }
    toc.push({ ...chapter, page: folio })
    for (const page of planned) {
      pages.push({ ...page, chapter, folio, variant: lookOf(page.id) })
      folio += 1
    }
  }
  const contents: BrandbookPage = {
    id: 'contents',
    kind: 'text',
    chapter: null,
    folio: 2,
    variant: lookOf('contents'),
    content: { title: labels.contents, blocks: [], toc },
    image: contentsImage,
    imageMode: 'left',
  }
  // In look 1 the cover shows its pick or else the first preferred picture, which other pages may
  // show too. Borrowing isn't recorded in `placed`, so that choice is not part of the remembered
  // layout.
  const cover: BrandbookPage = {
    id: 'cover',
    kind: 'cover',
    chapter: null,
    folio: 1,
    variant: lookOf('cover'),
    tagline: copy?.tagline ?? '',
    image: lookOf('cover') === 1 ? pictures.borrow('cover') : null,
  }
  return {
    pages: [cover, contents, ...pages],
    pending: pictures.pending,
    picks: pictures.picks,
    layout: { slots: layoutRefs(pictures.placed), gallery: gallery.references() },
  }
}

interface Planner extends BrandbookSources {
  /**
   * One instance serves the whole plan, since it keeps track of which pictures are already used.
   */
  pictures: ReturnType<typeof createSlotPictures>
  lookOf: (pageId: string) => number
  /** Text pages have a look without a picture. */
  textImage: (slot: string) => string | null
}

function planAbout({ brand, copy, labels, textImage }: Planner): PlannedPage[] {
  const { brandSummary, companyDescription, targetAudience, ageRange, industry } = brand
  const [lo, hi] = ageRange
  // `||` also passes over empty strings. The summary appears under "what we do" only when the
  // mission has taken the lead, so it isn't printed twice.
  const lead = copy?.mission || brandSummary || openingSentences(companyDescription, LEAD_MAX)
  const pages: PlannedPage[] = [
    {
      id: 'about',
      kind: 'text',
      content: {
        title: labels.about,
        ...(lead && { lead }),
        blocks: withText([
          { label: labels.vision, text: copy?.vision },
          { label: labels.whatWeDo, text: copy?.mission && brandSummary },
          {
            label: labels.audience,
            text: openingSentences(targetAudience, AUDIENCE_MAX),
            ...(Number.isFinite(lo) && Number.isFinite(hi) && { age: { lo, hi } }),
          },
          { label: labels.industry, text: industry },
        ]),
        cols: 2,
      },
      image: textImage('about'),
      imageMode: 'right',
    },
  ]
  if (copy) pages.push(planValues(copy, labels))
  return pages
}

function planValues({ values, voice }: BrandbookCopy, labels: BrandbookLabels): PlannedPage {
  // These blocks hold lists instead of text, so `withText` can't weed out the empty ones and they
  // are filtered by length.
  const rules = [
    { label: labels.do, list: voice.do },
    { label: labels.dont, list: voice.dont },
  ]
  return {
    id: 'values',
    kind: 'text',
    content: {
      title: labels.valuesVoice,
      blocks: [
        ...values.map(({ name, line }) => ({ label: name, text: line })),
        ...withText([{ label: labels.voice, text: voice.summary }]),
        ...rules.filter(({ list }) => list.length > 0),
      ],
      cols: 4,
    },
    image: null,
    imageMode: 'none',
  }
}

function planDirection({ brand, copy, labels, textImage }: Planner): PlannedPage[] {
  // The brand's own platform is written in English, for models.
  const platform = brandbookLocale(brand.language) === 'en' ? brand.creativePlatform : null
  // The direction comes as a whole from one source; single fields missing in the copy are not
  // filled in from the platform.
  const direction = copy?.direction ?? platform
  const lead = direction?.centralIdea || openingSentences(brand.description ?? '', DIRECTION_LEAD_MAX)
  // Returning before `textImage` is called means that a missing chapter takes no picture.
  if (!lead) return []
  // Each key names both a label and a field of the direction, and their order is the order of the
  // blocks.
  const keys = [
    'signatureDevice',
    'photographicSignature',
    'colorLogic',
    'typographyRole',
    'humanEnergy',
  ] as const
  return [
    {
      id: 'direction',
      kind: 'text',
      content: {
        title: labels.direction,
        lead,
        blocks: withText(keys.map((key) => ({ label: labels[key], text: direction?.[key] }))),
        cols: 3,
      },
      image: textImage('direction'),
      imageMode: 'background',
    },
  ]
}

function planTypography({ brand, copy, pictures }: Planner): PlannedPage[] {
  const set = selectedFontSet(brand.fonts)
  if (!set) return []
  // Taken only once a font set is certain. Null means that there is neither a pick nor a usable
  // picture, and the `type-in-use` page is then dropped.
  const image = pictures.take('type-in-use')
  return [
    { id: 'specimen-heading', kind: 'specimen', role: 'heading' },
    ...(isSingleFamilySet(set)
      ? []
      : [{ id: 'specimen-body', kind: 'specimen', role: 'body' } satisfies PlannedPage]),
    { id: 'type-scale', kind: 'type-scale', usage: copy?.typographyUsage ?? '' },
    ...(image
      ? [
          {
            id: 'type-in-use',
            kind: 'type-in-use',
            image,
            tagline: copy?.tagline ?? '',
          } satisfies PlannedPage,
        ]
      : []),
  ]
}

function planColor({ brand, copy, pictures, lookOf }: Planner): PlannedPage[] {
  const count = Math.min(PALETTE_IMAGES_MAX, brand.colors?.length ?? 0)
  if (count === 0) return []
  // One slot per colour, up to five. The row starts over when pictures run short: without picks,
  // five colours and three pictures give 1, 2, 3, 1, 2. It doesn't mark them as used, so the
  // gallery may still show them.
  const slots = Array.from({ length: count }, (_, index) => slotKey('palette', index))
  return [
    {
      id: 'palette',
      kind: 'palette',
      usage: copy?.colorUsage ?? '',
      images: lookOf('palette') === 2 ? pictures.takeRow(slots) : [],
    },
    { id: 'scale', kind: 'scale' },
  ]
}

function planLogo({ brand, copy, pictures, hasLockups }: Planner): PlannedPage[] {
  // Either logo file is enough for the chapter. Without one, lockups are left out as well, even if
  // `hasLockups` is set.
  if (!brand.logoFileName && !brand.logoSvgFileName) return []
  return [
    { id: 'logo', kind: 'logo', rules: copy?.logoRules ?? [] },
    { id: 'logo-variants', kind: 'logo-variants', image: pictures.take('logo-variants') },
    ...(hasLockups ? [{ id: 'logo-lockups', kind: 'logo-lockups' } satisfies PlannedPage] : []),
  ]
}

function planPatterns({ brand, patternShots = [], pictures }: Planner): PlannedPage[] {
  const selection = brand.patternSelection ?? []
  const shots = patternShotImages(patternShots, selection, true)
  return patternShotAssignments(selection).flatMap((patternId, index): PlannedPage[] => {
    const pattern = brand.patterns.find(({ id }) => id === patternId)
    if (!pattern) return []
    // Numbered by place in the selection, not by pages made: if the first pattern no longer
    // exists, the second is still `pattern-2` and keeps its look and its pick.
    const id = `pattern-${index + 1}`
    const shot = shots[index]
    const object = patternObject(shot?.objectId)?.name[brandbookLocale(brand.language)] ?? null
    // A pick for this page goes before the shot. Neither passes through `take`, and with neither
    // the image is null.
    return [{ id, kind: 'pattern', pattern, image: pictures.picks.get(id) ?? shot?.fileName ?? null, object }]
  })
}

function planGallery({ state, copy, labels, pictures }: Planner) {
  const remembered = (state?.layout?.gallery ?? []).map(fileRefImage).filter((image) => image !== null)
  /** Only after all other pages have taken theirs. */
  const choose = () => {
    // A remembered gallery wins, so new pictures on the board don't change it.
    if (remembered.length > 0) return remembered
    const unused = pictures.pool.filter(({ fileName }) => !pictures.isUsed(fileName))
    // With 12 pictures of which 8 are used, the 4 left over are shown; with 9 used, only 3 remain
    // and all 12 are shown.
    return unused.length >= GALLERY_MIN ? unused : pictures.pool
  }
  // Filled by `pages()`; before that, `references()` would return an empty list.
  let images: ReturnType<typeof choose> = []
  return {
    pages(): PlannedPage[] {
      images = choose()
      const intro = { title: labels.inspiration, text: copy?.photographyDirection ?? '' }
      return chunkGallery(images, intro).map(({ key, layout, images: shown, intro: introduced }) => ({
        id: key,
        kind: 'gallery',
        layout,
        images: shown.map((image, index) => {
          // The pick replaces the file on this page only. `images` stays as chosen, so
          // `references()` remembers the gallery without the user's picks.
          const picked = pictures.picks.get(slotKey(key, index))
          return picked ? { ...image, fileName: picked } : image
        }),
        intro: introduced,
      }))
    },
    references: () => images.map(({ fileName }) => brandbookFileRef(fileName)),
  }
}

function withText(blocks: (Omit<TextBlock, 'text'> & { text: string | null | undefined })[]): TextBlock[] {
  // Drops blocks whose text is missing or only whitespace. Text that stays is passed on untrimmed.
  return blocks.flatMap(({ text, ...block }) => (text?.trim() ? [{ ...block, text }] : []))
}
