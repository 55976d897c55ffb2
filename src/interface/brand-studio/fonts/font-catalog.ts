import { computed, ref, shallowRef } from 'vue'
import type { FontFace } from '#shared/brands/brand-fonts.ts'
import { bridge } from '#interface/bridge.ts'
import { currentLanguage } from '#interface/messages.ts'
import { guessFontCategory } from './font-names.ts'

/** What a browser tells of one installed font; a family has one for each of its styles. */
interface InstalledFont {
  family: string
}

const googleFonts = shallowRef<FontFace[]>([])
const localFonts = shallowRef<FontFace[]>([])
const localSupported = ref(true)
const allFonts = computed(() => [...localFonts.value, ...googleFonts.value])

let webRead: Promise<void> | undefined
let localRead: Promise<void> | undefined

/** Every typeface that a brand can have: those of this computer and those of the web. Read once for all pickers. */
export function useFontCatalog() {
  const loading = ref(false)
  const error = ref<string | null>(null)

  async function load(): Promise<void> {
    const hasLocal = localFonts.value.length > 0 || !localSupported.value
    if (googleFonts.value.length > 0 && hasLocal) return
    loading.value = true
    error.value = null
    if (!hasLocal) localRead ??= readLocalFonts()
    // A list that couldn't be had is asked for again by the next picker.
    if (googleFonts.value.length === 0) webRead ??= readWebFonts().finally(() => (webRead = undefined))
    try {
      await Promise.all([localRead, webRead])
    } catch (cause) {
      error.value = cause instanceof Error ? cause.message : String(cause)
    } finally {
      loading.value = false
    }
  }

  return { load, loading, error, googleFonts, localFonts, allFonts, localSupported }
}

async function readWebFonts(): Promise<void> {
  const answer = await bridge.listGoogleFonts()
  if (!answer.ok) throw new Error(answer.error)
  googleFonts.value = answer.fonts.map(({ family, category }) => ({ family, category, source: 'google' }))
}

async function readLocalFonts(): Promise<void> {
  const query = (window as { queryLocalFonts?: () => Promise<InstalledFont[]> }).queryLocalFonts
  try {
    if (!query) throw new Error('This browser tells of no fonts.')
    const installed = await query.call(window)
    const families = new Set(installed.map(({ family }) => family.trim()).filter(Boolean))
    localFonts.value = [...families]
      .toSorted((a, b) => a.localeCompare(b, currentLanguage.value))
      .map((family) => ({ family, category: guessFontCategory(family), source: 'local' }))
  } catch {
    // Without them the fonts of the web are still there.
    localSupported.value = false
  }
}
