import type { BrandPattern } from '#shared/brands/patterns/pattern-recipes.ts'

/** One page, in pixels. */
export const BRANDBOOK_PAGE = { width: 1280, height: 960 }

export interface BrandbookChapter {
  /** "01" and so on. */
  num: string
  title: string
}

export interface TextBlock {
  label: string
  text?: string
  list?: string[]
  /** Of the audience. */
  age?: { lo: number; hi: number }
}

export interface TextPageContent {
  title: string
  lead?: string
  blocks: TextBlock[]
  cols?: number
  toc?: { num: string; title: string; page: number }[]
}

export interface GalleryImage {
  id: string
  fileName: string | null
  title: string
}

export interface GalleryIntro {
  title: string
  text: string
}

export type GalleryLayout = 'intro' | 'hero' | 'grid' | 'pair' | 'full'

type PageContent =
  | { kind: 'cover'; tagline: string; image: string | null }
  | {
      kind: 'text'
      content: TextPageContent
      image: string | null
      imageMode: 'left' | 'right' | 'background' | 'none'
    }
  | { kind: 'archetype'; rationale: string }
  | { kind: 'specimen'; role: 'heading' | 'body' }
  | { kind: 'type-scale'; usage: string }
  | { kind: 'type-in-use'; image: string; tagline: string }
  | { kind: 'palette'; usage: string; images: string[] }
  | { kind: 'scale' }
  | { kind: 'logo'; rules: string[] }
  | { kind: 'logo-variants'; image: string | null }
  | { kind: 'logo-lockups' }
  | { kind: 'pattern'; pattern: BrandPattern; image: string | null; object: string | null }
  | { kind: 'gallery'; layout: GalleryLayout; images: GalleryImage[]; intro: GalleryIntro | null }

export type BrandbookPage = PageContent & {
  id: string
  chapter: BrandbookChapter | null
  /** The page's number. */
  folio: number
  /** The look: 0, 1 or 2, or 3 for a page that was rewritten. */
  variant: number
}

/** Before the chapters are numbered. */
export type PlannedPage = PageContent & { id: string }

/** A page that has stayed the same is the same object, so that only what has changed is drawn again. */
export function keepUnchangedPages(
  pages: readonly BrandbookPage[],
  before: readonly BrandbookPage[],
): BrandbookPage[] {
  return pages.map((page) => {
    const known = before.find(({ id }) => id === page.id)
    return known && JSON.stringify(known) === JSON.stringify(page) ? known : page
  })
}

/** One picture's place, as the saved state knows it. */
export function slotKey(pageId: string, index: number): string {
  return `${pageId}:${index}`
}

export function pageVariantCount(hasAiPage: boolean): number {
  return hasAiPage ? 4 : 3
}

/** How large a lead is set: short ones like a headline. Sizes are in units of the page. */
export function textSizeBand(text: string): { display: boolean; size: number } {
  if (text.length <= 90) return { display: true, size: 44 }
  if (text.length < 220) return { display: false, size: 26 }
  return { display: false, size: text.length < 380 ? 22 : 19 }
}

/** After the first page of a gallery its layouts take turns. */
const GALLERY_CYCLE: { layout: GalleryLayout; count: number }[] = [
  { layout: 'hero', count: 3 },
  { layout: 'grid', count: 4 },
  { layout: 'pair', count: 2 },
  { layout: 'full', count: 1 },
]

export interface GalleryPage {
  key: string
  layout: GalleryLayout
  images: GalleryImage[]
  intro: GalleryIntro | null
}

export function chunkGallery(images: readonly GalleryImage[], intro: GalleryIntro): GalleryPage[] {
  if (images.length === 0) return []
  const pages: GalleryPage[] = [{ key: 'gallery-0', layout: 'intro', images: images.slice(0, 2), intro }]
  let rest = images.slice(2)
  while (rest.length > 0) {
    const next = GALLERY_CYCLE[(pages.length - 1) % GALLERY_CYCLE.length]!
    const { layout, count } =
      next.count <= rest.length ? next : (GALLERY_CYCLE.find((known) => known.count === rest.length) ?? next)
    pages.push({ key: `gallery-${pages.length}`, layout, images: rest.slice(0, count), intro: null })
    rest = rest.slice(count)
  }
  return pages
}
