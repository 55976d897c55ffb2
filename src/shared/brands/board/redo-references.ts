import type { Brand, MoodImage } from '../brands.ts'

/** What a picture of the board is drawn again with: the brand's logo as it is now, and the references that it had. */
export function redoReferences(
  { logoFileName }: Pick<Brand, 'logoFileName'>,
  image: MoodImage,
): { logoFileName: string | null; fileNames: string[] } {
  const { purpose, patternReferenceFileName, productFileName, referenceFileNames = [] } = image
  const { logoReferenceFileName: earlierLogo = referenceFileNames[0] } = image
  const wantsLogo = image.useLogo ?? (image.kind !== 'clean' && logoFileName !== null)
  const logo = wantsLogo ? logoFileName : null
  // The brand may have another logo by now.
  const sources = wantsLogo ? referenceFileNames.filter((name) => name !== earlierLogo) : referenceFileNames
  const wanted =
    purpose === 'pattern' ? [patternReferenceFileName, logo] : [logo, ...sources, productFileName]
  return { logoFileName: logo, fileNames: [...new Set(wanted.flatMap((name) => name || []))] }
}
