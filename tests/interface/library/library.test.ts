/*
 * Runs the composables of the library, the picker and the image drawer against a bridge that
 * serves an array of file names. Each test sets them up inside an effect scope that plays the open
 * screen, and stopping it has to end their watchers, timers and handlers. The bridge notes each
 * listing request and can hold its answer back, which lets a test choose the order in which
 * answers arrive. The library, the requests and the held answers are shared by the tests and set
 * anew before each one.
 */
import assert from 'node:assert/strict'
import { afterEach, beforeEach, test } from 'node:test'
import { type EffectScope, effectScope, nextTick, ref } from 'vue'
import type { IpcResult } from '#bridge/ipc-result.ts'
import type { MediaFileEntry, MediaListPage, MediaListPayload } from '#bridge/media.ts'

/** What the library holds, what was asked of it, and the answers that a test still holds back. */
let library: string[] = []
let requests: MediaListPayload[] = []
/**
 * While null, listings are answered without delay. Once it is an array, each request adds its
 * resolver, and a test releases them by index.
 */
let heldBack: (() => void)[] | null = null
/**
 * Not emptied between tests: the test that fills it has to clear it.
 */
const undeletable = new Set<string>()

const entry = (name: string): MediaFileEntry => ({
  name,
  size: 1,
  modifiedAt: 1,
  isFavorite: false,
  brandIds: [],
})

async function listMediaFiles(payload: MediaListPayload): Promise<IpcResult<MediaListPage>> {
  requests.push(payload)
  const { page = 1, pageSize = 200, namePrefix = '', search = '' } = payload
  // Filtered before the wait, so a late answer tells what matched when it was asked for.
  const found = library.filter((name) => name.startsWith(namePrefix) && name.includes(search))
  if (heldBack) await new Promise<void>((resolve) => heldBack?.push(resolve))
  // A page past the end becomes the last one: with 250 files and 200 to a page, page 3 becomes 2
  // and holds 50 files. An empty result still counts as page 1.
  const shown = Math.min(page, Math.max(1, Math.ceil(found.length / pageSize)))
  const files = found.slice((shown - 1) * pageSize, shown * pageSize).map(entry)
  return {
    ok: true,
    files,
    total: found.length,
    page: shown,
    pageSize,
    hasMore: false,
    untaggedTotal: 0,
    untaggedNext: [],
  }
}

async function deleteMediaFile(name: string): Promise<IpcResult> {
  if (undeletable.has(name)) return { ok: false, error: 'The file is locked.' }
  library = library.filter((other) => other !== name)
  return { ok: true }
}

// Has to come before the imports below, which therefore are dynamic ones.
Object.defineProperty(globalThis, 'window', { value: { appBridge: { listMediaFiles, deleteMediaFile } } })
const { useLibraryListing } = await import('#interface/picker/use-library-listing.ts')
const { useLibraryPicker } = await import('#interface/picker/use-library-picker.ts')
const { useLibraryDrawer } = await import('#interface/library/use-library-drawer.ts')
const { useImageDetailDrawer } = await import('#interface/generation/use-image-detail-drawer.ts')
const { useBulkDelete } = await import('#interface/library/use-bulk-delete.ts')

let screen: EffectScope
/** Sets a composable up as the open screen would. */
const onScreen = <T>(setup: () => T): T => screen.run(setup) as T

beforeEach(() => {
  screen = effectScope()
  // Makes three pages at the usual size of 200: 200, 200 and 50 files.
  library = Array.from({ length: 450 }, (_, index) => `gen-${index}.png`)
  requests = []
  heldBack = null
})

afterEach(() => screen.stop())

/**
 * setImmediate comes round after the waiting promise callbacks have run, so an answer just
 * released has reached the composable.
 */
const answered = () => new Promise(setImmediate)

test('only the newest listing counts, whatever order the answers come in', async () => {
  const search = ref('gen-1')
  const listing = onScreen(() => useLibraryListing(() => ({ search: search.value })))
  heldBack = []
  void listing.load()
  search.value = 'gen-44'
  void listing.load()
  // The newer search is answered first. It finds gen-44 and gen-440 to gen-449, 11 in all; the
  // older one would find 111.
  heldBack[1]?.()
  await answered()
  assert.deepEqual([listing.total.value, listing.loading.value], [11, false])
  heldBack[0]?.()
  await answered()
  assert.equal(listing.total.value, 11)
})

test('a page that is gone gives way to the last one', async () => {
  const { page, files, load } = onScreen(() => useLibraryListing(() => ({})))
  page.value = 3
  library = library.slice(0, 250)
  await load()
  assert.deepEqual([page.value, files.value.length], [2, 50])
})

