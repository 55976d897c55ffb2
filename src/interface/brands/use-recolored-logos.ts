import { reactive, shallowReactive, shallowRef, watch } from 'vue'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import {
  BLACK,
  readLogoColors,
  recolorLogoSvg,
  stripLogoColorAttrs,
  WHITE,
  type LogoColors,
} from '#shared/media/logo-svg.ts'
import { optionalBridge } from '../bridge.ts'
import { logoSvgDataUrl } from './brand-logo-display.ts'
import { mediaUrl } from '#interface/media/media-urls.ts'
import { failureSentence } from '#shared/failures.ts'

interface LogoMaster {
  /** Black on white, whatever colours the logo has now. */
  pristine: string
  colors: LogoColors
  version: number
}

/** How often each logo was recoloured since the studio started. */
const versions = reactive(new Map<string, number>())

/** Also belongs into the key of whatever else is drawn from the file and kept. */
export function logoSvgVersion(fileName: string): number {
  return versions.get(fileName) ?? 0
}

/** Colours a stored logo anew. Everything that shows it follows. */
export async function recolorLogo(request: {
  fileName: string
  foreground: string
  background: string
}): Promise<IpcResult> {
  const { fileName } = request
  if (isUploadedLogoFile(fileName)) {
    return { ok: false, error: failureSentence('errors.logo.own') }
  }
  if (!optionalBridge.recolorSvg) return { ok: false, error: 'The bridge is unavailable.' }
  const answer = await optionalBridge.recolorSvg(request)
  if (!answer.ok) return answer
  versions.set(fileName, logoSvgVersion(fileName) + 1)
  return { ok: true }
}

/** Logos drawn on the spot in any two colours, so that a choice shows before it is stored. */
export function useRecoloredLogos(options: {
  fileNames: () => (string | null | undefined)[]
  fg?: () => string
  bg?: () => string
}) {
  const masters = shallowRef<ReadonlyMap<string, LogoMaster>>(new Map())
  const underway = new Set<string>()
  /** They could not be loaded, the last time that it was tried. */
  const missing = shallowReactive(new Set<string>())

  watch(
    () =>
      options
        .fileNames()
        .filter((name) => name !== null && name !== undefined)
        .map((name) => [name, logoSvgVersion(name)] as const),
    (watched) => {
      for (const [name, version] of watched) void load(name, version)
    },
    { immediate: true },
  )

  async function load(name: string, version: number): Promise<void> {
    const key = `${version}/${name}`
    const isKnown = masters.value.get(name)?.version === version
    if (!/\.svg$/i.test(name)) return void missing.add(name)
    if (isKnown || underway.has(key)) return
    underway.add(key)
    try {
      const response = await fetch(`${mediaUrl('svg-master', name)}?v=${version}`)
      if (!response.ok) return void missing.add(name)
      const svg = await response.text()
      // A slow answer must not bring back the colours before.
      if ((masters.value.get(name)?.version ?? -1) > version) return
      const master = { pristine: stripLogoColorAttrs(svg), colors: readLogoColors(svg), version }
      masters.value = new Map(masters.value).set(name, master)
      missing.delete(name)
    } catch {
      // Whoever shows the logo falls back to its ordinary preview.
      missing.add(name)
    } finally {
      underway.delete(key)
    }
  }

  function pristineFor(name: string | null | undefined): string | null {
    return masters.value.get(name ?? '')?.pristine ?? null
  }

  return {
    pristineFor,
    /** Nothing of it is on its way any more. */
    isMissing: (name: string) => missing.has(name),
    /** An address of the drawn logo; null until it is loaded. */
    srcFor(name: string | null | undefined): string | null {
      const pristine = pristineFor(name)
      if (pristine === null) return null
      const colors = { foreground: options.fg?.() ?? BLACK, background: options.bg?.() ?? WHITE }
      return logoSvgDataUrl(isUploadedLogoFile(name) ? pristine : recolorLogoSvg(pristine, colors))
    },
    /** The colours that the logo was last stored in. */
    embeddedColorsFor(name: string | null | undefined): { foreground: string; background: string } | null {
      const colors = masters.value.get(name ?? '')?.colors
      if (!colors) return null
      return { foreground: colors.foreground ?? BLACK, background: colors.background ?? WHITE }
    },
  }
}
