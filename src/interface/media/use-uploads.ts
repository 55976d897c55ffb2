import type { IpcFailure } from '#bridge/ipc-result.ts'
import { MAX_UPLOAD_BYTES } from '#shared/generation/generation-rules.ts'
import { translate } from '../messages.ts'
import { useNotify } from '#interface/base/use-notify.ts'

/** Uploads that come several at a time. Call it while a component is set up. */
export function useUploads() {
  const { notifyError } = useNotify()

  /** Saves one file after another and gives the answers for those that could be kept. */
  async function saveAll<Saved extends { ok: true }>(
    files: readonly File[],
    save: (file: File) => Promise<Saved | IpcFailure>,
  ): Promise<Saved[]> {
    const saved: Saved[] = []
    const failed: string[] = []
    let reason: unknown
    for (const file of files) {
      const answer = await save(file).catch((cause: unknown) => ({ ok: false as const, error: cause }))
      if (answer.ok) {
        saved.push(answer)
      } else if (file.size <= MAX_UPLOAD_BYTES) {
        // Files that are too large have a notice of their own.
        failed.push(file.name)
        reason = answer.error
      }
    }
    if (failed.length > 0) notifyError(reason, translate('upload.failed', { names: failed.join(', ') }))
    return saved
  }

  return { saveAll }
}
