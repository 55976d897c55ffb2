/*
 * Builds the state that a board's desks start from, with fixed texts and a plan composed by the
 * real rules. The brand goes through the real store, so its tables have to be migrated first.
 * Tests vary the inputs of the plan or overwrite finished fields.
 */
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import type { DirectionRun } from '#main/brands/generation/direction-run.ts'
import { composeBoardPlan, fallbackClassification } from '#shared/brands/board/board-plan.ts'
import type { BrandClassification, PlanFacts } from '#shared/brands/brand-plan.ts'
import type { Brand } from '#shared/brands/brands.ts'

export interface RunDetails {
  brand?: Parameters<typeof createBrand>[0]
  classification?: Partial<BrandClassification> | null
  facts?: Partial<PlanFacts>
  slotCount?: number
  /**
   * Applied last, on the finished run. Facts changed here do not reach the plan, which is already
   * composed; `facts` above does that.
   */
  changes?: Partial<DirectionRun>
}

/** A board that is ready for its desks. The brand is stored. */
export function directionRun(details: RunDetails = {}): DirectionRun {
  const { classification = {}, slotCount = 12, changes } = details
  const facts: PlanFacts = {
    medium: 'photographic',
    hasLogo: false,
    products: [],
    ownPatterns: false,
    ...details.facts,
  }
  // Left out, the classification is the whole fallback; a partial one is laid over it. An explicit
  // null stays null, so the plan is composed without any reading.
  const reading = classification && { ...fallbackClassification(), ...classification }
  return {
    brand: boardBrand(details.brand),
    plan: composeBoardPlan(facts, reading, 'build', slotCount),
    facts,
    medium: { mode: 'photographic', level: 0, note: '' },
    creativePlatform: {
      centralIdea: 'Bread is shown by the hour it was baked.',
      signatureDevice: 'One straight edge of flour across the frame.',
      photographicSignature: 'Hard light from the left.',
      colorLogic: 'Fern owns the walls.',
      typographyRole: 'One word.',
      humanEnergy: 'awake before everyone else',
    },
    illustrationSystem: null,
    styleLayer: 'BRAND STYLE LAYER — art direction, not content.',
    shots: [],
    request: null,
    ...changes,
  }
}

function boardBrand(details: Parameters<typeof createBrand>[0] = {}): Brand {
  const { id } = createBrand({ name: 'Salt', companyDescription: 'A bakery in a harbour town.', ...details })
  // Set after creation, so each brand has these two colours. The colour logic above speaks of Fern
  // by name.
  const brand = updateBrand(id, {
    colors: [
      { hex: '#14532d', name: 'Fern', role: 'dominant' },
      { hex: '#f5f0e6', name: 'Flour', role: 'supporting' },
    ],
  })
  if (!brand) throw new Error('The brand was not stored.')
  return brand
}
