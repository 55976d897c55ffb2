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

/** The text in small letters without accents, so that "lodz" finds "Łódź". */
export function plainLetters(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFD')
    .replaceAll(/\p{Diacritic}/gu, '')
    .replaceAll(/[łøđıßæœ]/g, (letter) => SPELLINGS[letter] ?? '')
}
