/*
 * Checks what the interface remembers from one start to the next: onboarding, the accepted terms
 * and a tour. A start is imitated by importing the module afresh, so its own state is new while
 * the maps behind localStorage and the settings keep their content. Emptying the localStorage map
 * between two starts shows that the settings alone are enough. Both maps are emptied before each
 * test, and within the loops before each case.
 */
import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { createApp } from 'vue'
import { routerKey, type Router } from 'vue-router'

const stored = new Map<string, string>()
const settings = new Map<string, string>()
const localStorage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
}
const appBridge = {
  getAppSetting: async (key: string) => ({ ok: true, value: settings.get(key) ?? null }),
  setAppSetting: async (key: string, value: string) => void settings.set(key, value),
}
Object.defineProperty(globalThis, 'localStorage', { value: localStorage })
Object.defineProperty(globalThis, 'window', { value: { appBridge } })

beforeEach(() => {
  stored.clear()
  settings.clear()
})

let starts = 0
/** A store as it is after a start of the interface, once the settings have been read. */
async function startStore<Module>(file: string): Promise<Module> {
  // Modules are cached by their whole URL including the query, so a new number gives a new
  // instance with its initial state.
  starts += 1
  return import(`../../../src/interface/${file}?start=${starts}`)
}

async function startOnboarding() {
  const module =
    await startStore<typeof import('#interface/onboarding/onboarding.ts')>('onboarding/onboarding.ts')
  const onboarding = module.useOnboardingState()
  assert.equal(onboarding.isVisible.value, false, 'nothing shows before the settings are known')
  // The settings are read asynchronously; one turn of the event loop lets the answer reach the
  // store.
  await new Promise(setImmediate)
  return onboarding
}

async function startTerms() {
  const module =
    await startStore<typeof import('#interface/terms/terms-consent.ts')>('terms/terms-consent.ts')
  const terms = module.useTermsConsent()
  assert.equal(terms.needsConsent.value, false, 'nobody is asked before the settings are known')
  await new Promise(setImmediate)
  return terms
}

test('onboarding resumes at its step, and is over when either copy says so', async () => {
  // Steps are kept within 1 to 4: 9 becomes 4 and -3 becomes 1, while the text "2" is no number
  // and falls back to 1. Only a real true completes the local copy, so "yes" doesn't. One copy
  // that says complete outweighs the other, and completion always comes with step 4.
  const cases: [local: string | null, setting: string | null, step: number, complete: boolean][] = [
    [null, null, 1, false],
    ['{"step":3,"complete":false}', null, 3, false],
    ['{"step":9,"complete":"yes"}', null, 4, false],
    ['{"step":-3}', '0', 1, false],
    ['{"step":"2"}', null, 1, false],
    ['not json', '1', 4, true],
    [null, '1', 4, true],
    ['{"step":4,"complete":true}', '0', 4, true],
  ]
  for (const [local, setting, step, complete] of cases) {
    stored.clear()
    settings.clear()
    if (local) stored.set('vellumtide.onboarding.v1', local)
    if (setting) settings.set('onboarding.complete', setting)
    const onboarding = await startOnboarding()
    assert.deepEqual(onboarding.state.value, { step, complete }, `${local} with ${setting}`)
    assert.equal(onboarding.isVisible.value, !complete)
  }
})

test('finishing and restarting onboarding outlive the loss of one copy', async () => {
  const onboarding = await startOnboarding()
  onboarding.setStep(4)
  // Step 4 is the last, so going on from it completes the onboarding. With localStorage emptied,
  // only the setting can tell the next start.
  onboarding.next()
  stored.clear()
  assert.equal((await startOnboarding()).isComplete.value, true)
  // A single copy that still said complete would end the next onboarding at once, so a restart has
  // to reset both.
  onboarding.restart()
  assert.deepEqual((await startOnboarding()).state.value, { step: 1, complete: false })
})

test('changed terms ask again, whichever copy knows of the acceptance', async () => {
  // The terms in force are 1.1, and any other accepted version asks again, even the higher 1.2.
  // Where both copies exist the setting decides: 1.1 beside a setting of 1.0 asks, 1.0 beside a
  // setting of 1.1 doesn't.
  const cases: [local: string | null, setting: string | null, asks: boolean][] = [
    [null, null, true],
    ['1.1', null, false],
    [null, '1.1', false],
    ['1.1', '1.0', true],
    ['1.0', '1.1', false],
    [null, '1.2', true],
  ]
  for (const [local, setting, asks] of cases) {
    stored.clear()
    settings.clear()
    if (local) stored.set('vellumtide.terms.v1', JSON.stringify({ version: local, acceptedAt: 5 }))
    // The time 'soon' can't be read as a number, yet the version stored with it still counts.
    if (setting) settings.set('terms.acceptedVersion', setting).set('terms.acceptedAt', 'soon')
    const terms = await startTerms()
    assert.equal(terms.needsConsent.value, asks, `${local} with ${setting}`)
    terms.accept()
    // Accepting must have reached the settings, the only copy left, with a time later than the 5
    // stored before.
    stored.clear()
    const { accepted, acceptedAt } = await startTerms()
    assert.equal(accepted.value, true)
    assert.ok(acceptedAt.value! > 5)
  }
})

test('a tour is over for good once finished or skipped, and a replay leads back to its screen', async () => {
  const first = await startTour('/library')
  first.tour.start(['intro', 'model'])
  // Going back from the first step stays on it.
  first.tour.back()
  assert.equal(first.tour.step.value, 'intro')
  first.tour.next()
  first.tour.stop()
  assert.equal((await startTour('/')).tour.isComplete.value, false, 'leaving its screen only interrupts it')

  first.tour.start(['intro', 'model'])
  first.tour.next()
  // The tour has two steps, so the second call goes past the last one and finishes it.
  first.tour.next()
  assert.equal(first.tour.isActive.value, false)
  stored.clear()
  const second = await startTour('/library')
  assert.equal(second.tour.isComplete.value, true)
  // The claim is granted once, so of two callers only the first may begin the tour. A replay makes
  // it available again, as checked below.
  assert.deepEqual([second.tour.claimBootstrap(), second.tour.claimBootstrap()], [true, false])

  // This start is on /library, so the replay has to navigate to '/', which the fake router
  // records. It also takes back the completion, so the next start finds the tour open.
  await second.tour.replay()
  assert.deepEqual(second.visited, ['/'])
  assert.equal(second.tour.claimBootstrap(), true)
  assert.equal((await startTour('/')).tour.isComplete.value, false)
})

async function startTour(path: string) {
  const module = await startStore<typeof import('#interface/tutorial/tours.ts')>('tutorial/tours.ts')
  const visited: string[] = []
  const router = { currentRoute: { value: { path } }, push: async (to: string) => void visited.push(to) }
  const app = createApp({}).provide(routerKey, router as unknown as Router)
  // The composable injects the router, which works only in a component's setup or in the context
  // of an app, so an app that is never mounted provides it.
  const tour = app.runWithContext(() => module.useTutorial('generating'))
  await new Promise(setImmediate)
  return { tour, visited }
}
