/*
 * Builds a brand in memory that looks finished, with five patterns derived from one base recipe.
 * Callers pass the fields they want different, and those are spread last, so they win over the
 * defaults.
 */
import type { Brand } from '#shared/brands/brands.ts'
import {
  type BrandPattern,
  PATTERN_GENERATOR_VERSION,
  type PatternRecipe,
} from '#shared/brands/patterns/pattern-recipes.ts'

const RECIPE: PatternRecipe = {
  motif: 'lines',
  layout: 'grid',
  size: 60,
  gap: 0.6,
  weight: 0.3,
  rotate: 0,
  organic: 0,
  sides: 0,
  lineShape: 'wave',
  random: false,
  seed: 7,
  background: '#f4efe4',
  colors: ['#1c4b3c'],
}

/**
 * Runs while the module loads. The function below is hoisted, but `RECIPE` is a constant and has
 * to stay above this list.
 */
const PATTERNS = [
  pattern('waves', 'Tide', null, {}),
  pattern('terrazzo', 'Shore', null, {
    motif: 'terrazzo',
    colors: ['#1c4b3c', '#e2725b', '#f2c14e'],
    organic: 0.6,
  }),
  pattern('waves-2', 'Tide, stronger', 'waves', { background: '#1c4b3c', colors: ['#f2c14e'], weight: 0.5 }),
  pattern('storm', 'Storm', null, { organic: 1.4, size: 24, gap: 0.2, colors: ['#1c4b3c', '#f2c14e'] }),
  pattern('dots', 'Pebbles', null, { motif: 'dots', sides: 9, organic: 1.2, size: 50, colors: ['#e2725b'] }),
]

function pattern(
  id: string,
  name: string,
  parentId: string | null,
  changes: Partial<PatternRecipe>,
): BrandPattern {
  // A shallow merge: given `colors` replace the base list instead of adding to it.
  const recipe = { ...RECIPE, ...changes }
  // The source follows from the parent: `waves-2` comes from `waves` and counts as an edit, while
  // the others have no parent and count as `ai`.
  return {
    id,
    brandId: 'sample',
    parentId,
    source: parentId ? 'edit' : 'ai',
    name,
    why: '',
    use: 'packaging',
    recipe,
    generatorVersion: PATTERN_GENERATOR_VERSION,
    createdAt: 0,
  }
}

/** A finished brand that nobody stored, with what the parts of the brand studio read. */
export function sampleBrand(changes: Partial<Brand> = {}): Brand {
  const brand: Partial<Brand> = {
    id: 'sample',
    name: 'Nordlys',
    status: 'done',
    colors: [
      { hex: '#1c4b3c', name: 'Fjord', role: 'dominant' },
      { hex: '#f4efe4', name: 'Oat', role: 'secondary' },
      { hex: '#e2725b', name: 'Coral', role: 'accent' },
      { hex: '#f2c14e', name: 'Midnight sun', role: 'supporting' },
      { hex: '#12211c', name: '', role: 'additional' },
    ],
    patterns: PATTERNS,
    patternSelection: ['terrazzo'],
    logoFileName: null,
    logoSvgFileName: null,
    logoVariants: {},
    ...changes,
  }
  // The cast hides what is not set: `fonts`, for one, is undefined unless the caller passes it.
  return brand as Brand
}
