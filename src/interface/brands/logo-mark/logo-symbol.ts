import type { PatternLogo } from '#shared/brands/patterns/pattern-recipes.ts'
import { buildLogoMark } from './build-logo-mark.ts'
import { logoLockups } from './logo-lockups.ts'

/** The outlines of the logo without its name, or of all of it where the two can't be told apart. */
export async function logoSymbol(svg: string): Promise<PatternLogo | null> {
  const mark = await buildLogoMark({ svg })
  if (mark?.kind !== 'vector') return null
  const symbol = (await logoLockups(mark))?.symbol
  const { d, fillRule, box } = symbol?.kind === 'vector' ? symbol : mark
  return { d, fillRule, box: { ...box } }
}
