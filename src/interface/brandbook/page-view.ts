/*
 * Turns a planned page into the Vue component that draws it and the props which that component
 * receives. The page's own fields become the props once `id` and `kind` are split off. The kind
 * then decides which of them are dropped and which values are added from the surroundings, so a
 * component gets only what is listed for its kind.
 */
import type { Component } from 'vue'
import type { Brand } from '#shared/brands/brands.ts'
import type { BrandbookPage } from './brandbook-pages.ts'
import BrandsBrandbookArchetype from './pages/BrandsBrandbookArchetype.vue'
import BrandsBrandbookCover from './pages/BrandsBrandbookCover.vue'
import BrandsBrandbookGallery from './pages/BrandsBrandbookGallery.vue'
import BrandsBrandbookLogo from './pages/BrandsBrandbookLogo.vue'
import BrandsBrandbookLogoLockups from './pages/BrandsBrandbookLogoLockups.vue'
import BrandsBrandbookLogoVariants from './pages/BrandsBrandbookLogoVariants.vue'
import BrandsBrandbookPalette from './pages/BrandsBrandbookPalette.vue'
import BrandsBrandbookPattern from './pages/BrandsBrandbookPattern.vue'
import BrandsBrandbookScale from './pages/BrandsBrandbookScale.vue'
import BrandsBrandbookSpecimen from './pages/BrandsBrandbookSpecimen.vue'
import BrandsBrandbookTextPage from './pages/BrandsBrandbookTextPage.vue'
import BrandsBrandbookTypeInUse from './pages/BrandsBrandbookTypeInUse.vue'
import BrandsBrandbookTypeScale from './pages/BrandsBrandbookTypeScale.vue'

/**
 * Keyed by the union of page kinds, so a new kind fails type checking until it has a component
 * here.
 */
const COMPONENTS: Record<BrandbookPage['kind'], Component> = {
  cover: BrandsBrandbookCover,
  text: BrandsBrandbookTextPage,
  archetype: BrandsBrandbookArchetype,
  specimen: BrandsBrandbookSpecimen,
  'type-scale': BrandsBrandbookTypeScale,
  'type-in-use': BrandsBrandbookTypeInUse,
  palette: BrandsBrandbookPalette,
  scale: BrandsBrandbookScale,
  logo: BrandsBrandbookLogo,
  'logo-variants': BrandsBrandbookLogoVariants,
  'logo-lockups': BrandsBrandbookLogoLockups,
  pattern: BrandsBrandbookPattern,
  gallery: BrandsBrandbookGallery,
}

interface PageSurroundings {
  brand: Brand
  /** Of the cover. */
  tagline: string
  idPrefix: string
}

/** The component that draws a page, with what it is given. */
export function pageView(
  page: BrandbookPage,
  { brand, tagline, idPrefix }: PageSurroundings,
): { is: Component; props: Record<string, unknown> } {
  // The rest pattern makes a new shallow object, so the deletions and additions below leave the
  // planned page itself untouched.
  const { id: pageId, kind, ...given } = page
  const props: Record<string, unknown> = given
  if (kind === 'cover') {
    delete props['chapter']
    delete props['folio']
  }
  if (['text', 'type-in-use', 'palette', 'logo-variants', 'pattern', 'gallery'].includes(kind)) {
    props['pageId'] = pageId
  }
  // `type-in-use` stands in both lists and gets `pageId` and `brand`. Its tagline is already a
  // field of the page, whereas `type-scale` needs the one from the surroundings.
  if (['archetype', 'type-scale', 'type-in-use'].includes(kind)) props['brand'] = brand
  if (kind === 'type-scale') props['tagline'] = tagline
  if (kind === 'pattern') props['idPrefix'] = idPrefix
  return { is: COMPONENTS[kind], props }
}
