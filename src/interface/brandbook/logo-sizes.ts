import { plainLetters } from '#shared/plain-letters.ts'

/** How large a mark stands on its plate, with the room to keep free around it. */
export function clearSpaceSizes(
  aspect: number,
  capHeight: number | undefined,
): { width: number; height: number; padding: number } {
  const unit = capHeight ?? 0.25 * Math.min(aspect, 1)
  const height = Math.min(320, 480 / aspect, 600 / (aspect + 2 * unit), 560 / (1 + 2 * unit))
  return {
    width: Math.round(height * aspect),
    height: Math.round(height),
    padding: Math.round(height * unit),
  }
}

/** The brand's name as it could be an account's. */
export function brandHandle(name: string): string {
  return plainLetters(name).replaceAll(/[^a-z0-9]+/g, '') || 'brand'
}
