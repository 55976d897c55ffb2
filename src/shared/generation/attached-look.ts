import { logosAmongReferences } from '../canvas/reference-roles.ts'
import { tellsOfStyleSheet } from '../styles/styles.ts'

/** The references that brand and style brought into an image. */
export interface AttachedLook {
  logoFileNames: string[]
  styleSheetFileName: string | null
}

/** Only the words that went to the model tell it: logo and sheet may have been replaced or deleted since. */
export function attachedLook(fullPrompt: string | null, referenceFileNames: readonly string[]): AttachedLook {
  const logos = logosAmongReferences(fullPrompt)
  return {
    logoFileNames: referenceFileNames.filter((_, index) => logos.includes(index)),
    styleSheetFileName: (tellsOfStyleSheet(fullPrompt) && referenceFileNames.at(-1)) || null,
  }
}
