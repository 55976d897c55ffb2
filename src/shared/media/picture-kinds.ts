interface PictureKind {
  /** How the names of its files begin. */
  prefix: string
  /** Working files that the library doesn't show. */
  isHidden?: true
  /** A file that can't have its own name when it arrives in a pack gets another one of its kind. */
  isKeptByPacks?: true
  /** With what it is uploaded to the user's drive. Everything else stays here. */
  drive?: DriveCategory
}

export type DriveCategory = 'generations' | 'brand' | 'cutouts' | 'upscales'

/**
 * What a file of the media folder is, by its name. The longer of two prefixes that begin alike comes first. The
 * library's tabs list one kind each.
 */
export const PICTURE_KINDS = {
  generated: { prefix: 'gen-', drive: 'generations' },
  patternReference: { prefix: 'brand-pattern-', isHidden: true },
  uploadedLogo: { prefix: 'brand-logo-upload-', isKeptByPacks: true },
  logoVariant: { prefix: 'brand-logo-variant-', isKeptByPacks: true },
  brandLogo: { prefix: 'brand-logo-', isKeptByPacks: true },
  brand: { prefix: 'brand-', drive: 'brand' },
  post: { prefix: 'post-', drive: 'brand' },
  logo: { prefix: 'logo-', isKeptByPacks: true },
  upload: { prefix: 'ref-', isKeptByPacks: true },
  pose: { prefix: 'pose-', isKeptByPacks: true },
  cutout: { prefix: 'cutout-', drive: 'cutouts' },
  upscale: { prefix: 'upscale-', drive: 'upscales' },
  photoEditWork: { prefix: 'photo-edit-internal-', isHidden: true },
  effectStep: { prefix: 'shader-step-', isHidden: true },
  characterFace: { prefix: 'character-face-', isHidden: true },
  characterBody: { prefix: 'character-body-', isHidden: true },
} as const satisfies Record<string, PictureKind>

/** The table as a list, for questions to all kinds. */
export const ALL_PICTURE_KINDS: readonly PictureKind[] = Object.values(PICTURE_KINDS)

export function isHiddenPicture(fileName: string): boolean {
  return ALL_PICTURE_KINDS.some(({ prefix, isHidden }) => isHidden && fileName.startsWith(prefix))
}
