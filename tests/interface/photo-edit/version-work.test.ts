/*
 * Follows marks, references and effect settings that belong to a version of a photo and are not
 * yet part of a finished edit. A history and the viewed version go into useVersionWork as refs,
 * and the tests change these refs to see what the work shows next. Unsent work comes from a fake
 * bridge backed by a map. It has to be read before the module under test is imported, and the
 * whole file shares it. Each test therefore uses version ids of its own.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { computed, shallowRef } from 'vue'
import type { AppBridge } from '#bridge/bridge.ts'
import type { PhotoEditHistory, PhotoEditVersion } from '#shared/photo-edit/photo-edit-history.ts'
import type { PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'

/**
 * What an earlier session left behind. The part before the first slash is the place, and the rest
 * is the subject, which may have slashes itself: 'photoEdit.settings/kept/grade' splits into
 * 'photoEdit.settings' and 'kept/grade'.
 */
const kept = new Map<string, unknown>([
  [
    'photoEdit.marks/kept',
    { regions: [{ x: 0, y: 0, w: 1, h: 1, instruction: 'A pier', group: 1 }], frame: null },
  ],
  ['photoEdit.marks/broken', { regions: [{ x: 'left' }] }],
  ['photoEdit.settings/kept/grade', { exposure: 1 }],
  ['photoEdit.settings/kept/upscale', { scale: '4' }],
])
/**
 * Collects the handlers that are registered on the window, whatever their event, so that the last
 * test can run them as if the studio were closing.
 */
const atTheEnd: (() => void)[] = []
const appBridge: Pick<AppBridge, 'listUnsent' | 'keepUnsent'> = {
  listUnsent: async () => {
    const rows = [...kept].map(([key, value]) => {
      const [place = '', ...subject] = key.split('/')
      return { place, subject: subject.join('/'), value: JSON.stringify(value) }
    })
    return { ok: true, rows }
  },
  // Writes into the same map that listUnsent reads. A missing value is stored as null, and its key
  // stays.
  keepUnsent: async (changes) => {
    for (const { place, subject, value } of changes)
      kept.set(`${place}/${subject}`, JSON.parse(value ?? 'null'))
    return { ok: true }
  },
}
const window = { appBridge, addEventListener: (_type: string, save: () => void) => atTheEnd.push(save) }
Object.defineProperties(globalThis, { window: { value: window }, localStorage: { value: {} } })
const { readUnsent } = await import('#interface/base/unsent.ts')
// Awaited before the next import, so that the module under test finds the earlier work in place
// from the start.
await readUnsent()
const { recipeSettings, useVersionWork } = await import('#interface/photo-edit/use-version-work.ts')

const region = (instruction: string): PhotoEditRegion => ({
  x: 0.1,
  y: 0.1,
  w: 0.2,
  h: 0.2,
  instruction,
  group: 0,
})

function version(id: string, made: Partial<PhotoEditVersion> = {}): PhotoEditVersion {
  return {
    id,
    editId: 'edit',
    parentVersionId: null,
    fileName: `${id}.png`,
    rawFileName: null,
    regions: [],
    frame: null,
    modelId: null,
    drift: false,
    generatedImageId: null,
    tool: null,
    status: 'completed',
    error: null,
    createdAt: 0,
    ...made,
  }
}

/** A photo with these versions, the first of which is shown. */
function photo(...versions: PhotoEditVersion[]) {
  const history = shallowRef<PhotoEditHistory | null>({ id: 'edit', sourceFileName: '', versions })
  const viewedId = shallowRef(versions[0]?.id)
  // An id that is not in the history gives null, as does a history that was closed.
  const viewed = computed(() => history.value?.versions.find(({ id }) => id === viewedId.value) ?? null)
  const work = useVersionWork(history, viewed)
  return {
    work,
    close: () => (history.value = null),
    view: (id: string) => (viewedId.value = id),
    // Starts from the versions given at first, not from the current ones. Adding 'a3' again
    // therefore replaces the earlier 'a3', which is how a test lets an edit go from processing to
    // failed or completed.
    add: (made: PhotoEditVersion) =>
      (history.value = { id: 'edit', sourceFileName: '', versions: [...versions, made] }),
    words: () => work.regions.value.map(({ instruction }) => instruction),
  }
}

test('marks wait on their version until an edit was made of them', () => {
  const { work, view, add, words } = photo(version('a1'), version('a2', { parentVersionId: 'a1' }))
  work.regions.value = [region('A kite')]
  view('a2')
  assert.deepEqual(words(), [])
  view('a1')
  assert.deepEqual(words(), ['A kite'])

  // The order names the version to come before the history knows it. From then on the marks are
  // tied to the fate of 'a3': they stay while it is processing or failed, and go once it is
  // completed.
  work.orderMarks('a3')
  const order = { parentVersionId: 'a1', regions: [region('A kite')] }
  add(version('a3', { ...order, status: 'processing' }))
  assert.deepEqual(words(), ['A kite'])
  add(version('a3', { ...order, status: 'failed' }))
  assert.deepEqual(words(), ['A kite'])
  add(version('a3', order))
  assert.deepEqual(words(), [])
})