test('the picker waits for the typing to stop, and for nothing else', async (context) => {
  // Only setTimeout is mocked, so promises and nextTick go on by themselves.
  context.mock.timers.enable({ apis: ['setTimeout'] })
  const picker = onScreen(() => useLibraryPicker(() => ({ brandId: null, rasterOnly: true })))
  const type = async (text: string) => {
    picker.search.value = text
    await nextTick()
  }
  // Takes the requests out while reading them, so each assertion sees just those since the one
  // before.
  const asked = () => requests.splice(0).map(({ search, namePrefix = '' }) => `${namePrefix}${search}`)
  assert.deepEqual(asked(), [''])
  await type('Se')
  await type('Sea')
  // Two keystrokes lead to one request, 250 ms after the second, with the text in lower case.
  context.mock.timers.tick(249)
  assert.deepEqual(asked(), [])
  context.mock.timers.tick(1)
  assert.deepEqual(asked(), ['sea'])
  // Trimmed and in lower case this is 'sea' again, so no request follows.
  await type(' SEA ')
  context.mock.timers.tick(1000)
  assert.deepEqual(asked(), [], 'nothing else is looked for')
  // The clock is not moved here: the switch to uploads asks at once, and asks again when called a
  // second time with nothing changed.
  await picker.showUploads()
  await nextTick()
  assert.deepEqual(asked(), ['ref-sea'])
  await picker.showUploads()
  assert.deepEqual(asked(), ['ref-sea'], 'an upload shows at once')
  await type('seal')
  // Stopped while the request for 'seal' is still waiting for its timer, which must not fire
  // afterwards.
  screen.stop()
  context.mock.timers.tick(1000)
  assert.deepEqual(asked(), [])
})

test('leafing in the drawer goes on over the edge of a page, and round at the end', async () => {
  const { page, pageCount, files, load } = onScreen(() => useLibraryListing(() => ({})))
  await load()
  const drawer = useImageDetailDrawer()
  const { openFile } = onScreen(() =>
    useLibraryDrawer({
      images: files,
      turnPage: async (step) => {
        // Leaves the page as it is beyond either end; the drawer then goes round within the images
        // it has, from gen-0 to gen-199.
        if (page.value + step < 1 || page.value + step > pageCount.value) return
        page.value += step
        await load()
      },
      deleteFile: async () => {},
      favoriteChanged: () => {},
    }),
  )
  const shown = () => drawer.activeBlock.value?.id
  openFile(entry('gen-199.png'))
  // The second press comes while the page is still being turned.
  await Promise.all([drawer.navigate('next'), drawer.navigate('next')])
  // Two presses make one step: gen-200, not gen-201, because the second came during the turn.
  assert.deepEqual([shown(), page.value], ['gen-200.png', 2])
  await drawer.navigate('prev')
  assert.deepEqual([shown(), page.value], ['gen-199.png', 1])

  openFile(entry('gen-0.png'))
  await drawer.navigate('prev')
  assert.equal(shown(), 'gen-199.png')

  const turning = drawer.navigate('next')
  // Closed before the new page has arrived, so the finished turn must not open the drawer again.
  drawer.close()
  await turning
  assert.equal(drawer.drawerOpen.value, false, 'a closed drawer stays closed')
  screen.stop()
  openFile(entry('gen-200.png'))
  await drawer.navigate('next')
  assert.equal(shown(), 'gen-200.png', 'the page is gone, and its handlers with it')
})

test('files that could not be deleted stay selected, and the user learns why', async () => {
  undeletable.add('gen-2.png')
  const imageNames = ref(library.slice(0, 5))
  const failures: (string | null)[] = []
  const gone: string[] = []
  const bulk = onScreen(() =>
    useBulkDelete({
      imageNames,
      afterDeletion: async (deleted) => {
        gone.push(...deleted)
        // gen-2.png is still among the first five names after the deletion, which lets its
        // selection last.
        imageNames.value = library.slice(0, 5)
      },
      showFailure: (text) => failures.push(text),
    }),
  )
  bulk.selecting.value = true
  for (const name of ['gen-3.png', 'gen-2.png', 'gen-1.png']) bulk.toggle(name)
  await bulk.remove(bulk.selectedNames.value)
  await nextTick()
  // The names were toggled from 3 down to 1, yet come back with gen-1 first: the order of the
  // clicks does not count.
  assert.deepEqual(gone, ['gen-1.png', 'gen-3.png'])
  assert.deepEqual([...bulk.selected.value], ['gen-2.png'])
  // A null is reported ahead of the text of the failure.
  assert.deepEqual(failures, [null, 'gen-2.png: The file is locked.'])
  assert.equal(bulk.selecting.value, true)

  // With the lock gone the same call empties the selection, and selecting ends by itself.
  undeletable.clear()
  await bulk.remove(bulk.selectedNames.value)
  assert.deepEqual([bulk.selecting.value, bulk.selected.value.size], [false, 0])
})
