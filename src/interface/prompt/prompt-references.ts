import { type AdminModel, referenceLimit } from '#shared/maker/admin-models.ts'
import { MAX_REFERENCE_IMAGES } from '#shared/generation/generation-rules.ts'
import { translate } from '../messages.ts'

/** A character comes with its face and its body. */
const CHARACTER_SHEETS = 2

/** What goes to the model beside the user's own references. */
export interface AttachedReferences {
  brandLogo: boolean
  styleSheet: boolean
  character: boolean
}

/** How many images the model takes. One that isn't in the catalogue gets the benefit of the doubt. */
export function maxReferences(model: AdminModel | null): number {
  if (!model) return MAX_REFERENCE_IMAGES
  return Math.min(MAX_REFERENCE_IMAGES, referenceLimit(model.supportedParameters))
}

/** How many references of their own the user may have. */
export function referenceRoom(max: number, attached: AttachedReferences): number {
  return Math.max(0, max - countAttached(attached))
}

/** Why the model can't take what would be sent; null when it can. */
export function referenceWarning(max: number, own: number, attached: AttachedReferences): string | null {
  const total = own + countAttached(attached)
  if (total <= max) return null
  if (max > 0) {
    return translate(attached.brandLogo ? 'promptBox.brandLogoReferenceLimit' : 'promptBox.referenceLimit', {
      max,
    })
  }
  if (attached.styleSheet) return translate('promptBox.styleUnsupported')
  return translate(attached.brandLogo ? 'promptBox.brandLogoUnsupported' : 'promptBox.referencesUnsupported')
}

function countAttached({ brandLogo, styleSheet, character }: AttachedReferences): number {
  return Number(brandLogo) + Number(styleSheet) + (character ? CHARACTER_SHEETS : 0)
}
