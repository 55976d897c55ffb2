/*
 * Edits a post through useWorkingCopy against a store held in memory, with timers that move when a
 * test says so. An edit replaces the whole layout; after a pause it goes to the store, and the
 * answer comes back through `saved` into `post`, which the working copy reads. Changes from
 * elsewhere come in through `change`. The cases check what then wins, the open edit or the stored
 * version, and that the loser remains within reach of undo. Steps belong to one format of one
 * post.
 */
import assert from 'node:assert/strict'
import { beforeEach, mock, test } from 'node:test'
import { effectScope, shallowRef } from 'vue'
import type { SocialPostAnswer } from '#bridge/social.ts'
import type { LayoutStore } from '#interface/social/editor/late-saving.ts'
import { useWorkingCopy } from '#interface/social/editor/use-working-copy.ts'
import type { SocialCreation, SocialCreationRun } from '#shared/social/social-posts.ts'
import type { SocialLayer, SocialTemplate } from '#shared/social/social-template.ts'
import { postLayout, socialPost } from '../../support/social.ts'

// The pauses below cost no real time, and Date moves along with the timers.
mock.timers.enable({ apis: ['setTimeout', 'Date'] })

const REVIEW: SocialCreationRun = { kind: 'refine', format: 'portrait', startedAt: 0, error: null }
const BUSY = 'This post is being worked on. Wait for it to finish.'

