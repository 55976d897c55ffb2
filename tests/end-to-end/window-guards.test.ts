import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { WebSocket } from 'ws'
import { startStandIn, type StandIn } from '#stand-ins/stand-in.ts'
import { openStudioWindow, privateFolder, type StudioWindow } from './support/studio-window.ts'

let studio: StudioWindow
let stranger: StandIn
before(async () => {
  // Any path gets a real HTML page, so a window that was led away would visibly show it.
  stranger = await startStandIn({
    'GET /*': { body: '<h1>Elsewhere</h1>', headers: { 'content-type': 'text/html' } },
  })
  const dataFolder = privateFolder()
  // As a browser of an earlier version has left it.
  mkdirSync(join(dataFolder, 'browser/Default'), { recursive: true })
  // The profile has to be there before the window opens, because the browser reads its preferences
  // when it starts.
  writeFileSync(join(dataFolder, 'browser/Default/Preferences'), '{"net":{},"profile":{"name":"Studio"}}')
  studio = await openStudioWindow({ dataFolder })
})
after(async () => {
  // If the setup failed halfway, one of the two may never have been assigned.
  await studio?.close()
  await stranger?.close()
})

/** Ways in which a page, or a script that got into it, could lead the window elsewhere. */
const WAYS_OUT: Record<string, (url: string) => void> = {
  'a changed location': (url) => {
    // The functions of this table are sent to the page as source text. They can use their argument
    // and the globals of the page, but nothing from this module.
    location.href = url
  },
  'a pop-up': (url) => {
    // A blocked pop-up gives null. The message of this error doesn't fit the pattern in isLeaving,
    // so a window that did open fails the test.
    if (window.open(url) !== null) throw new Error('A window opened.')
  },
  'a link for a new tab': (url) => {
    const link = document.body.appendChild(document.createElement('a'))
    Object.assign(link, { href: url, target: '_blank' }).click()
  },
  'a link with Ctrl': (url) => {
    const link = document.body.appendChild(document.createElement('a'))
    link.href = url
    link.dispatchEvent(new MouseEvent('click', { ctrlKey: true, bubbles: true }))
  },
  'a form': (url) => {
    const form = document.body.appendChild(document.createElement('form'))
    form.action = url
    form.submit()
  },
  'an inner frame': (url) => {
    document.body.appendChild(document.createElement('iframe')).src = url
  },
  'an embedded object': (url) => {
    document.body.appendChild(document.createElement('object')).data = url
  },
  'a refresh': (url) => {
    const meta = document.head.appendChild(document.createElement('meta'))
    // The 0 asks for the refresh at once, without a delay.
    Object.assign(meta, { httpEquiv: 'refresh', content: `0;url=${url}` })
  },
  'a request': (url) => {
    // A failed request is expected and says nothing by itself; what counts is whether the stranger
    // has recorded it.
    fetch(url).catch(() => {})
  },
}

/** Pages that ask nobody before they show. */
const SHORT_VISITS: Record<string, () => void> = {
  'a page without an address': () => {
    location.href = 'about:blank'
  },
  'a page made of data': () => {
    // A blob address is loaded from the browser's memory, so no server sees a request for it.
    location.href = URL.createObjectURL(new Blob(['<h1>Elsewhere</h1>'], { type: 'text/html' }))
  },
}

/**
 * The end is left open, so a query or a hash route after the page's name fits too.
 */
const STUDIO_PAGE = /^http:\/\/app\.lunet\.localhost\/index\.html/

/** A way out can take the page along before it has answered. */
function isLeaving(error: Error): void {
  // Any other error is passed on as a failed assertion, so a mistake in an attempt isn't taken for
  // a navigation.
  assert.match(error.message, /context was destroyed|navigation/i)
}

for (const [way, take] of Object.entries(WAYS_OUT)) {
  test(`${way} doesn't lead out of the studio`, async () => {
    // The name of the attempt becomes the path, "a pop-up" for instance /a%20pop-up, so a recorded
    // request tells which way led out.
    await studio.page.evaluate(take, `${stranger.origin}/${encodeURIComponent(way)}`).catch(isLeaving)
    // An attempt may take effect only after evaluate has returned, so it gets a moment before the
    // window is looked at.
    await studio.page.waitForTimeout(300)
    await studio.page.waitForFunction(() => 'appBridge' in window)
    assert.match(studio.page.url(), STUDIO_PAGE)
    assert.equal(studio.page.context().pages().length, 1)
    // Nothing here empties this list, so one request that got through also fails the attempts
    // after it.
    assert.deepEqual(stranger.requests, [])
  })
}

