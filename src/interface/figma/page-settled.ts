import { fontFamiliesSettled } from '#interface/brands/brand-font-loading.ts'

/** A page whose pictures never arrive goes as it stands. */
const PATIENCE_MS = 15_000
const POLL_MS = 250

/** Resolves when a page's typefaces and pictures are there and no more pictures turn up. */
export async function pageSettled(page: HTMLElement): Promise<void> {
  const giveUpAt = Date.now() + PATIENCE_MS
  let known = -1
  while (Date.now() < giveUpAt) {
    await fontFamiliesSettled()
    await document.fonts.ready
    const pictures = [...page.querySelectorAll('img')]
    // A picture beside the window would wait there for somebody to scroll to it.
    for (const picture of pictures) picture.loading = 'eager'
    if (pictures.length === known && pictures.every(({ complete }) => complete)) return
    known = pictures.length
    await new Promise((resolve) => setTimeout(resolve, POLL_MS))
  }
}
