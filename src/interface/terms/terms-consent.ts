/*
 * Holds the accepted version of the terms in refs shared by all callers, filled at import from the
 * page's copy and corrected once from the settings. Accepting updates the ref and both stores.
 * `needsConsent` stays false until the settings have been read, so that nobody is asked whose
 * acceptance is known only there.
 */
import { computed, ref } from 'vue'
import { readSetting, readStored, store, writeSetting } from '#interface/base/kept-twice.ts'

/** Everybody who accepted another version is asked again. */
export const TERMS_VERSION = '1.1'

export interface TermsAcceptance {
  version: string | null
  /** Milliseconds since the epoch. */
  acceptedAt: number | null
}

const STORAGE_KEY = 'vellumtide.terms.v1'
const VERSION_SETTING = 'terms.acceptedVersion'
const TIME_SETTING = 'terms.acceptedAt'

const acceptance = ref<TermsAcceptance>(readAcceptance())
const hydrated = ref(false)
let hydration: Promise<void> | undefined

const accepted = computed(() => acceptance.value.version === TERMS_VERSION)

/** Which terms of use the user has accepted, and whether to ask. */
export function useTermsConsent() {
  // The promise is kept, so the settings are read once however many components call this.
  hydration ??= hydrate()
  return {
    accepted,
    acceptedVersion: computed(() => acceptance.value.version),
    acceptedAt: computed(() => acceptance.value.acceptedAt),
    hydrated,
    needsConsent: computed(() => hydrated.value && !accepted.value),
    accept,
  }
}

function accept(): void {
  const acceptedAt = Date.now()
  keep({ version: TERMS_VERSION, acceptedAt })
  void writeSetting(VERSION_SETTING, TERMS_VERSION)
  void writeSetting(TIME_SETTING, String(acceptedAt))
}

/** The settings win over the page's copy, unless they know of no acceptance. */
async function hydrate(): Promise<void> {
  const version = await readSetting(VERSION_SETTING)
  // With the same version in both places, the page's copy keeps its own time.
  if (version && version !== acceptance.value.version) {
    keep({ version, acceptedAt: readTime(await readSetting(TIME_SETTING)) })
  }
  hydrated.value = true
}

function keep(next: TermsAcceptance): void {
  acceptance.value = next
  store(STORAGE_KEY, next)
}

function readAcceptance(): TermsAcceptance {
  const { version, acceptedAt } = readStored(STORAGE_KEY)
  return {
    version: typeof version === 'string' ? version : null,
    acceptedAt: typeof acceptedAt === 'number' ? acceptedAt : null,
  }
}

function readTime(setting: string | null): number | null {
  // `Number('')` and `Number(null)` are 0, which would pass as a time in 1970; going through NaN
  // makes an absent setting null.
  const time = Number(setting || Number.NaN)
  return Number.isFinite(time) ? time : null
}
