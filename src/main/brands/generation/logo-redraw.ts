import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { requireBrand } from '../brand-store.ts'
import { requireBrandKey } from './brand-balance.ts'
import { activeBrandLogoGenerations } from './brand-tasks.ts'
import { craftLogoConcepts } from './logo-concepts.ts'
import { generateBrandLogo } from './logo-drawing.ts'

/** Has a new logo drawn in the place of the one that the brand has. */
export async function redrawBrandLogo(id: string, request: string): Promise<Brand> {
  const brand = requireBrand(id)
  requireBrandKey()
  // Nothing else may work on the brand until its new logo is there.
  activeBrandLogoGenerations.add(id)
  try {
    const { logoIdea: idea, logoFileName: fileName } = brand
    const current = fileName ? { idea, fileName } : null
    const [concept] = await craftLogoConcepts(brand, 1, { request, current })
    if (!concept) throw failure('errors.logo.concept')
    const { logoIdea, logoSummary } = concept
    const logo = await generateBrandLogo({ brandId: id, brand, logoIdea, logoSummary })
    const redrawn = requireBrand(id)
    // Whoever chose another logo meanwhile keeps it.
    if (redrawn.logoFileName !== logo.fileName) throw failure('errors.logo.changed')
    return redrawn
  } finally {
    activeBrandLogoGenerations.delete(id)
  }
}
