/*
 * Covers stored canvases: how they are created, changed, listed, found, deleted and given a title,
 * and how leftover step pictures are cleared from the media folder. Some tests call the store
 * functions directly, while others go through the bridge, where ids are checked and errors become
 * answers. The table is created once, after the studio has opened the database.
 */
import assert from 'node:assert/strict'
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { clearStepPictures } from '#main/canvas/step-pictures.ts'
import { sanitizeTitle } from '#main/canvas/orchestration-title.ts'
import {
  createOrchestration,
  getOrchestration,
  listOrchestrations,
  migrateOrchestrations,
  updateOrchestration,
} from '#main/canvas/orchestrations.ts'
import { statement } from '#main/core/database/database.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { emptyGlobals } from '#shared/canvas/canvas-document.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBridge } from '../../support/bridge.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { assertRoomToThink } from '../../support/chat-requests.ts'

const { openRouter } = await openBrandStudio()
migrateOrchestrations()

const { bridge } = openBridge()

/**
 * The id is made from the file name, so two nodes with the same picture also share an id.
 */
const output = (fileName: string | null, status = 'completed') => ({
  id: `output-${fileName}`,
  type: 'output',
  position: { x: 0, y: 0 },
  data: { status, fileName },
})

test('a canvas keeps what a change leaves out, and takes no nonsense', () => {
  const { id, ...empty } = createOrchestration({ nodes: { no: 'list' } })
  assert.deepEqual(
    { title: empty.title, nodes: empty.nodes, edges: empty.edges, globals: empty.globals },
    { title: 'Untitled', nodes: [], edges: [], globals: emptyGlobals() },
  )
  // Globals are checked one by one: 9 runs are limited to 4, while the unknown ratio and the blank
  // model fall back to their defaults.
  updateOrchestration(id, {
    title: ' Autumn ',
    nodes: [output('a.png')],
    globals: { numberOfRuns: '9', aspectRatio: '7:3', model: '  ', brandLogo: true },
  })
  // Nodes that are no list are ignored and the earlier ones stay. The globals are merged, so
  // setting brandId keeps the runs and the logo switch from the call before.
  const changed = updateOrchestration(id, { nodes: 'lost', globals: { brandId: 'b1' } })
  assert.equal(changed?.title, 'Autumn')
  assert.deepEqual(changed?.nodes, [output('a.png')])
  assert.deepEqual(changed?.globals, { ...emptyGlobals(), numberOfRuns: 4, brandId: 'b1', brandLogo: true })
  assert.equal(updateOrchestration(id, { title: null })?.title, 'Untitled')
})

test('the list shows the three newest finished pictures of each canvas, none twice', () => {
  // Nodes run from oldest to newest and are read from the end: twice, newest, then old, with the
  // unfinished, failed and repeated ones passed over. The oldest falls out because three are
  // enough.
  const { id } = createOrchestration({
    nodes: [
      output('oldest.png'),
      output('old.png'),
      output('twice.png'),
      output('failed.png', 'failed'),
      output('newest.png'),
      output(null, 'processing'),
      output('twice.png'),
    ],
  })
  const broken = createOrchestration({})
  // The damaged JSON is written past the store, which would not accept it. The later updated_at
  // puts this canvas first, so the list has to get over it to reach the other one.
  statement("UPDATE orchestrations SET nodes = '{oops', updated_at = updated_at + 1 WHERE id = ?").run(
    broken.id,
  )
  const [first, second] = listOrchestrations()
  assert.deepEqual([first?.id, first?.previewFileNames], [broken.id, []])
  assert.deepEqual([second?.id, second?.previewFileNames], [id, ['twice.png', 'newest.png', 'old.png']])
})

test('documents are found by whole numbers only, also those that arrive as text', async () => {
  const { id } = createOrchestration({ title: 'Found' })
  // An address gives text.
  const ask = (sent: unknown) => bridge.getOrchestration(sent as number)
  assert.equal((await ask(String(id))).ok, true)
  for (const wrong of ['0', '-3', 'abc', 1.5, null, '', true]) {
    assert.deepEqual(await ask(wrong), { ok: false, error: 'Invalid id.' })
  }
  const gone = { ok: false, error: 'Orchestration not found.' }
  assert.deepEqual(await bridge.updateOrchestration(9_999, {}), gone)
  assert.deepEqual(await bridge.deleteOrchestration(id), { ok: true })
  assert.equal(getOrchestration(id), null)
  assert.deepEqual(await bridge.deleteOrchestration(id), gone)
})

test('a canvas is named by a paid call, which fails in the log too when it names nothing', async () => {
  const unasked = await bridge.suggestOrchestrationTitle('   ')
  assert.deepEqual(unasked, { ok: false, error: 'Prompt is required.' })
  assert.equal(openRouter.requestsTo(CHAT_ROUTE).length, 0)

  const named = await bridge.suggestOrchestrationTitle('a red fox asleep in fresh snow, seen from above')
  assert.deepEqual(named, { ok: true, title: 'Red Fox Asleep' })
  assertRoomToThink(openRouter.requestsTo(CHAT_ROUTE)[0])

  // Once quotes and dots are stripped nothing is left of this reply, so the call counts as failed
  // although the model did answer.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('"..."'))
  const unnamed = await bridge.suggestOrchestrationTitle('a red fox')
  assert.deepEqual(unnamed, { ok: false, error: 'OpenRouter returned an empty response' })
  const log = statement(
    "SELECT status FROM generated_images WHERE task_key = 'orchestration-title' ORDER BY status",
  ).all()
  assert.deepEqual(
    log.map(({ status }) => status),
    ['completed', 'failed'],
  )
})

test('a title is bare and short', () => {
  // The long title keeps eight words. A single overlong word is cut inside: 4 characters of Fox
  // and its space plus 36 make 40.
  const titles: Record<string, string> = {
    '"Fox in Snow."': 'Fox in Snow',
    '„Lis  w śniegu!”\n': 'Lis w śniegu',
    'The Very Long Journey of a Small Red Fox Through the Snow': 'The Very Long Journey of a Small Red',
    [`Fox ${'x'.repeat(60)}`]: `Fox ${'x'.repeat(36)}`,
    '"': '',
  }
  for (const [reply, title] of Object.entries(titles)) assert.equal(sanitizeTitle(reply), title)
})

test('a start clears away what cut short chains left between two steps, except what a canvas still shows', async () => {
  const media = getMediaDirectory()
  mkdirSync(media, { recursive: true })
  const names = [
    'gen-a.png',
    'shader-a.png',
    'shader-step-left.png',
    'shader-step-shown.png',
    'shader-step-new.png',
  ]
  for (const name of names) writeFileSync(join(media, name), 'x')
  // Dates all but the last file to one second after 1970. The new step picture keeps the present
  // time, and being fresh is what saves it, as it may belong to a chain that is still running.
  for (const name of names.slice(0, -1)) utimesSync(join(media, name), 1, 1)
  createOrchestration({
    nodes: [{ id: 'led', type: 'function', data: { chainedRef: 'shader-step-shown.png' } }],
  })
  await clearStepPictures()
  // Only the old step picture that no canvas refers to is gone. The other two old files stay
  // because their names don't begin with shader-step-, and sets are compared since a directory has
  // no promised order.
  assert.deepEqual(
    new Set(readdirSync(media)),
    new Set(names.filter((name) => name !== 'shader-step-left.png')),
  )
})
