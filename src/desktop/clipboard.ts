import { failure } from '#shared/failures.ts'
import type { BrowserSession } from './browser-connection.ts'
import { handOver } from './page-server.ts'
import { findAppWindow, type DesktopWindow } from './windows.ts'

export async function writeClipboardText(text: string): Promise<void> {
  await throughPage((session) => writeByCopying(session, 'text/plain', [text]))
}

export async function writeClipboardPng(png: Uint8Array): Promise<void> {
  await throughPage((session, origin) => writeImage(session, origin, png))
}

/** The receiving program gets the text, which may be large, exactly as given: comments and unknown attributes stay. */
export async function writeClipboardHtml(pieces: Iterable<string>): Promise<void> {
  await throughPage((session) => writeByCopying(session, 'text/html', pieces))
}

/** Copies the image that the page shows at this place, where there is no file behind it. */
export async function copyImageAt(window: DesktopWindow, { x, y }: { x: number; y: number }): Promise<void> {
  const base64 = await evaluate(
    window.session(),
    `(async () => {
      const image = document.elementsFromPoint(${x}, ${y}).find((element) => element instanceof HTMLImageElement)
      const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight)
      canvas.getContext('2d').drawImage(image, 0, 0)
      const png = await canvas.convertToBlob({ type: 'image/png' })
      return new Uint8Array(await png.arrayBuffer()).toBase64()
    })()`,
  )
  await writeClipboardPng(Buffer.from(String(base64), 'base64'))
}

/** Only a page can reach the clipboard. It runs apart from the page's own scripts, which notice nothing. */
async function throughPage(write: (session: BrowserSession, origin: string) => Promise<void>): Promise<void> {
  const window = findAppWindow()
  if (!window) throw new Error('The clipboard needs an open window.')
  const session = window.session()
  // Otherwise it fails while another program's window is in front.
  await session.send('Emulation.setFocusEmulationEnabled', { enabled: true })
  try {
    await write(session, window.pageOrigin())
  } finally {
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: false })
  }
}

/** A copy event takes HTML as it is; the clipboard's newer interface would clean it up. */
async function writeByCopying(
  session: BrowserSession,
  type: 'text/plain' | 'text/html',
  pieces: Iterable<string>,
): Promise<void> {
  const run = await besidePageScripts(session)
  const { path, forget } = handOver(pieces)
  try {
    await run(`(async () => {
      const answer = await fetch('${path}')
      if (!answer.ok) throw new Error('The text is gone.')
      globalThis.text = await answer.text()
    })()`)
  } finally {
    forget()
  }
  await run(
    `(() => {
      const { text } = globalThis
      delete globalThis.text
      let done = false
      const put = (event) => {
        event.stopImmediatePropagation()
        event.preventDefault()
        event.clipboardData.clearData()
        event.clipboardData.setData(${JSON.stringify(type)}, text)
        done = true
      }
      window.addEventListener('copy', put, { capture: true })
      document.execCommand('copy')
      window.removeEventListener('copy', put, { capture: true })
      if (!done) throw failure('errors.system.clipboard')
    })()`,
  )
}

async function writeImage(session: BrowserSession, origin: string, png: Uint8Array): Promise<void> {
  await session.send('Browser.grantPermissions', {
    origin,
    permissions: ['localFonts', 'clipboardSanitizedWrite'],
  })
  try {
    const base64 = Buffer.from(png).toString('base64')
    await evaluate(
      session,
      `(async () => {
        const bytes = Uint8Array.fromBase64('${base64}')
        await navigator.clipboard.write([new ClipboardItem({ 'image/png': new Blob([bytes], { type: 'image/png' }) })])
      })()`,
    )
  } finally {
    await session.send('Browser.grantPermissions', { origin, permissions: ['localFonts'] })
  }
}

async function evaluate(session: BrowserSession, expression: string): Promise<unknown> {
  const run = await besidePageScripts(session)
  return run(expression)
}

/** What is run there shares its variables with what was run before, and none with the page. */
async function besidePageScripts(session: BrowserSession): Promise<(expression: string) => Promise<unknown>> {
  const { frameTree } = await session.send('Page.getFrameTree')
  const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', {
    frameId: frameTree.frame.id,
  })
  return async (expression) => {
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      contextId,
      userGesture: true,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw failure('errors.system.clipboard')
    return result.value
  }
}
