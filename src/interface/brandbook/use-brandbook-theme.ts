/*
 * Turns a brand into the reactive theme its book is drawn with. The file names come from the
 * brand, `drawings` delivers their SVG text, two watchers build the main and the negative mark
 * from it, and `theme` follows the marks, the versions, the brand and `dark`. Building is
 * asynchronous, so each mark has its own `latestWork`, which lets only the newest run write the
 * result. `logoReady` waits for the main file first and then for the runs; the fonts are not
 * waited for.
 */
import { until } from '@vueuse/core'
import { computed, shallowRef, watch } from 'vue'
import { loadFontStylesheet } from '#interface/brands/brand-font-loading.ts'
import { logoSvgDataUrl } from '#interface/brands/brand-logo-display.ts'
import { buildLogoMark } from '#interface/brands/logo-mark/build-logo-mark.ts'
import { logoLockups } from '#interface/brands/logo-mark/logo-lockups.ts'
import type { LogoSilhouette } from '#interface/brands/logo-mark/logo-mark.ts'
import { useRecoloredLogos } from '#interface/brands/use-recolored-logos.ts'
import { selectedFontSet, setBody, setHeading } from '#shared/brands/brand-fonts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import { brandbookTheme, type LogoVersions } from './brandbook-theme.ts'

const LOGO_PATIENCE_MS = 10_000

/** What the pages of a brand's book take from it. Its logo and its typefaces are looked for only while it is `active`. */
export function useBrandbookTheme(
  brand: () => Brand,
  active: () => boolean,
  dark: () => boolean = () => false,
) {
  const logoFiles = computed(() => {
    const { logoSvgFileName: svg, logoVariants } = brand()
    const { negative = null, mono = null, colored = [] } = logoVariants
    return { svg, negative, mono, colored }
  })
  const drawings = useRecoloredLogos({
    fileNames: () => {
      const { svg, negative, mono, colored } = logoFiles.value
      return active() ? [svg, negative, mono, ...colored] : []
    },
  })
  // A file known to be missing counts as arrived, so nothing waits for it.
  const isOnItsWay = (name: string | null) =>
    name !== null && drawings.pristineFor(name) === null && !drawings.isMissing(name)

  const logo = shallowRef<LogoSilhouette | null>(null)
  const negative = shallowRef<LogoSilhouette | null>(null)
  const logoWork = latestWork(logo)
  const negativeWork = latestWork(negative)

  watch(
    () => {
      const { svg } = logoFiles.value
      // On null the callback below returns at once, so the mark built last stays while the book is
      // inactive.
      if (!active() || isOnItsWay(svg)) return null
      return { file: svg, svg: drawings.pristineFor(svg), rasterFileName: brand().logoFileName }
    },
    (source, before) => {
      // The getter makes a new object each time, so only the content can tell whether anything
      // changed. After a null the mark is built again.
      if (!source || JSON.stringify(source) === JSON.stringify(before)) return
      const uploaded = isUploadedLogoFile(source.file)
      logoWork.start(async () => {
        const mark = await buildLogoMark({ ...source, uploaded })
        return mark && !uploaded ? { ...mark, lockups: await logoLockups(mark) } : mark
      })
    },
    { immediate: true },
  )
  // Unlike the main logo, a missing drawing starts a run too: it clears the old mark and outdates
  // a build still going on.
  watch(
    () => (active() ? drawings.pristineFor(logoFiles.value.negative) : null),
    (svg) =>
      negativeWork.start(async () =>
        svg ? buildLogoMark({ svg, rasterFileName: null, uploaded: true }) : null,
      ),
    { immediate: true },
  )

  watch(
    () => active() && selectedFontSet(brand().fonts),
    (set) => {
      if (!set) return
      for (const [role, face] of [
        ['heading', setHeading(set)],
        ['body', setBody(set)],
      ] as const) {
        if (face.source !== 'google') continue
        // Apart, as a family without a bold weight would otherwise not come at all.
        loadFontStylesheet(`brandbook-font-${role}`, [face.family], '400')
        loadFontStylesheet(`brandbook-font-${role}-bold`, [face.family], '700')
      }
    },
    { immediate: true },
  )

  const versions = computed((): LogoVersions => {
    const { mono, colored } = logoFiles.value
    const address = (name: string | null) => {
      const svg = drawings.pristineFor(name)
      return svg && logoSvgDataUrl(svg)
    }
    return {
      negative: negative.value,
      mono: address(mono),
      colored: colored.flatMap((name) => {
        const src = address(name)
        // A version without a drawing is left out, so this list can be shorter than the list of
        // files.
        return src ? [{ src, name: brand().logoVariants.names?.[name] ?? null }] : []
      }),
    }
  })

  return {
    theme: computed(() => brandbookTheme(brand(), logo.value, dark(), versions.value)),
    /** Resolves when nothing of the logo is on its way any more. */
    logoReady: async (): Promise<void> => {
      // After the timeout `until` resolves without an error, and the wait goes on with what there
      // is.
      await until(() => isOnItsWay(logoFiles.value.svg)).toBe(false, { timeout: LOGO_PATIENCE_MS })
      await Promise.all([logoWork.settled(), negativeWork.settled()])
    },
  }
}

/** Of several runs only the last one counts. */
function latestWork(result: { value: LogoSilhouette | null }) {
  let latest: Promise<void> = Promise.resolve()
  let turn = 0

  async function run(work: () => Promise<LogoSilhouette | null>, ownTurn: number): Promise<void> {
    // A failed build ends as null, so `settled` does not reject and `Promise.all` above gets
    // through.
    const mark = await work().catch(() => null)
    // If run 1 ends after run 2 has started, 1 is not 2 and its mark is dropped.
    if (ownTurn === turn) result.value = mark
  }

  return {
    start(work: () => Promise<LogoSilhouette | null>): void {
      turn += 1
      latest = run(work, turn)
    },
    settled: () => latest,
  }
}
