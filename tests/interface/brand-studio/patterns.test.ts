/*
 * Covers the patterns of a brand: the order of versions and picks, the editing of inks, and the
 * storing of a selection. The first two are pure functions on plain data. The last runs
 * useKeptPatterns against a bridge whose requests stay open until the test answers them, so picks
 * can be made while one is under way.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { effectScope, nextTick, shallowRef } from 'vue'
import { addInk, removeInk, swapGround } from '#interface/brand-studio/patterns/pattern-inks.ts'
import {
  followNewVersions,
  inFamilies,
  togglePick,
} from '#interface/brand-studio/patterns/pattern-versions.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { patternPaletteScale } from '#shared/brands/patterns/pattern-recipes.ts'

test('versions stand behind their original, and take over its mark', () => {
  // The parent of 'b' is not in the list, so 'b' heads a family itself. 'a2' descends from 'a1', a
  // version of a version, and still joins the family of 'a'.
  const patterns = [
    { id: 'a', parentId: null },
    { id: 'b', parentId: 'gone' },
    { id: 'a1', parentId: 'a' },
    { id: 'b1', parentId: 'b' },
    { id: 'a2', parentId: 'a1' },
  ]
  assert.equal(
    inFamilies(patterns)
      .map(({ id }) => id)
      .join(' '),
    'a a1 a2 b b1',
  )
  // The last argument holds the ids known before. Only 'a2' is new, so its parent 'a1' passes the
  // pick on, while 'b' keeps its own although 'b1' exists. Null means that no pick has to move.
  assert.deepEqual(followNewVersions(['b', 'a1'], patterns, ['a', 'b', 'a1', 'b1']), ['b', 'a2'])
  assert.equal(followNewVersions(['b'], patterns, ['a', 'b', 'a1', 'b1']), null)
  // Two picks are the limit, and a third pushes out the oldest.
  assert.deepEqual(togglePick(['a', 'b'], 'c'), ['b', 'c'])
  assert.deepEqual(togglePick(['a', 'b'], 'a'), ['b'])
})

test('inks are added from the palette while it has unused ones', () => {
  const scale = patternPaletteScale([
    { hex: '#ffffff', name: 'Paper', role: 'dominant' },
    { hex: '#0000ff', name: 'Sea', role: 'accent' },
  ])
  const white = { background: '#ffffff', colors: ['#ff0000'] }
  assert.deepEqual(addInk(white, scale), ['#ff0000', '#0000ff'])
  // White is the ground and blue is taken, so the palette has nothing unused left and blue is
  // repeated.
  assert.deepEqual(addInk({ ...white, colors: ['#0000ff'] }, scale), ['#0000ff', '#0000ff'])
  assert.deepEqual(swapGround({ background: '#ffffff', colors: ['#0000ff', '#ff0000'] }), {
    background: '#0000ff',
    colors: ['#ffffff', '#ff0000'],
  })
  // The last ink cannot be removed.
  assert.deepEqual(removeInk(['#0000ff'], 0), ['#0000ff'])
})

const requests: { selection: string[]; answer: (ok: boolean) => void }[] = []
const appBridge = {
  selectBrandPatterns: (_id: string, selection: string[]) =>
    new Promise((resolve) => {
      const answer = (ok: boolean) =>
        resolve(
          ok ? { ok, brand: { patternSelection: selection } } : { ok, error: 'Could not keep the patterns.' },
        )
      requests.push({ selection, answer })
    }),
}
Object.defineProperty(globalThis, 'window', { value: { appBridge } })
const { useKeptPatterns } = await import('#interface/brand-studio/patterns/use-kept-patterns.ts')

test('the last pick is the one that is stored, with one request at a time', async () => {
  const brand = shallowRef({ id: 'brand', patternSelection: ['a'] } as Brand)
  const failures: unknown[] = []
  const { selection, saving } = effectScope().run(() =>
    useKeptPatterns({
      brand: () => brand.value,
      open: () => true,
      updated: (changed) => (brand.value = changed),
      failed: (cause) => failures.push(cause),
    }),
  )!
  const pick = async (...ids: string[]) => {
    // The next tick gives watchers of the selection time to run, so each pick is noticed
    // separately.
    selection.value = ids
    await nextTick()
  }
  const answered = async (ok: boolean) => {
    requests.at(-1)?.answer(ok)
    // Waiting for setImmediate lets the promise callbacks finish, including a follow-up request
    // that the next answer has to find.
    await new Promise(setImmediate)
  }
  // The first pick is sent at once. The other two come while it is open, so ['b'] is skipped and
  // ['a'] follows after the answer. It has to be sent although the brand began with it, since
  // ['a', 'b'] has been stored meanwhile.
  await pick('a', 'b')
  await pick('b')
  await pick('a')
  await answered(true)
  await answered(true)
  assert.deepEqual(
    requests.map((request) => request.selection),
    [['a', 'b'], ['a']],
  )
  assert.deepEqual([brand.value.patternSelection, selection.value, saving.value], [['a'], ['a'], false])

  await pick('c')
  // A refused request puts the selection back to what was stored last, and reports one failure.
  await answered(false)
  assert.deepEqual([selection.value, saving.value, failures.length], [['a'], false, 1])
})
