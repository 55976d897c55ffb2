/*
 * Holds one message and the id of the last dismissed one in module state, so that all callers of
 * `useAdminMessage` see the same. The first call starts reading the stored id; `refresh` waits for
 * that and for the running version before it fetches the message. `visible` then decides from all
 * three.
 */
import { computed, ref, shallowRef } from 'vue'
import type { AdminMessage } from '#bridge/admin-messages.ts'
import { readSetting, readStoredText, storeText, writeSetting } from '#interface/base/kept-twice.ts'
import { optionalBridge } from '../bridge.ts'
import { useAppVersion } from './app-versions.ts'

const STORAGE_KEY = 'vellumtide.messages.dismissedId.v1'
const SETTING_KEY = 'messages.dismissedId'

const message = shallowRef<AdminMessage | null>(null)
const dismissedId = ref(readStoredText(STORAGE_KEY))
/**
 * Until the setting has been read nothing is shown, or a message dismissed earlier could flash up.
 */
const dismissedIdKnown = ref(false)
let dismissedIdRead: Promise<void> | undefined

const visible = computed(() => {
  if (!message.value || !dismissedIdKnown.value) return false
  if (String(message.value.id) === dismissedId.value) return false
  // A message about a version is for everybody who doesn't run it yet.
  const { currentVersion } = useAppVersion()
  const { version } = message.value
  // While the running version is unknown, a message about a version stays hidden.
  return version === null || (currentVersion.value !== null && currentVersion.value !== version)
})

/** The latest message of the maker, until the user dismisses it. */
export function useAdminMessage() {
  // Later callers share the first reading.
  dismissedIdRead ??= readDismissedId()
  return { message, visible, refresh, dismiss }
}

async function refresh(): Promise<void> {
  await Promise.all([useAppVersion().loadCurrent(), dismissedIdRead])
  try {
    const answer = await optionalBridge.fetchLatestAdminMessage?.()
    if (answer?.ok) message.value = answer.message
  } catch {
    // The message known before stays.
  }
}

function dismiss(): void {
  if (!message.value) return
  const id = String(message.value.id)
  // Hides the message at once, without waiting for the setting to be written.
  rememberDismissed(id)
  void writeSetting(SETTING_KEY, id)
}

async function readDismissedId(): Promise<void> {
  const id = await readSetting(SETTING_KEY)
  // Without a stored setting, the id from `STORAGE_KEY` goes on counting.
  if (id) rememberDismissed(id)
  dismissedIdKnown.value = true
}

function rememberDismissed(id: string): void {
  dismissedId.value = id
  storeText(STORAGE_KEY, id)
}
