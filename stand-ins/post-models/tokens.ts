import { contrastRatio } from '#shared/colors.ts'
import { SOCIAL_COLOR_TOKENS } from '#shared/social/social-template.ts'

/** The palette as a prompt lists it: what each colour token is. */
export type Tokens = ReadonlyMap<string, string>

export function readTokens(prompt: string): Tokens {
  const listed = [...prompt.matchAll(/^ {2}(\w+)(?: \([^)]*\))?: (#[\da-f]{6})/gim)]
  const tokens = new Map(listed.map(([, token = '', hex = '']) => [token, hex]))
  const [paper, ink] = [tokens.get('paper') ?? '#ffffff', tokens.get('ink') ?? '#111111']
  return new Map(
    SOCIAL_COLOR_TOKENS.map((token) => [
      token,
      tokens.get(token) ?? (/ink|accent|supporting/.test(token) ? ink : paper),
    ]),
  )
}

export function contrast(tokens: Tokens, a: string, b: string): number {
  return contrastRatio(hexOf(tokens, a), hexOf(tokens, b))
}

function hexOf(tokens: Tokens, color: string): string {
  return color.startsWith('#') ? color : (tokens.get(color) ?? '#888888')
}

/** What reads best on a ground. */
export function readableOn(tokens: Tokens, ground: string): 'ink' | 'paper' {
  return contrast(tokens, 'ink', ground) >= contrast(tokens, 'paper', ground) ? 'ink' : 'paper'
}

/** The first colour that stands out on a ground. For large things and forms; with 4.5 for small copy. */
export function popOn(
  tokens: Tokens,
  ground: string,
  least = 3,
  wanted: readonly string[] = ['accent', 'secondary', 'supporting', 'dominant'],
): string {
  return wanted.find((token) => contrast(tokens, token, ground) >= least) ?? readableOn(tokens, ground)
}

/** For a form that belongs to its ground: seen, but quiet. */
export function quietOn(tokens: Tokens, ground: string): { fill: string; opacity?: number } {
  const near = ['secondary', 'supporting', 'dominant', 'accent'].find((token) => {
    const ratio = contrast(tokens, token, ground)
    return ratio > 1.12 && ratio < 2.6
  })
  return near ? { fill: near } : { fill: readableOn(tokens, ground), opacity: 0.14 }
}

/** The first of the grounds on which small copy can be read; else the one where it reads best. */
export function groundOf(tokens: Tokens, wanted: readonly string[]): string {
  const legibility = (ground: string) => contrast(tokens, readableOn(tokens, ground), ground)
  const [best = 'paper'] = wanted.toSorted((a, b) => legibility(b) - legibility(a))
  return wanted.find((ground) => legibility(ground) >= 4.6) ?? best
}

/** The fill of a pill or a sticker, which has to be seen on its ground and to carry small words. */
export function badgeOn(tokens: Tokens, ground: string): string {
  const wanted = ['accent', 'secondary', 'supporting', 'dominant'].filter(
    (token) => contrast(tokens, token, ground) >= 1.6,
  )
  return groundOf(tokens, [...wanted, readableOn(tokens, ground)])
}
