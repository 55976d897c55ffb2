import { computed, ref, shallowRef } from 'vue'
import type { AppBuild } from '#bridge/app.ts'
import type { AppVersionInfo } from '#bridge/app-versions.ts'
import { optionalBridge } from '../bridge.ts'

/** Null until the main process has answered. */
const build = shallowRef<AppBuild | null>(null)
const currentVersion = computed(() => build.value?.version ?? null)
const latestVersion = shallowRef<AppVersionInfo | null>(null)
const checking = ref(false)
const hasUpdate = computed(
  () =>
    latestVersion.value !== null &&
    currentVersion.value !== null &&
    isNewerVersion(latestVersion.value.version, currentVersion.value),
)

/** The running version of the application and the newest published one. */
export function useAppVersion() {
  return { build, currentVersion, latestVersion, hasUpdate, checking, loadCurrent, check }
}

async function loadCurrent(): Promise<void> {
  if (build.value !== null) return
  try {
    const answer = await optionalBridge.getAppVersion?.()
    if (answer?.ok) build.value = answer
  } catch {
    // Asked again at the next check.
  }
}

async function check(): Promise<void> {
  if (!optionalBridge.fetchAppVersions) return
  await loadCurrent()
  checking.value = true
  try {
    const answer = await optionalBridge.fetchAppVersions()
    if (answer.ok && answer.versions[0]) latestVersion.value = answer.versions[0]
  } catch {
    // The version known before stays.
  } finally {
    checking.value = false
  }
}

/** Compares number by number; a missing one and a word count as 0, so that "1.2.0-beta" equals "1.2.0". */
export function isNewerVersion(candidate: string, base: string): boolean {
  const [newer, older] = [parseVersionParts(candidate), parseVersionParts(base)]
  for (let index = 0; index < Math.max(newer.length, older.length); index++) {
    const difference = (newer[index] ?? 0) - (older[index] ?? 0)
    if (difference !== 0) return difference > 0
  }
  return false
}

function parseVersionParts(version: string): number[] {
  return version
    .trim()
    .replace(/^v/i, '')
    .split(/[.-]/)
    .map((part) => Number.parseInt(part, 10) || 0)
}
