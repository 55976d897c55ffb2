/*
 * Sends large data and events through the bridge between page and main process. The admin service
 * starts first, since the window needs its environment, and both tests share that window.
 */
import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import { startAdminService } from '#stand-ins/admin.ts'
import { openStudioWindow, type StudioWindow } from './support/studio-window.ts'

const admin = await startAdminService()
let studio: StudioWindow
before(async () => {
  studio = await openStudioWindow({ variables: admin.environment })
})
after(async () => {
  // The window is missing if opening it failed, and the service still has to be closed then.
  await studio?.close()
  await admin.close()
})

test('a large picture goes into the library and comes back byte for byte', async () => {
  const result = await studio.page.evaluate(async () => {
    const canvas = new OffscreenCanvas(2600, 2600)
    const context = canvas.getContext('2d')
    const pixels = new ImageData(canvas.width, canvas.height)
    // Noise can't be compressed. An opaque picture keeps its colours exactly.
    for (let start = 0; start < pixels.data.length; start += 65_536) {
      crypto.getRandomValues(pixels.data.subarray(start, start + 65_536))
    }
    for (let alpha = 3; alpha < pixels.data.length; alpha += 4) pixels.data[alpha] = 255
    context?.putImageData(pixels, 0, 0)
    const sent = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
    const saved = await window.appBridge.saveReferenceFile('noise.png', sent)
    const read = saved.ok ? await window.appBridge.readMediaFileBytes(saved.fileName) : saved
    // Compared inside the page, so that just the verdict travels back to the test.
    const same =
      read.ok && read.data.length === sent.length && sent.every((byte, at) => byte === read.data[at])
    return { same, size: sent.length, error: read.ok ? null : read.error }
  })
  assert.deepEqual([result.error, result.same], [null, true])
  // 2600 × 2600 pixels with three random bytes each make 20,280,000, which PNG can't shrink.
  assert.ok(result.size > 20_000_000)
})

test('a decision reaches every window as an event, and a refused one changes nothing', async () => {
  const heard = await studio.page.evaluate(async () => {
    const consents: string[] = []
    const stop = window.appBridge.onTelemetryConsentChanged((consent) => void consents.push(consent))
    await window.appBridge.setTelemetryConsent('granted')
    // The cast gets the wrong value past the type check, and the rejection becomes text.
    const refusal = await window.appBridge.setTelemetryConsent('maybe' as 'denied').catch(String)
    stop()
    await window.appBridge.setTelemetryConsent('denied')
    return [...consents, refusal, await window.appBridge.getTelemetryConsent()]
  })
  // Listening stops before 'denied', so three entries remain: the event, the refusal and the final
  // state.
  assert.deepEqual([heard[0], heard.at(-1), heard.length], ['granted', 'denied', 3])
  assert.match(heard[1] ?? '', /Invalid telemetry consent\./)
})