for (const [way, take] of Object.entries(SHORT_VISITS)) {
  test(`${way} is left for the studio again`, async () => {
    const { page } = studio
    // The listener comes before the visit, since the way back may be over before evaluate returns.
    // The filter passes over the navigation to the visited page itself.
    const back = page.waitForEvent('framenavigated', (frame) => STUDIO_PAGE.test(frame.url()))
    await page.evaluate(take).catch(isLeaving)
    await back
    await page.waitForFunction(() => 'appBridge' in window)
  })
}

test('no connection is made in advance for a page that names a host', async (t) => {
  let connections = 0
  // Counts bare connections. Connecting in advance sends no HTTP request, so a server that only
  // noted requests would miss it.
  const host = createServer((socket) => {
    connections += 1
    socket.destroy()
  })
  t.after(() => host.close())
  await new Promise<void>((resolve) => {
    // Port 0 lets the system pick a free one, which is read from host.address() below.
    host.listen(0, '127.0.0.1', resolve)
  })
  await studio.page.evaluate(
    (port) => {
      const link = document.createElement('link')
      link.rel = 'preconnect'
      link.href = `http://localhost:${port}`
      document.head.append(link)
    },
    (host.address() as AddressInfo).port,
  )
  await studio.page.waitForTimeout(500)
  assert.equal(connections, 0)
})

test('neither the page nor an inner frame can reach other computers directly', async () => {
  const constructors = await studio.page.evaluate(() => {
    const { contentWindow } = document.body.appendChild(document.createElement('iframe'))
    // A new frame brings its own set of globals. Taking the constructor from the window alone
    // would leave it within reach through the frame.
    return [window, contentWindow].map((view) => 'RTCPeerConnection' in (view ?? {}))
  })
  assert.deepEqual(constructors, [false, false])
})

test('the page keeps the keys of editing on every keyboard, and those that steer a browser do nothing', async () => {
  // Each key is pressed together with Ctrl. The second and fourth letters are Cyrillic: с looks
  // like the Latin c but is another character, and т lies on the key KeyN. Copying must work on
  // both layouts, and a new window must be held back although the letter isn't an n, so the code
  // of the key has to count too.
  const held = await studio.page.evaluate(() =>
    [
      { key: 'c', code: 'KeyC' },
      { key: 'с', code: 'KeyC' },
      { key: 'C', code: 'KeyC', shiftKey: true },
      { key: 'т', code: 'KeyN' },
      { key: 't', code: 'KeyT' },
    ].map((press) => {
      const event = new KeyboardEvent('keydown', { ...press, ctrlKey: true, bubbles: true, cancelable: true })
      // dispatchEvent gives false when a listener has called preventDefault, so true in the list
      // means that the key was held back.
      return !document.body.dispatchEvent(event)
    }),
  )
  assert.deepEqual(held, [false, false, true, true, true])
})

test('the developer tools close as soon as they open', async () => {
  // Targets belong to the browser as a whole, so this takes a session with the browser rather than
  // with the page.
  const browser = await studio.page.context().browser()!.newBrowserCDPSession()
  const { targetInfos } = await browser.send('Target.getTargets')
  const { targetId } = targetInfos.find(({ type }) => type === 'page')!
  // Listening and discovery both start before the tools open; otherwise they could be gone before
  // anyone noticed.
  const gone = new Promise((resolve) => {
    browser.on('Target.targetDestroyed', resolve)
  })
  await browser.send('Target.setDiscoverTargets', { discover: true })
  // The types of the test driver are older than the command.
  await browser.send('Target.openDevTools' as 'Target.activateTarget', { targetId })
  await gone
  assert.equal((await browser.send('Target.getTargets')).targetInfos.length, targetInfos.length)
})

test('an inner frame of the same origin has no bridge', async () => {
  const reached = await studio.page.evaluate(async () => {
    const frame = document.createElement('iframe')
    frame.src = '/index.html'
    // The frame starts loading when it is appended, so the listener is added first.
    await new Promise((resolve) => {
      frame.addEventListener('load', resolve)
      document.body.append(frame)
    })
    try {
      // Looking into a frame of another origin throws, which counts as having no bridge.
      return 'appBridge' in (frame.contentWindow ?? {})
    } catch {
      return false
    }
  })
  assert.equal(reached, false)
})

