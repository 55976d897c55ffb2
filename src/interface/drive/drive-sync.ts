import { computed, readonly, ref, shallowRef } from 'vue'
import type { DriveItemStatus, DriveStatus, DriveStatusEvent } from '#bridge/drive-status.ts'
import type { IpcFailure } from '#bridge/ipc-result.ts'
import { DRIVE_STATUS_BATCH_MAX } from '#shared/drive/drive-sync.ts'
import { bridge, optionalBridge } from '../bridge.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '../messages.ts'
import { driveErrorMessage } from './drive-errors.ts'

/** The names that tiles ask about while a page draws travel together. */
const LOOKUP_DELAY_MS = 50

const status = shallowRef<DriveStatus>()
const items = ref<Record<string, DriveItemStatus>>({})
const syncing = ref(new Set<string>())
const queued = new Set<string>()
let lookupTimer: ReturnType<typeof setTimeout> | undefined
let subscribed = false

/** There is an account, even if it needs a new sign-in. */
const hasAccount = computed(
  () => status.value?.state === 'connected' || status.value?.state === 'needs_reconnect',
)

/** The cloud drive as every screen sees it: the account, and where each file stands. */
export function useDriveSync() {
  const { notifyError } = useNotify()
  if (!subscribed) {
    subscribed = true
    optionalBridge.onDriveStatus?.(applyDriveStatusEvent)
  }
  if (!status.value) void refresh()

  function reportFailure(failure: Pick<IpcFailure, 'code'>): void {
    if (failure.code === 'connect_cancelled') return
    notifyError(failure.code, translate('common.googleDrive'), {
      description: driveErrorMessage(failure.code),
    })
  }

  async function syncFile(fileName: string): Promise<void> {
    if (syncing.value.has(fileName)) return
    syncing.value.add(fileName)
    try {
      const answer = await bridge.syncDriveFile(fileName)
      if (!answer.ok) return reportFailure(answer)
      items.value[fileName] = { status: answer.status, eligible: true }
      // It waits for that, and so would whoever has sent it.
      if (status.value?.state === 'needs_reconnect') reportFailure({ code: 'needs_reconnect' })
    } finally {
      syncing.value.delete(fileName)
    }
  }

  return {
    status: readonly(status),
    hasAccount,
    /** The library shows the state of its files only then. */
    libraryVisible: hasAccount,
    refresh,
    errorMessage: driveErrorMessage,
    reportFailure,
    statusFor,
    syncFile,
    verifyFile,
    forgetItems,
    isSyncing: (fileName: string) => syncing.value.has(fileName),
    canSyncFile,
  }
}

/** Whoever comes back may have thrown something away in their drive: the main process looks with each status. */
export function lookAfterDrive(): void {
  if (hasAccount.value) void refresh()
}

async function refresh(): Promise<void> {
  const answer = await optionalBridge.getDriveStatus?.().catch(() => undefined)
  if (answer?.ok) status.value = answer.status
}

function applyDriveStatusEvent({ event, ...next }: DriveStatus & { event?: DriveStatusEvent }): void {
  // Another account, or none: nothing known about the files holds any more.
  if ((status.value && status.value.state !== next.state) || event?.type === 'forgotten') forgetItems()
  status.value = next
  if (event?.type === 'item') {
    items.value[event.fileName] = { status: event.status, eligible: true }
  }
  if (event?.type === 'failed') items.value[event.fileName] = { status: 'failed', eligible: true }
}

/** After something that touches many files at once: whoever shows one asks anew. */
function forgetItems(): void {
  items.value = {}
}

/** What is known about a file. Asking for an unknown one has it looked up. */
function statusFor(fileName: string): DriveItemStatus | undefined {
  if (!fileName || !hasAccount.value) return undefined
  const known = items.value[fileName]
  if (!known && !queued.has(fileName)) {
    queued.add(fileName)
    lookupTimer ??= setTimeout(lookUpQueued, LOOKUP_DELAY_MS)
  }
  return known
}

function canSyncFile(fileName: string): boolean {
  const item = statusFor(fileName)
  return item?.eligible === true && (item.status === null || item.status === 'failed')
}

async function lookUpQueued(): Promise<void> {
  lookupTimer = undefined
  const names = [...queued].slice(0, DRIVE_STATUS_BATCH_MAX)
  for (const name of names) queued.delete(name)
  if (names.length === 0) return
  const answer = await bridge.getDriveItemStatuses(names).catch(() => undefined)
  if (answer?.ok) {
    const found = names.map((name) => [name, answer.statuses[name] ?? { status: null, eligible: false }])
    Object.assign(items.value, Object.fromEntries(found))
  }
  if (queued.size > 0) lookupTimer ??= setTimeout(lookUpQueued, 0)
}

/** Notices when a file that was uploaded is gone from the drive. */
async function verifyFile(fileName: string): Promise<void> {
  if (!hasAccount.value) return
  const answer = await bridge.verifyDriveFile(fileName).catch(() => undefined)
  const known = items.value[fileName]
  if (answer?.ok && known) known.status = answer.status
}
