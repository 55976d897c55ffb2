import { useNotify } from '#interface/base/use-notify.ts'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { bridge } from '#interface/bridge.ts'
import { translate } from '#interface/messages.ts'
import { capturePage } from './capture-page.ts'
import { pageSettled } from './page-settled.ts'

/** Saves a drawn page as a file for Figma. While `exporting`, a second call is ignored. */
export function useFigmaDomExport() {
  const { notifySuccess } = useNotify()
  const { isRunning: exporting, run } = useOneCall()

  /** `show` brings the page into the document, where it has to stay for as long as `exporting` holds; null when it can't. */
  async function exportSheet(show: () => Promise<HTMLElement | null>, name: string): Promise<void> {
    const saved = await run(async () => {
      const page = await show()
      if (page) await pageSettled(page)
      const tree = page?.isConnected ? await capturePage(page) : null
      // Somebody who leaves the screen meanwhile takes the page along.
      if (!tree || !page?.isConnected) return { ok: false, error: 'Canceled.', canceled: true }
      const title = `${name.trim() || translate('designSystem.untitled')} Design system`
      return bridge.figmaExportDom(tree, title)
    })
    if (!saved) return
    const { textsWithoutGlyphs: count, incomplete } = saved
    const notes = [
      incomplete.length > 0 && translate('designSystem.incomplete', { names: incomplete.join(', ') }),
      count > 0 && translate('designSystem.copiedPartial', { count }),
    ].filter((note) => note !== false)
    notifySuccess(translate('designSystem.exported'), notes.join(' ') || undefined)
  }

  return { exporting, exportSheet }
}