/** The main process, as far as it knows posts. It names layouts, and writes down their keys in an order of its own. */
function postStore(post: SocialCreation) {
  let stored = post
  let refusal: string | null = null
  const listeners = new Set<(id: string) => void>()
  const saved: [format: string, background: string][] = []
  // Writing raises updatedAt and tells the listeners before the answer is returned, so the news of
  // a save can arrive ahead of its result.
  function write(changes: Partial<SocialCreation>): SocialPostAnswer {
    stored = { ...stored, ...changes, updatedAt: stored.updatedAt + 1 }
    for (const listener of listeners) listener(stored.id)
    return { ok: true, creation: structuredClone(stored) }
  }
  const store: LayoutStore = {
    getCreation: async () => ({ ok: true, creation: stored }),
    // A set refusal comes first, then a run in progress; saved holds what got past both.
    saveLayout: async (_id, format, layout) => {
      if (refusal) return { ok: false, error: refusal }
      if (stored.run) return { ok: false, error: BUSY }
      saved.push([format, layout.background])
      // The reversed keys and the added id make a stored layout look different as text, though its
      // content is what the editor sent. Taking it for a change from elsewhere would add a step to
      // undo.
      const entries = Object.entries({ ...layout, id: stored.id }).toReversed()
      const reordered = Object.fromEntries(entries) as unknown as SocialTemplate
      return write({ layouts: { ...stored.layouts, [format]: reordered } })
    },
    onChanged: (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  return { store, write, saved, refuse: (error: string) => (refusal = error) }
}

function newPost(): SocialCreation {
  const layouts = { portrait: postLayout(), square: postLayout({ format: 'square' }) }
  return { ...socialPost({ formats: ['portrait', 'square'], layouts }), createdAt: 0, updatedAt: 0 }
}

function openEditor(first = newPost()) {
  const { store, write, saved, refuse } = postStore(first)
  const post = shallowRef(first)
  const format = shallowRef('portrait')
  const errors: unknown[] = []
  const overtaken: boolean[] = []
  const copy = useWorkingCopy({
    store,
    post: () => post.value,
    format: () => format.value,
    saved: (changed) => (post.value = changed),
    failed: (error) => errors.push(error),
    pictures: ({ pool = [] }) => pool,
    overtaken: (isShown) => overtaken.push(isShown),
  })
  return {
    copy,
    format,
    saved,
    refuse,
    errors,
    overtaken,
    // The layout is replaced, not altered in place, so that versions kept for undo stay as they
    // were.
    paint: (background: string) => (copy.layout.value = { ...copy.layout.value!, background }),
    ground: () => copy.layout.value?.background,
    /** Something changes the post elsewhere, and the page hears of it. */
    change: (changes: Partial<SocialCreation>) => {
      const answer = write(changes)
      if (answer.ok) post.value = answer.creation
    },
    layouts: () => post.value.layouts,
    post,
  }
}

type Editor = ReturnType<typeof openEditor>
let editor: Editor
// The scope gives the composable an owner for its watchers outside a component.
beforeEach(() => (editor = effectScope().run(() => openEditor())!))

const settle = async () => {
  // Saving runs through a chain of promises; twenty turns let it finish without a timer.
  for (let turn = 0; turn < 20; turn++) await Promise.resolve()
}
async function pause(ms = 1000): Promise<void> {
  mock.timers.tick(ms)
  await settle()
}

test('changes are stored by themselves, and can still be undone afterwards', async () => {
  editor.paint('ink')
  await pause()
  editor.paint('accent')
  await pause()
  assert.deepEqual(editor.saved, [
    ['portrait', 'ink'],
    ['portrait', 'accent'],
  ])
  // Both steps were stored already, so undo has to work beyond a save.
  editor.copy.undo()
  editor.copy.undo()
  assert.deepEqual([editor.ground(), editor.copy.canUndo.value], ['paper', false])
  editor.copy.redo()
  await pause()
  assert.deepEqual(editor.saved.at(-1), ['portrait', 'ink'])
  // A new edit after an undo cuts off what could be redone.
  editor.paint('dominant')
  assert.equal(editor.copy.canRedo.value, false)
})

test('who types on without a pause is saved every three seconds', async () => {
  // No gap reaches the usual pause. Edit 15 is the sixth and stands when 3000 ms are over, edit 21
  // when 6000 are; the last two still wait when the loop ends at 7000.
  for (let letter = 10; letter < 24; letter++) {
    editor.paint(`#0000${letter}`)
    await pause(500)
  }
  assert.deepEqual(editor.saved, [
    ['portrait', '#000015'],
    ['portrait', '#000021'],
  ])
})

test('a change that can not be stored is reported, but not that its post was deleted: the editor says so', async () => {
  for (const error of ['Post not found.', 'The disk is full.']) {
    editor.refuse(error)
    editor.paint('ink')
    await pause()
  }
  assert.deepEqual(editor.errors, ['The disk is full.'])
})

test('quick changes are one step, and thirty steps are kept', async () => {
  for (const color of ['ink', 'accent', 'dominant']) editor.paint(color)
  editor.copy.undo()
  assert.equal(editor.ground(), 'paper')
  // 400 ms are enough to separate steps. Of 31 the oldest falls away, so undo ends at the first
  // color, not at paper.
  for (let step = 0; step < 31; step++) {
    editor.paint(`#0000${String(step + 10)}`)
    await pause(400)
  }
  let steps = 0
  for (; editor.copy.canUndo.value; steps++) editor.copy.undo()
  assert.deepEqual([steps, editor.ground()], [30, '#000010'])
})

test('a change made just before another format is shown goes to its own', async () => {
  editor.paint('ink')
  editor.format.value = 'square'
  // No time passes here: leaving the format has to store the edit at once.
  await settle()
  assert.deepEqual(editor.saved, [['portrait', 'ink']])
  assert.deepEqual([editor.ground(), editor.copy.canUndo.value], ['paper', false])
})

test('a picture that arrives while somebody edits comes in without touching the edit', async () => {
  const { portrait, square } = editor.layouts()
  editor.paint('ink')
  // The stored portrait still has the old background but a new pool. Its picture is taken over,
  // the background is not, and undo later leaves the picture in place.
  editor.change({ layouts: { portrait: { ...portrait!, pool: ['loaf.png'] }, square: square! } })
  assert.deepEqual([editor.ground(), editor.copy.layout.value?.pool], ['ink', ['loaf.png']])
  editor.copy.undo()
  assert.deepEqual([editor.ground(), editor.copy.layout.value?.pool], ['paper', ['loaf.png']])
})

test('what is exported or sent waits for a picture that is still being saved for its layer', async () => {
  const upload = Promise.withResolvers<string[]>()
  const picture = editor.copy.layout.value?.layers.find((layer) => layer.type === 'image')
  editor.copy.awaitPicture(picture ?? assert.fail('no picture'), upload.promise)
  const whole = editor.copy.settle()
  // Gives the working copy a chance to finish too early, while the upload is still open.
  await settle()
  upload.resolve(['oven.png'])
  assert.equal(await whole, true)
  const files = editor.layouts()['portrait']?.layers.map((layer) => layer.type === 'image' && layer.fileName)
  assert.ok(files?.includes('oven.png'))
})

test('the steps of a format are there again after a look at another one, another post and another page', async () => {
  for (const color of ['ink', 'accent', 'dominant']) {
    editor.paint(color)
    await pause()
  }
  editor.copy.undo()
  editor.copy.undo()
  editor.format.value = 'square'
  await settle()
  assert.deepEqual([editor.copy.canUndo.value, editor.copy.canRedo.value], [false, false])
  // The stored post stands at ink here, with one step behind it and two ahead.
  const own = editor.post.value
  editor.post.value = newPost()
  assert.deepEqual([editor.copy.canUndo.value, editor.copy.canRedo.value], [false, false])

  // Its page is left, and the post comes anew from the main process.
  editor = effectScope().run(() => openEditor(structuredClone(own)))!
  assert.equal(editor.ground(), 'ink')
  editor.copy.redo()
  editor.copy.redo()
  assert.deepEqual([editor.ground(), editor.copy.canRedo.value], ['dominant', false])
  for (let step = 0; step < 3; step++) editor.copy.undo()
  assert.deepEqual([editor.ground(), editor.copy.canUndo.value], ['paper', false])
})

test('what an assistant changes is one more step, also in a format that is not shown', async () => {
  editor.paint('ink')
  await pause()
  const { portrait, square } = editor.layouts()
  const rewritten = { background: 'accent' }
  // Both formats change in one write, but the square one has a single step, as nobody had painted
  // it.
  editor.change({
    layouts: { portrait: { ...portrait!, ...rewritten }, square: { ...square!, ...rewritten } },
  })
  for (const [format, steps] of Object.entries({ portrait: ['ink', 'paper'], square: ['paper'] })) {
    editor.format.value = format
    assert.equal(editor.ground(), 'accent')
    for (const step of steps) {
      editor.copy.undo()
      assert.equal(editor.ground(), step)
    }
    assert.equal(editor.copy.canUndo.value, false)
  }
})

test('what is stored elsewhere while somebody types gives way to the words, and can be brought back', async () => {
  editor.paint('ink')
  const { portrait, square } = editor.layouts()
  // The stored accent does not replace the unsaved ink. It slips in below it as a step, so saving
  // ink overwrites it in the store but undo still finds it.
  editor.change({ layouts: { portrait: { ...portrait!, background: 'accent' }, square: square! } })
  assert.equal(editor.ground(), 'ink')
  await pause()
  assert.deepEqual([editor.saved, editor.layouts()['portrait']?.background], [[['portrait', 'ink']], 'ink'])
  editor.copy.undo()
  assert.equal(editor.ground(), 'accent')
})

test('what a model has changed can be taken back in each format, with the pictures it had', async () => {
  const { portrait, square } = editor.layouts()
  const picture = { id: 'loaf', type: 'image', slot: 0, frame: { x: 0, y: 0, w: 1, h: 1 } } as SocialLayer
  // The layer names no file and takes its picture from slot 0 of the pool.
  const pictured = { ...portrait!, layers: [picture], pool: ['loaf.png'] }
  editor.change({ run: REVIEW, layouts: { portrait: pictured, square: square! } })
  const changed = { background: 'accent', pool: ['cutout-loaf.png'] }
  const layouts = { portrait: { ...pictured, ...changed }, square: { ...square!, ...changed } }
  editor.change({ layouts })
  editor.change({ run: null })
  editor.copy.undo()
  const [layer] = editor.copy.layout.value?.layers ?? []
  // The pool keeps its new file, so slot 0 would now show the cutout. Undo therefore writes
  // loaf.png into the layer itself.
  assert.deepEqual([editor.ground(), layer], ['paper', { ...picture, fileName: 'loaf.png' }])
  assert.deepEqual(editor.copy.layout.value?.pool, ['cutout-loaf.png'])
  await pause()

  editor.format.value = 'square'
  editor.copy.undo()
  assert.deepEqual([editor.ground(), editor.copy.canUndo.value], ['paper', false])
  editor.copy.redo()
  assert.equal(editor.ground(), 'accent')
})

for (const [title, isFixed] of [
  ['changes that a review refuses are stored once the review has left the layout as it was', false],
  ['changes that a review refuses give way to what the review has changed, and can be brought back', true],
] as const) {
  test(title, async () => {
    editor.paint('ink')
    // The review starts before ink is stored, so both saves meet the busy answer. That is not
    // reported as an error: the edits wait in the editor.
    editor.change({ run: REVIEW })
    await pause()
    editor.paint('dominant')
    await pause()
    assert.deepEqual([editor.saved, editor.errors, editor.ground()], [[], [], 'dominant'])
    const { portrait, square } = editor.layouts()
    const background = isFixed ? 'accent' : portrait!.background
    // The end of the run and its layout come in one write. If the background is unchanged, the
    // waiting edits are stored without a further pause; if it is accent, that is shown, nothing is
    // saved and overtaken reports it.
    editor.change({ run: null, layouts: { portrait: { ...portrait!, background }, square: square! } })
    await settle()
    assert.equal(editor.ground(), isFixed ? 'accent' : 'dominant')
    assert.deepEqual([editor.saved.length, editor.errors], [isFixed ? 0 : 2, []])
    assert.deepEqual(editor.overtaken, isFixed ? [true] : [])
    // One step more leads back from accent to the edits that gave way.
    if (isFixed) editor.copy.undo()
    for (const step of ['dominant', 'ink', 'paper']) {
      assert.equal(editor.ground(), step)
      editor.copy.undo()
    }
  })
}
