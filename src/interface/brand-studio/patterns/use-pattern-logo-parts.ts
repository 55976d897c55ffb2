/*
 * Turns a brand's logo into outlines for patterns: the full mark and, where they can be told
 * apart, its symbol and wordmark. A watcher on the logo's file fetches the SVG text, `findParts`
 * splits it, and `patternLogo` hands out one part in the shape a pattern recipe takes.
 */
import { shallowRef, watch } from 'vue'
import { buildLogoMark } from '#interface/brands/logo-mark/build-logo-mark.ts'
import { logoLockups } from '#interface/brands/logo-mark/logo-lockups.ts'
import type { LogoSilhouette, VectorLogoMark } from '#interface/brands/logo-mark/logo-mark.ts'
import { useRecoloredLogos } from '#interface/brands/use-recolored-logos.ts'
import type { Brand } from '#shared/brands/brands.ts'
import type { PatternLogo } from '#shared/brands/patterns/pattern-recipes.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'

export const LOGO_PARTS = ['wordmark', 'symbol', 'full'] as const
export type LogoPart = (typeof LOGO_PARTS)[number]

/** What patterns can be drawn with of a brand's logo. Empty while it is looked at, and for a logo without outlines. */
export function usePatternLogoParts(brand: () => Pick<Brand, 'logoSvgFileName'>) {
  const logos = useRecoloredLogos({ fileNames: () => [brand().logoSvgFileName] })
  const parts = shallowRef<Partial<Record<LogoPart, VectorLogoMark>>>({})
  // Numbers the watcher's runs, so that a slow one can tell that a newer one has begun.
  let runs = 0

  watch(
    () => {
      const file = brand().logoSvgFileName
      // An uploaded logo file yields null here, which leaves `parts` empty.
      return isUploadedLogoFile(file) ? null : logos.pristineFor(file)
    },
    async (svg) => {
      runs += 1
      const own = runs
      // Emptied before the wait, so the outlines of the previous logo aren't offered for the new
      // one.
      parts.value = {}
      const found = svg === null ? {} : await findParts(svg).catch(() => ({}))
      // The logo may have changed again meanwhile.
      if (own === runs) parts.value = found
    },
    { immediate: true },
  )

  /** The whole logo where the part isn't known. */
  function patternLogo(part: LogoPart): PatternLogo | null {
    // With only `full` found, asking for 'symbol' gives the full mark; with nothing found the
    // answer is null.
    const mark = parts.value[part] ?? parts.value.full
    return mark ? { d: mark.d, fillRule: mark.fillRule, box: mark.box } : null
  }

  return { parts, patternLogo }
}

async function findParts(svg: string): Promise<Partial<Record<LogoPart, VectorLogoMark>>> {
  const full = await buildLogoMark({ svg })
  // Only a vector mark has the path data that `patternLogo` passes on.
  if (full?.kind !== 'vector') return {}
  const { symbol, wordmark } = (await logoLockups(full)) ?? {}
  // A part that isn't a vector is left out as a key, so the fallback to `full` applies to it.
  return { full, ...(isVector(symbol) && { symbol }), ...(isVector(wordmark) && { wordmark }) }
}

function isVector(mark: LogoSilhouette | undefined): mark is VectorLogoMark {
  return mark?.kind === 'vector'
}