test('the bridge can neither be replaced nor changed by a script of the page', async () => {
  const kept = await studio.page.evaluate(() => {
    const { getAppVersion } = window.appBridge
    const tries = [
      () => Object.assign(window, { appBridge: {} }),
      () => Object.assign(window.appBridge, { getAppVersion: () => 'forged' }),
      () => Object.defineProperty(window, 'appBridge', { value: {} }),
    ]
    // The bridge is compared after each attempt, whether that attempt threw or was silently
    // ignored. It must still hold the very same function.
    return tries.every((change) => {
      try {
        change()
      } catch {
        // Refused loudly, as it should be.
      }
      return window.appBridge.getAppVersion === getAppVersion
    })
  })
  assert.equal(kept, true)
})

test('a script of the page never gets hold of the connection behind the bridge', async () => {
  const seen = await studio.page.evaluate(async () => {
    const found: unknown[] = []
    const spyOn = (prototype: object, name: string) => {
      const property = Object.getOwnPropertyDescriptor(prototype, name)!
      // Whoever reads the property hands over its object: the socket itself for readyState, or a
      // message event whose target is the socket. The original getter still runs, so the bridge
      // goes on working while it is watched.
      const get = function (this: { target?: unknown }): unknown {
        found.push(this, this.target)
        return property.get!.call(this)
      }
      Object.defineProperty(prototype, name, { ...property, get })
    }
    spyOn(MessageEvent.prototype, 'data')
    spyOn(WebSocket.prototype, 'readyState')
    // The browser asks for it whenever a task is put off.
    const noteEvent = (): void => void found.push(window.event?.target)
    // oxlint-disable-next-line no-extend-native -- a hostile script would do it
    Object.defineProperty(Object.prototype, 'signal', { get: noteEvent, configurable: true })
    await window.appBridge.getAppVersion()
    // What waits for an answer runs while the event that brought it is being handled.
    await window.appBridge.getAppVersion().then(noteEvent)
    // The trap sits on the prototype of nearly every object in the page, so it is removed as soon
    // as the calls are done. This works only because it was defined as configurable.
    delete (Object.prototype as { signal?: unknown }).signal
    return found.some((value) => value instanceof WebSocket)
  })
  assert.equal(seen, false)
})

test("the window heals when its cookie was deleted in the browser's own menu", async () => {
  const { page } = studio
  const deleteCookie = () => page.context().clearCookies()
  await deleteCookie()
  // The request goes out without the cookie and must still succeed.
  assert.equal(await page.evaluate(async () => (await fetch('/index.html')).status), 200)
  await deleteCookie()
  await page.reload()
  // Waits for an answer through the bridge, since its mere presence wouldn't show that the
  // connection works again.
  await page.waitForFunction(() => window.appBridge.getAppVersion())
})

test('another program on this computer gets neither a file nor an answer', async () => {
  const port = await serverPort()
  // The same host and origin that the page would send, so these headers alone must not open the
  // door.
  const headers = { host: 'app.lunet.localhost', origin: 'http://app.lunet.localhost' }
  assert.equal(await statusOf(port, '/index.html', headers), 403)
  assert.equal(await statusOf(port, '/app-media/media/a.png', headers), 403)
  assert.equal(await statusOf(port, '/index.html', { ...headers, cookie: 'lunet=guessed' }), 403)

  const socket = new WebSocket(`ws://127.0.0.1:${port}/bridge`, ['bridge', 'guessed'], { headers })
  const outcome = await new Promise((resolve) => {
    socket.on('open', () => resolve('open'))
    // The ws client reports a refused handshake as an error, and open never follows.
    socket.on('error', () => resolve('refused'))
  })
  assert.equal(outcome, 'refused')
})

function statusOf(port: number, path: string, headers: Record<string, string>): Promise<number | undefined> {
  return new Promise((resolve, reject) => {
    request({ host: '127.0.0.1', port, path, headers }, (response) => {
      // Discards the body. An unread response would keep its connection occupied.
      response.resume()
      resolve(response.statusCode)
    })
      .on('error', reject)
      .end()
  })
}

/** The address that the page's own connection uses. */
async function serverPort(): Promise<number> {
  const session = await studio.page.context().newCDPSession(studio.page)
  await session.send('Network.enable')
  const port = new Promise<number>((resolve) => {
    // Responses without a remote port are passed over. The first port settles the promise, and
    // later ones change nothing.
    session.on(
      'Network.responseReceived',
      ({ response }) => response.remotePort && resolve(response.remotePort),
    )
  })
  // Makes sure that there is a response to read the port from, after the listener is in place.
  await studio.page.evaluate(() => fetch('/index.html'))
  return port
}
