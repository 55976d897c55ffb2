/*
 * Checks state modules of the interface without a browser, on a localStorage, a window and a
 * bridge to the main process that live in memory. A test puts the next answer into a shared record
 * or map, calls the module and reads its refs. These globals are defined before any such module
 * loads, which is why the tests import them dynamically: a static import would run first. Nothing
 * is cleared between tests, so each one sets what it depends on.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'

const stored = new Map<string, string>()
const settings = new Map<string, string>()
const answers: Record<string, unknown> = {}

Object.defineProperty(globalThis, 'localStorage', {
  value: {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  },
})
/**
 * A method not defined here resolves to whatever the record holds under its name at the moment of
 * the call, or to undefined. The two settings methods are found first and work on the map instead.
 */
const appBridge = new Proxy(
  {
    getAppSetting: async (key: string) => ({ ok: true, value: settings.get(key) ?? null }),
    setAppSetting: async (key: string, value: string) => void settings.set(key, value),
  },
  { get: (members, name) => Reflect.get(members, name) ?? (async () => answers[String(name)]) },
)
Object.defineProperty(globalThis, 'window', { value: { appBridge } })

/**
 * The fakes answer at once, so their promise callbacks have run by the time setImmediate fires.
 */
const afterAnswers = () =>
  new Promise((resolve) => {
    setImmediate(resolve)
  })

test('a version is newer by its numbers alone', async () => {
  const { isNewerVersion } = await import('#interface/maker/app-versions.ts')
  // Parts are compared as numbers: 10 beats 9 in the first case, where a comparison of texts would
  // say the opposite. The part missing from 1.2 counts as 0, the word in 1.2.0-beta adds nothing,
  // and the 2 after the dash makes 1.2.1-2 newer than 1.2.1.
  const cases: [candidate: string, base: string, newer: boolean][] = [
    ['v1.10.0', '1.9.9', true],
    ['1.2', '1.2.0', false],
    ['1.2.0-beta', '1.2.0', false],
    ['1.2.1-2', '1.2.1', true],
    ['1.0.0', '1.0.1', false],
  ]
  for (const [candidate, base, newer] of cases)
    assert.equal(isNewerVersion(candidate, base), newer, candidate)
})

test('the balance fills its ring, and a pause hides it', async () => {
  const { useCredits } = await import('#interface/account/credits.ts')
  const { useGenerationKillSwitch } = await import('#interface/account/generation-pause.ts')
  answers['getGenerationPaused'] = { ok: true, paused: false }
  const { credits, remainingRatio, refresh } = useCredits()

  // 5 of 20 dollars are left, hence the ratio of 0.25.
  answers['getOpenRouterCredits'] = { ok: true, kind: 'balance', usd: 5, maxUsd: 20 }
  await refresh()
  assert.equal(remainingRatio.value, 0.25)
  answers['getOpenRouterCredits'] = { ok: false, error: 'offline' }
  await refresh({ silent: true })
  assert.deepEqual(
    credits.value,
    { kind: 'balance', usd: 5, maxUsd: 20 },
    'a silent failure keeps the known balance',
  )
  // The same failure without the silent option does replace the balance.
  await refresh()
  assert.deepEqual(credits.value, { kind: 'error' })

  answers['setGenerationPaused'] = { ok: true, paused: true }
  await useGenerationKillSwitch().setPaused(true)
  assert.deepEqual(credits.value, { kind: 'paused' })
  assert.equal(remainingRatio.value, null)

  // A switch that couldn't be stored jumps back, and says so.
  const failure = { ok: false, error: 'There is no space left on the disk.' }
  answers['setGenerationPaused'] = failure
  // The failure comes back as the resolved value, not as a rejection, so a caller has to look at
  // what it gets. The credits must leave the paused state they were in from the successful call
  // before.
  assert.match(String(await useGenerationKillSwitch().setPaused(true)), /no space/)
  assert.notEqual(credits.value.kind, 'paused')
})

test('a dismissed message stays away, and one about this version never shows', async () => {
  const { useAdminMessage } = await import('#interface/maker/admin-messages.ts')
  answers['getAppVersion'] = { ok: true, version: '1.0.0' }
  settings.set('messages.dismissedId', '6')
  const { visible, refresh, dismiss } = useAdminMessage()
  const receive = async (message: object) => {
    answers['fetchLatestAdminMessage'] = { ok: true, message: { content: 'News', version: null, ...message } }
    await refresh()
    return visible.value
  }
  // The id arrives as a number while the setting holds the text '6'; both must count as the same
  // message.
  assert.equal(await receive({ id: 6 }), false)
  assert.equal(await receive({ id: '7', version: '1.0.0' }), false)
  // Message 7 was hidden a moment ago only because it was about the running version 1.0.0. Being
  // hidden didn't dismiss it, so with 1.1.0 it shows.
  assert.equal(await receive({ id: '7', version: '1.1.0' }), true)
  dismiss()
  assert.equal(visible.value, false)
  assert.equal(settings.get('messages.dismissedId'), '7')
})

test("the user's click on the sidebar outlives a late answer of the settings", async () => {
  const { useSidebarCollapsed } = await import('#interface/base/use-sidebar-collapsed.ts')
  settings.set('sidebar.collapsed', '1')
  const { collapsed, setCollapsed } = useSidebarCollapsed()
  // The click comes while the stored '1' is still on its way. When that answer arrives it must not
  // undo the click, and the setting must end as '0', the user's choice.
  setCollapsed(false)
  await afterAnswers()
  assert.equal(collapsed.value, false)
  assert.equal(settings.get('sidebar.collapsed'), '0')
})

test('only the screen that registered a handler takes it back', async () => {
  const { useImageDetailDrawer } = await import('#interface/generation/use-image-detail-drawer.ts')
  const [leaving, arriving] = [useImageDetailDrawer(), useImageDetailDrawer()]
  const deleted: string[] = []
  leaving.registerDeleteHandler(() => assert.fail('the screen has gone'))
  arriving.registerDeleteHandler(({ id }) => deleted.push(id))
  // Both uses share one handler, and by now it is the arriving screen's. A screen that takes back
  // its handler late, after the next one has registered, must not remove the newer one.
  leaving.registerDeleteHandler(null)

  const image = { id: 'a', label: '' }
  arriving.open(image)
  await arriving.deleteForever(image)
  assert.deepEqual(deleted, ['a'])
  assert.equal(arriving.drawerOpen.value, false)

  // This time the owner itself takes the handler back, so the deletion below finds none and the
  // drawer stays open.
  arriving.registerDeleteHandler(null)
  arriving.open(image)
  await arriving.deleteForever(image)
  assert.equal(arriving.drawerOpen.value, true, 'nothing was deleted, so nothing closes')
})
