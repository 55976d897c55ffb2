/*
 * Checks the bridge between page and studio without either of them: a transport that only records
 * takes the place of the real one. The first test compares the members exported by the source
 * files with those put together in bridgeMembers. The others call members and look at what reaches
 * the transport, or deliver events through it and look at what reaches the listener.
 */
import assert from 'node:assert/strict'
import { globSync } from 'node:fs'
import { test } from 'node:test'
import { bridgeMembers, createBridge, type BridgeTransport } from '#bridge/bridge.ts'
import type { PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'

/** A transport that notes what is sent and can be told to deliver an event. */
function recordingTransport() {
  const sent: [channel: string, args: unknown[]][] = []
  const listeners = new Set<{ channel: string; listener: (...payload: unknown[]) => void }>()
  const transport: BridgeTransport = {
    invoke: async (channel, args) => void sent.push([channel, args]),
    send: (channel, args) => void sent.push([channel, args]),
    subscribe: (channel, listener) => {
      // Each subscription gets an entry of its own, even for a listener that is there already. A
      // set of bare listeners would merge the two, and ending one would end both.
      const entry = { channel, listener }
      listeners.add(entry)
      return () => void listeners.delete(entry)
    },
  }
  function deliver(channel: string, ...payload: unknown[]) {
    for (const entry of listeners) if (entry.channel === channel) entry.listener(...payload)
  }
  return { bridge: createBridge(transport), sent, deliver }
}

test('every family is part of the bridge, and no name or channel is taken twice', async () => {
  const folder = `${import.meta.dirname}/../../src/bridge`
  // Reads the folder instead of a fixed list, so a new family that was not added to the bridge
  // makes the test fail.
  const modules = await Promise.all(globSync(`${folder}/*.ts`).map((file) => import(file)))
  const families = modules.flatMap((module: Record<string, object>) =>
    Object.entries(module).filter(([name]) => name.endsWith('Members') && name !== 'bridgeMembers'),
  )
  const names = families.flatMap(([, members]) => Object.keys(members))
  // Compares sorted lists, not sets: a name used by two families stands twice on the left but once
  // on the right, where the later member has replaced the earlier.
  assert.deepEqual(names.toSorted(), Object.keys(bridgeMembers).toSorted())
  const channels = Object.values(bridgeMembers).map((member) => member.channel)
  assert.equal(new Set(channels).size, channels.length)
})

test('members that build their request send exactly its fields', async () => {
  const { bridge, sent } = recordingTransport()
  const absent = { transparentBg: false, styled: false, characterId: null, styleId: null, brandId: null }
  // The text 'true' is deliberately of the wrong type. Only a real true switches an option on, so
  // the request is expected to carry false, and likewise for the 1 given as replaceKept below.
  const options = { transparentBg: 'true' as unknown as boolean, styled: true, modelId: 'm' }
  const recipe = { motif: 'dots' } as PatternRecipe
  // Left out arguments are expected as null or false, never as missing fields, and the click event
  // handed to openMediaFolder must not be sent along.
  const calls: [call: () => unknown, args: unknown[]][] = [
    [() => bridge.enrichPrompt('p', []), [{ prompt: 'p', attachments: [], ...absent, modelId: null }]],
    [
      () => bridge.enrichPrompt('p', [], options),
      [{ prompt: 'p', attachments: [], ...absent, styled: true, modelId: 'm' }],
    ],
    [() => bridge.requestOnboardingCall('a@b.c', 'onboarding'), ['a@b.c', 'onboarding']],
    [() => bridge.exportBrand('b'), [{ id: 'b', includePosts: false }]],
    [
      () => bridge.cloneBrandPattern('b', 'p', recipe, undefined, 1 as unknown as boolean),
      [{ id: 'b', parentId: 'p', recipe, name: null, replaceKept: false }],
    ],
    [
      () => bridge.exportBrandPattern('b', 'p', 'svg', { recipe, name: 'Waves' }),
      [{ id: 'b', patternId: 'p', format: 'svg', recipe, name: 'Waves' }],
    ],
    [() => (bridge.openMediaFolder as (event: unknown) => unknown)('a click event'), []],
  ]
  for (const [call] of calls) await call()
  // Calls are awaited one by one, so what was sent stands in the order of the list and can be
  // compared by position.
  assert.deepEqual(
    sent.map(([, args]) => args),
    calls.map(([, args]) => args),
  )
})

test('a subscription gets the payload alone, and its end removes only itself', () => {
  const { bridge, deliver } = recordingTransport()
  const heard: unknown[][] = []
  const listen = (...payload: unknown[]) => void heard.push(payload)
  // The same function subscribes twice, so b1 is heard twice. Ending the first subscription, even
  // two times over, leaves the second, which hears b2 once. An event without its second value
  // arrives with null there.
  const stop = bridge.onOpenBrand(listen)
  bridge.onOpenBrand(listen)
  deliver('brand:open', 'b1')
  stop()
  stop()
  deliver('brand:open', 'b2', 'palette')
  assert.deepEqual(heard, [
    ['b1', null],
    ['b1', null],
    ['b2', 'palette'],
  ])
})
