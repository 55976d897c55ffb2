/*
 * Measures what the bridge between page and main process costs, against a plain WebSocket and a
 * plain file server on one local port. Three kinds of traffic are compared: many small requests,
 * 25 MB sent there and back, and a media file of 10 MB. The handlers on both sides do next to
 * nothing, so what remains is the transport. All the work runs in one page, whose timings come
 * back as one number for each name.
 */
import { createReadStream, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocketServer } from 'ws'
import { onRequest } from '#desktop/messages.ts'
import { serveScheme } from '#desktop/page-server.ts'
import { inPage, startBareWindows } from '../end-to-end/support/bare-window.ts'
import { report } from './limits.ts'

const folder = mkdtempSync(join(tmpdir(), 'lunet-bench-'))
const picture = join(folder, 'picture.png')
// Only the bytes count here: the page reads them into a buffer and never draws them as a picture.
writeFileSync(picture, Buffer.alloc(10_000_000, 7))

// The yardsticks: a server that only sends the file, and a WebSocket that only sends back what it gets.
const bareServer = createServer((_request, response) => {
  // The page has another origin than this server, and without the header its fetch would be
  // refused.
  response.setHeader('access-control-allow-origin', '*')
  createReadStream(picture, { highWaterMark: 1024 * 1024 }).pipe(response)
})
// Port 0 lets the system choose a free one, which is known only once the server listens. Its
// address is therefore read after this wait.
await new Promise<void>((resolve) => {
  bareServer.listen(0, '127.0.0.1', resolve)
})
/**
 * It shares the server and so the port. Compression is off because it would add work to the
 * yardstick, and the limit of 2 ** 28 bytes, about 268 MB, leaves room for the 25 MB message.
 */
const bareSocket = new WebSocketServer({ server: bareServer, perMessageDeflate: false, maxPayload: 2 ** 28 })
// A buffer goes out as a binary message, so even the short text comes back to the page as an
// ArrayBuffer.
bareSocket.on('connection', (socket) => socket.on('message', (bytes: Buffer) => socket.send(bytes)))
const bareHost = `127.0.0.1:${(bareServer.address() as AddressInfo).port}`

const windows = await startBareWindows('<!doctype html><title>Bench</title>')
// Whatever media path is asked for, the answer is the same file that the bare server sends.
serveScheme('app-media', async () => ({ file: picture }))
// The data goes straight back instead of to the disk, so that the bytes cross the bridge twice, as
// they cross the WebSocket.
onRequest('media:save-file', (_sender, payload) => (payload as { data: Uint8Array }).data)
onRequest('media:file-exists', (_sender, name) => name)
const window = await windows.open()

/**
 * The pieces of work take turns in the same page. Of the large ones the quickest run counts, of the many small ones
 * the median.
 */
const times = (await inPage(
  window,
  `(async () => {
    const socket = new WebSocket('ws://${bareHost}')
    socket.binaryType = 'arraybuffer'
    await new Promise((resolve) => { socket.onopen = resolve })
    const echo = (data) => new Promise((resolve) => {
      socket.onmessage = (event) => resolve(event.data)
      socket.send(data)
    })
    const bytes = new Uint8Array(25_000_000)
    const read = (url) => fetch(url, { cache: 'no-store' }).then((response) => response.arrayBuffer())
    const times = async (rounds, work) => {
      const all = Object.keys(work).map((name) => [name, []])
      for (let round = 0; round < rounds; round += 1) {
        for (const [name, series] of all) {
          const startedAt = performance.now()
          await work[name]()
          series.push(performance.now() - startedAt)
        }
      }
      return all.map(([name, series]) => [name, series.toSorted((a, b) => a - b)])
    }
    // A page's clock only knows tenths of a millisecond, which is what one round trip takes.
    const fifty = async (work) => { for (let count = 0; count < 50; count += 1) await work() }
    const small = await times(61, {
      small: () => fifty(() => appBridge.mediaFileExists('a.png')),
      smallBare: () => fifty(() => echo('a.png')),
    })
    const large = await times(12, {
      large: () => appBridge.saveMediaFile('a.png', bytes),
      largeBare: () => echo(bytes),
      media: () => read('/app-media/media/picture.png'),
      mediaBare: () => read('http://${bareHost}/'),
    })
    return Object.fromEntries([
      ...small.map(([name, series]) => [name, series[30]]),
      ...large.map(([name, [quickest]]) => [name, quickest]),
    ])
  })()`,
)) as Record<'small' | 'smallBare' | 'large' | 'largeBare' | 'media' | 'mediaBare', number>

// Each sample on either side covers fifty round trips, so the factor cancels out. Of the 61 sorted
// samples, index 30 has thirty below it and thirty above.
report('a small request and its answer against a bare WebSocket', times.small / times.smallBare, 1.8)
report('25 MB both ways against a bare WebSocket', times.large / times.largeBare, 2)
report('a media file of 10 MB against a bare file server', times.media / times.mediaBare, 1.5)

// The window goes first, and the page's connections with it.
await windows.close()
bareSocket.close()
bareServer.close()
// Closing only stops new connections; those kept alive by earlier requests have to be ended, or
// they could hold the process open.
bareServer.closeAllConnections()
// Last, since both servers read the picture from this folder.
rmSync(folder, { recursive: true })
