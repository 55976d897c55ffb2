import { findAppWindow } from '#desktop/windows.ts'
import { broadcast } from '#main/core/broadcast.ts'

/** The generation appears in the window's feed, as if it had been ordered there. */
export { showOnBoard as broadcastGenerationStarted } from '#main/generation/generation-board.ts'

/** Leads the window to a brand and to the part of it that the assistant works on, so that its user sees it happen. */
export function openBrandInApp(brandId: string, focus: string | null = null): void {
  broadcast('brand:open', brandId, focus)
  findAppWindow()
    ?.focus()
    // It may be closing just now, and the work goes on without it.
    .catch(() => {})
}
