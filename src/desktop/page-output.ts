import type { DesktopWindow } from './windows.ts'

export interface PageSize {
  width: number
  height: number
}

/** The largest pictures need a few seconds. A page that takes longer hangs, and will answer nothing any more. */
const ANSWER_TIMEOUT_MS = 30_000

/** Gives an off-screen page exactly this size, whatever the screen's scale. */
export async function resizePage(window: DesktopWindow, { width, height }: PageSize): Promise<void> {
  await inTime(
    window.session().send('Emulation.setDeviceMetricsOverride', {
      width,
      height,
      deviceScaleFactor: 1,
      mobile: false,
    }),
  )
}

/**
 * A PNG of the page's upper left corner, in exactly this size. What the page leaves open stays transparent. Whoever
 * gets a failure closes the page and opens another one.
 */
export async function capturePage(window: DesktopWindow, { width, height }: PageSize): Promise<Buffer> {
  const session = window.session()
  const [, { data }] = await inTime(
    Promise.all([
      session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } }),
      session.send('Page.captureScreenshot', {
        format: 'png',
        clip: { x: 0, y: 0, width, height, scale: 1 },
      }),
    ]),
  )
  return Buffer.from(data, 'base64')
}

/** The page as a PDF without margins, with its backgrounds. A page size of its own style sheet counts first. */
export async function printPage(window: DesktopWindow, paper: PageSize): Promise<Buffer> {
  const { data } = await window.session().send('Page.printToPDF', {
    // The browser measures paper in inches.
    paperWidth: paper.width / 96,
    paperHeight: paper.height / 96,
    marginTop: 0,
    marginBottom: 0,
    marginLeft: 0,
    marginRight: 0,
    printBackground: true,
    preferCSSPageSize: true,
  })
  return Buffer.from(data, 'base64')
}

function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const tooLate = setTimeout(() => reject(new Error('The page did not answer.')), ANSWER_TIMEOUT_MS)
    answer.then(resolve, reject).finally(() => clearTimeout(tooLate))
  })
}
