import { type AdminModel, configuredResolution } from '../maker/admin-models.ts'
import { IMAGE_RESOLUTIONS, modelImageResolutions } from './generation-rules.ts'

export type PricedModel = Pick<AdminModel, 'resolution' | 'estimatedPriceCents' | 'supportedParameters'>

/** Providers ask about half as much again for each higher resolution. */
const PRICE_PER_STEP = 1.5
/** Sending references costs this much more, whatever their number. */
const REFERENCES_CENTS = 5

/**
 * What one picture costs, by the resolution that is asked for; without one, by the model's own. Null when the catalogue
 * names no price. Every button, question and limit goes by this, and so does the log. The tags that the library gives a
 * new picture are left out: they cost a fortieth of a cent, and prices are shown in whole ones.
 */
export function picturePriceCents(model: PricedModel | null, resolution?: string | null): number | null {
  const price = model?.estimatedPriceCents ?? null
  if (!model || price === null) return null
  const offered = modelImageResolutions(model.supportedParameters)
  // What a model doesn't list it isn't sent: then it draws as the catalogue has priced it.
  const sent = offered.find((one) => one === resolution)
  if (!sent) return price
  const priced = offered.find((one) => one === configuredResolution(model)) ?? offered[0] ?? sent
  // Not every provider asks less for a smaller one.
  const steps = Math.max(0, IMAGE_RESOLUTIONS.indexOf(sent) - IMAGE_RESOLUTIONS.indexOf(priced))
  return price * PRICE_PER_STEP ** steps
}

export function picturePriceUsd(model: PricedModel | null, resolution?: string | null): number | null {
  const cents = picturePriceCents(model, resolution)
  return cents === null ? null : cents / 100
}

/** What an order costs beside its pictures. The scene check reads each prompt with its references. */
export function referencesCostCents(order: { hasReferences: boolean; checkedPrompts: number }): number {
  return order.hasReferences ? REFERENCES_CENTS + order.checkedPrompts : 0
}
