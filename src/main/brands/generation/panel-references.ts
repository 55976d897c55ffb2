import { findMediaFile } from '#main/media/media-folder.ts'
import type { MoodImage } from '#shared/brands/brands.ts'

/** The files that a picture is drawn from, with what each of them is to it. */
export interface PanelReferences {
  pattern: string | null
  logo: string | null
  product: string | null
  /** All of them, in the order in which the model counts them. */
  names: string[]
}

/** The first reference that is neither pattern nor product is the logo, as long as the picture shows it. */
export function orderPanelReferences(image: MoodImage, fileNames: readonly string[]): PanelReferences {
  const product = image.productFileName ?? null
  const pattern = fileNames.find((name) => name === image.patternReferenceFileName) ?? null
  const logo = (image.useLogo && fileNames.find((name) => name !== pattern && name !== product)) || null
  const leading = [pattern, logo].filter((name) => name !== null)
  return { pattern, logo, product, names: [...new Set([...leading, ...fileNames])] }
}

export interface AttachedFile {
  name: string
  path: string
}

/** A file that has left the library is passed over. */
export function attachReferences(names: readonly string[], limit: number): AttachedFile[] {
  const present = names.flatMap((name) => {
    const file = findMediaFile(name)
    return file.ok && file.fullPath ? [{ name, path: file.fullPath }] : []
  })
  return present.slice(0, limit)
}

/** Tells the model what each attached file is for. They are counted from 1, in the order in which they are sent. */
export function referenceInstructions(
  { pattern, logo, product }: PanelReferences,
  attached: readonly AttachedFile[],
  isDrawn = false,
): string[] {
  const number = (wanted: string | null) => attached.findIndex(({ name }) => name === wanted) + 1
  const named = [
    { position: number(pattern), instruction: PATTERN_INSTRUCTION },
    { position: number(logo), instruction: LOGO_INSTRUCTION },
    { position: number(product), instruction: PRODUCT_INSTRUCTION },
  ].filter(({ position }) => position > 0)
  const others = named.length > 0 ? 'The remaining input references are' : 'The input references are'
  return [
    ...named.map(({ position, instruction }) => `INPUT REFERENCE ${position} ${instruction}`),
    ...(attached.length > named.length ? [`${others} ${SOURCE_INSTRUCTION}`] : []),
    ...(isDrawn && (pattern ?? product) ? [DRAWN_INSTRUCTION] : []),
  ]
}

const PATTERN_INSTRUCTION =
  "is the brand's own repeat pattern, shown at its real scale on the printed surface. Print exactly this repeat at exactly this scale on the object's printed surface; it may only follow the folds, curves and perspective of the object. Never redraw, simplify, recolour, enlarge or replace it."

const LOGO_INSTRUCTION =
  "is the brand's logo. The image must visibly include this exact mark, recognisable and undistorted, at a believable scale on a real surface or as an element of the layout. Never invent, redraw, replace or misspell it. The neutral canvas around the mark is not part of the logo."

const PRODUCT_INSTRUCTION =
  "is a photo of the brand's real product. The image must show this exact product, never a look-alike: the same silhouette, proportions, materials, colours, label layout and printed text. Show one of it unless the prompt asks for more. Place it into the scene at a believable size, with light, shadows, reflections and perspective that match the scene; ignore the background and the lighting of the reference."

/** For a brand that draws: its packshots speak of a studio, its products come as photographs. */
const DRAWN_INSTRUCTION =
  'The medium of the brand decides how all of this is drawn, a studio packshot included; the references decide what is seen.'

const SOURCE_INSTRUCTION =
  "visual source material that the user selected. Use their relevant subject, composition or details as the user's request directs; never silently ignore them."
