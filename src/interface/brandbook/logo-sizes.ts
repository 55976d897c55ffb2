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

/** Letters that are more than a plain one with an accent. */
const SPELLINGS: Record<string, string> = {
  ł: 'l',
  ø: 'o',
  đ: 'd',
  ı: 'i',
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
}

/** The brand's name as it could be an account's. */
export function brandHandle(name: string): string {
  const plain = name
    .toLowerCase()
    .normalize('NFD')
    .replaceAll(/[łøđıßæœ]/g, (letter) => SPELLINGS[letter] ?? '')
  return plain.replaceAll(/[^a-z0-9]+/g, '') || 'brand'
}