test('an edit that failed leaves its marks, as they were typed, until they are taken away', () => {
  // The first text is a stock sentence that stands in for an empty field, so it has to come back
  // as an empty one. Words that somebody typed come back unchanged.
  const regions = [region('Place what the reference shows into this region.'), region('A boat')]
  const failed = version('b2', { parentVersionId: 'b1', regions, status: 'failed' })
  const { work, words } = photo(version('b1'), failed)
  assert.deepEqual(words(), ['', 'A boat'])
  // The version counts as begun although nothing was marked on it here: the marks of its failed
  // edit are enough.
  assert.equal(work.isBegun('b1'), true)
  work.regions.value = []
  assert.deepEqual(words(), [])
})

test('marks that are taken up again lie over those of the version, and both keep their words', () => {
  const made = version('c2', { parentVersionId: 'c1', regions: [region('A mug')] })
  const { work, view, add, words } = photo(version('c1'), made)
  work.regions.value = [region('A lamp')]
  // The marks of 'c2' cover 'A lamp' without replacing it. Two sets now wait on 'c1', and changes
  // go to the upper one until reusing stops.
  work.reuseMarksOf(made, 'c1')
  assert.deepEqual([words(), work.reusedFrom.value], [['A mug'], 'c2'])
  work.regions.value = [region('A blue mug')]
  view('c2')
  view('c1')
  assert.deepEqual(words(), ['A blue mug'])

  work.stopReusing()
  assert.deepEqual(words(), ['A lamp'])
  // Taking up the same marks again brings back the changed words, not those that 'c2' was made
  // with.
  work.reuseMarksOf(made, 'c1')
  assert.deepEqual(words(), ['A blue mug'])
  work.orderMarks('c3')
  // A finished edit uses up only the set it was ordered with. 'A lamp' appears again from below,
  // and the next reuse starts afresh from the words of 'c2'.
  add(version('c3', { parentVersionId: 'c1', regions: [region('A blue mug')] }))
  assert.deepEqual([words(), work.reusedFrom.value], [['A lamp'], null])
  work.reuseMarksOf(made, 'c1')
  assert.deepEqual(words(), ['A mug'])
})

test('an edit is ordered with the reference that was still being saved, or not at all', async () => {
  const regions = [region('This mug'), { ...region('A lamp'), group: 1 }]
  const failed = version('e2', { parentVersionId: 'e1', regions, status: 'failed' })
  const { work, close } = photo(version('e1'), failed)
  const upload = Promise.withResolvers<string[]>()
  work.awaitReference(0, upload.promise)
  // Called while the upload is still pending, so the promise has to wait for it. The photo is
  // closed before the file arrives, and the order must still come out whole.
  const ordered = work.wholeMarks()
  close()
  upload.resolve(['mug.png'])
  const references = (await ordered)?.regions.map(({ reference }) => reference)
  assert.deepEqual(references, ['mug.png', undefined])

  const again = photo(version('e1'), failed)
  // An upload that yields no file calls off the order once. The next try goes through with both
  // regions, because the failed upload is no longer waited for.
  again.work.awaitReference(1, Promise.resolve([]))
  assert.equal(await again.work.wholeMarks(), null)
  assert.equal((await again.work.wholeMarks())?.regions.length, 2)
})

test('an effect stays open on its version until it is applied, and its settings stay', () => {
  const { work, view, add } = photo(version('d1'), version('d2', { parentVersionId: 'd1' }))
  work.recipe.value = 'grade'
  recipeSettings('d1', 'grade').merge({ exposure: 1 })
  view('d2')
  assert.equal(work.recipe.value, null)
  assert.equal(recipeSettings('d2', 'grade').read()['exposure'], 0)
  view('d1')
  assert.equal(work.recipe.value, 'grade')
  // Ordering alone does not close the effect. It closes when the ordered version is there, while
  // its settings stay with 'd1'.
  work.orderRecipe('d3')
  assert.equal(work.recipe.value, 'grade')
  add(version('d3', { parentVersionId: 'd1', tool: 'shader-grade' }))
  assert.equal(work.recipe.value, null)
  assert.equal(recipeSettings('d1', 'grade').read()['exposure'], 1)
})

test('what was begun before the studio ended is there again', () => {
  const { work, view, words } = photo(version('kept'), version('broken'))
  assert.deepEqual(words(), ['A pier'])
  assert.equal(recipeSettings('kept', 'grade').read()['exposure'], 1)
  assert.equal(recipeSettings('kept', 'upscale').read()['scale'], '4')
  view('broken')
  // The stored region has a word for its x, so it is not shown as a mark.
  assert.deepEqual(words(), [])
  work.regions.value = [region('A gull')]
  // Nothing is awaited here: the new marks must be handed to the bridge within the handlers
  // themselves.
  for (const save of atTheEnd) save()
  assert.match(JSON.stringify(kept.get('photoEdit.marks/broken')), /A gull/)
})
