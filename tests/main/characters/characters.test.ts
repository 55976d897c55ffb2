/*
 * Follows characters through their runs: a chat reads form and photos into fields, then the image
 * route draws a face sheet and a body sheet. The run works in the background and keeps its
 * progress in the store, so tests start it, wait with settled and then look at the record.
 * Failures end up in the record's error, while calls that cannot begin throw or reject at once.
 * Later tests build on this with retries, revisions, refinements, imports and the use of a
 * character in a generation.
 */
import assert from 'node:assert/strict'
import { before, beforeEach, mock, test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import sharp from 'sharp'
import { resolveGenerationCharacter } from '#main/characters/generation-character.ts'
import {
  characterCostCents,
  createCharacter,
  deleteCharacter,
  refineCharacter,
  restoreCharacter,
  retryCharacter,
  reviseCharacter,
} from '#main/characters/character-runs.ts'
import { characterStore, migrateCharacters } from '#main/characters/character-store.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { setAdminModelEnabled } from '#main/core/maker/admin-models.ts'
import { listGeneratedImages } from '#main/generation/generation-board.ts'
import { deleteMediaFile } from '#main/media/media-files.ts'
import { mediaFileExists, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import type { Character } from '#shared/characters/characters.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { drawAnswer } from '#stand-ins/pictures.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { until } from '../../support/until.ts'

const IMAGES = 'POST /api/v1/images'
const { openRouter, chats, events } = await openBrandStudio()
const PHOTOS = ['front.png', 'side.png', 'coat.png', 'boots.png']
const photo = await sharp({ create: { width: 40, height: 30, channels: 3, background: '#b98562' } })
  .png()
  .toBuffer()
migrateCharacters()

before(async () => {
  for (const name of PHOTOS) await writeGeneratedMediaFile(name, photo)
})
beforeEach(() => {
  mock.method(console, 'error', () => {})
})

const store = characterStore()
const find = (id: string) => store.get(id) as Character
/**
 * Waits for either outcome, so the caller has to check which one it was. The extra turn of the
 * event loop lets work that directly follows the last status change run before the test goes on.
 */
const settled = (id: string) =>
  until(() => ['done', 'error'].includes(find(id).status)).then(() => new Promise(setImmediate))

interface ImageRequest {
  prompt: string
  input_references?: unknown[]
}
const sheetsAsked = () => openRouter.requestsTo(IMAGES).map(({ json }) => json as ImageRequest)

/**
 * For tests that need a finished character. The error is checked here, so that a failed run shows
 * up at once and not as an odd difference later.
 */
async function makeCharacter(name: string, draft: object = {}): Promise<Character> {
  const { id } = await createCharacter({ name, ...draft })
  await settled(id)
  assert.equal(find(id).error, null)
  return find(id)
}

test('a person is read from form and photos once, then drawn as two sheets that nobody sees in the library', async () => {
  const { id, current, versions, input } = await makeCharacter('Anna', {
    fields: { hair: 'short and blond' },
    faceReferences: ['front.png', 'side.png'],
    itemReferences: [{ fileName: 'coat.png', role: 'top' }],
  })
  assert.ok(current)
  assert.match(`${current.faceFileName} ${current.bodyFileName}`, /^character-face-\S+ character-body-\S+$/)
  assert.deepEqual(
    [versions.length, current.fields.hair, input.fields.accessories],
    [1, 'short and blond', 'none'],
  )

  const [question] = chats()
  // Images are counted from 1 over face photos and then items, so the coat comes third after front
  // and side.
  assert.deepEqual(JSON.parse(question?.user ?? '').itemImages, [{ image: 3, role: 'top' }])
  assert.equal(question?.images.length, 3)
  const [face, body] = sheetsAsked()
  assert.deepEqual([face?.input_references?.length, body?.input_references?.length], [2, 2])
  // The body sheet has its own numbering: the coat, third in the question to the model, is the
  // second reference here.
  assert.match(body?.prompt ?? '', /Image 2: top reference ONLY; ignore its wearer\./)
  assert.equal(listGeneratedImages().images.length, 0)
  const told = events.filter(({ channel }) => channel === 'character:updated')
  assert.ok(told.length >= 5)
  assert.equal(find(id).preview, null)
})

test('a refinement draws only what has changed, and an earlier version can come back', async () => {
  const { id, current: first } = await makeCharacter('Bea')
  // Empties the record of requests, so the count of sheets below belongs to the refinement alone.
  openRouter.requests.length = 0
  refineCharacter(id, '  red shoes ')
  // The run has begun as soon as refineCharacter returns, so a second one in the same turn is
  // refused. It throws directly, whereas deleting is asynchronous and rejects.
  assert.throws(() => refineCharacter(id, 'more'), { message: 'This character is still being generated.' })
  await assert.rejects(deleteCharacter(id), { message: 'This character is still being generated.' })
  await settled(id)

  const { current, versions } = find(id)
  assert.equal(sheetsAsked().length, 1)
  assert.equal(current?.faceFileName, first?.faceFileName)
  assert.notEqual(current?.bodyFileName, first?.bodyFileName)
  assert.deepEqual([current?.fields.shoes, current?.fields.hair], ['red shoes', first?.fields.hair])
  assert.deepEqual([current?.instruction, versions.length], ['red shoes', 2])

  // Restoring only changes which version is current; the refined one stays in the list and could
  // be chosen again.
  const restored = restoreCharacter(id, String(first?.id))
  assert.deepEqual([restored.current?.id, restored.versions.length], [first?.id, 2])

  // Both versions share one face sheet, so its name occurs twice among the four. Deleting has to
  // cope with that, and it must leave front.png alone, which is a photo and no sheet.
  const sheets = versions.flatMap(({ faceFileName, bodyFileName }) => [faceFileName, bodyFileName])
  await deleteCharacter(id)
  const left = await Promise.all([...sheets, 'front.png'].map(mediaFileExists))
  assert.deepEqual(left, [false, false, false, false, true])
})

test('what was read is kept also when the disk takes nothing for a while', async () => {
  const asked = chats().length
  const release = openRouter.hold(CHAT_ROUTE)
  const { id } = await createCharacter({ name: 'Dana' })
  await until(() => chats().length > asked)
  // SQLite refuses writes on this connection while query_only is on. The answer arrives during the
  // pause, so saving it fails at first; the final count shows that it was kept and not asked for
  // again.
  getDatabase().exec('PRAGMA query_only = 1')
  release()
  await setTimeout(50)
  getDatabase().exec('PRAGMA query_only = 0')
  await settled(id)
  assert.deepEqual([find(id).status, chats().length], ['done', asked + 1])
})

test('a retry goes on where the run failed, without buying anything twice', async () => {
  // The chat fails once and is asked again within the same run, so it is the empty image answer
  // that ends it. By then the reading is stored.
  openRouter.answerOnce(CHAT_ROUTE, { status: 400, body: { error: { message: 'No' } } })
  openRouter.answerOnce(IMAGES, { body: { data: [] } })
  const { id } = await createCharacter({ name: 'Cleo' })
  await settled(id)
  assert.equal(find(id).error, 'No character image returned.')
  assert.equal(characterCostCents(id), Number(characterCostCents()) - 8, 'and says what is left to pay')
  const reading = chats().length
  retryCharacter(id)
  await settled(id)
  assert.equal(find(id).status, 'done')
  // The number of chats hasn't moved, so the retry used the stored reading. Three image requests
  // are the failed one and the two sheets of the retry.
  assert.deepEqual([chats().length, sheetsAsked().length], [reading, 3])
  assert.throws(() => retryCharacter(id), { message: 'No failed generation to retry.' })
})

test('a retry goes on with another model when its own was withdrawn or switched off', async () => {
  openRouter.answerOnce(IMAGES, { body: { data: [] } })
  const { id } = await createCharacter({ name: 'Clio' })
  await settled(id)
  const { modelId } = store.pending(id) ?? {}
  // The pending run remembers the model it began with. Switching that one off forces the retry to
  // choose another, and it is switched on again afterwards because later tests share the table.
  setAdminModelEnabled(String(modelId), false)
  const [reading, drawn] = [chats().length, sheetsAsked().length]
  retryCharacter(id)
  await settled(id)
  setAdminModelEnabled(String(modelId), true)
  assert.equal(find(id).error, null)
  assert.deepEqual([chats().length, sheetsAsked().length], [reading, drawn + 2])
})

test('what an exit interrupts can be taken up, with everything there was', () => {
  // Creating directly in the store starts no run, which leaves the record as an exit in the middle
  // of the work would.
  const { id } = store.create({ name: 'Dora' })
  const { input } = store.pending(id) ?? {}
  assert.ok(input)
  store.updatePending(id, { fields: { ...input.fields, hair: 'grey' }, summary: 'grey' }, 'face')
  // Preparing the table again, as at a start, marks unfinished characters as failed but keeps the
  // fields they had already got.
  migrateCharacters()
  assert.deepEqual(
    [find(id).error, store.pending(id)?.fields?.hair],
    ['Generation interrupted. Retry to continue.', 'grey'],
  )
  // Damages both JSON columns. The name can still be read, and a version without contents is
  // dropped instead of being shown.
  getDatabase().prepare("UPDATE characters SET input = '{', versions = '[{}]' WHERE id = ?").run(id)
  assert.deepEqual([find(id).input.name, find(id).versions], ['Dora', []])
})

test('an answer without a description says so, in words that people understand', async () => {
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('I would rather talk about the weather.'))
  const { id } = await createCharacter({ name: 'Cora' })
  await settled(id)
  assert.equal(find(id).error, 'The model returned no character details. Retry.')
})

test('a photo that was deleted after it was chosen is named, and no model is asked', async () => {
  const { id } = await createCharacter({ name: 'Dina', faceReferences: ['front.png', 'gone.png'] })
  await settled(id)
  assert.deepEqual([find(id).error, chats().length], ['Reference file not found: gone.png', 0])
})

test('a first version that failed is tried again from other input, without what was made of the old one', async () => {
  // The first sheet succeeds and the second doesn't, which leaves a face file from the old photo
  // behind. The revision has to remove it, since a face drawn from front.png doesn't fit side.png.
  openRouter.answerOnce(IMAGES, { body: { data: [await drawAnswer({ model: 'maker/model', prompt: '' })] } })
  openRouter.answerOnce(IMAGES, { body: { data: [] } })
  const eva = { name: 'Eva', faceReferences: ['front.png'] }
  const { id } = await createCharacter(eva)
  await settled(id)
  const oldFace = String(store.pending(id)?.faceFileName)
  assert.ok(await mediaFileExists(oldFace))

  await makeCharacter('Fay')
  // A refused name must not use up the chance to revise: the character stays failed, so the next
  // call can still begin.
  await assert.rejects(reviseCharacter(id, { name: 'fay' }), {
    message: 'A character with this name already exists.',
  })
  await reviseCharacter(id, { name: 'Ewa', faceReferences: ['side.png'] })
  await assert.rejects(reviseCharacter(id, eva), { message: 'This character is still being generated.' })
  await settled(id)
  const { name, status, input, current } = find(id)
  assert.deepEqual([name, status, input.faceReferences], ['Ewa', 'done', ['side.png']])
  assert.notEqual(current?.faceFileName, oldFace)
  assert.equal(await mediaFileExists(oldFace), false)
  await assert.rejects(reviseCharacter(id, eva), { message: 'No failed generation to retry.' })
})

test('a finished character can be changed after its first photos were deleted', async () => {
  await writeGeneratedMediaFile('once.png', photo)
  // The same photo serves as face and as item, so its loss has to be noticed in both lists. The
  // refinement goes on with what is left and drops the missing file from the stored input.
  const { id } = await makeCharacter('Gaia', {
    faceReferences: ['once.png', 'side.png'],
    itemReferences: [{ fileName: 'once.png', role: 'top' }],
  })
  await deleteMediaFile('once.png')
  refineCharacter(id, 'red shoes')
  await settled(id)
  const { error, versions, input } = find(id)
  assert.deepEqual(
    [error, versions.length, input.faceReferences, input.itemReferences],
    [null, 2, ['side.png'], []],
  )
})

test('names are unique, whatever their case, also for characters from elsewhere', async () => {
  const long = 'M'.repeat(50)
  const { input, current } = await makeCharacter(long)
  assert.ok(current)
  await assert.rejects(createCharacter({ name: long.toLowerCase() }), {
    message: 'A character with this name already exists.',
  })
  // Imports are renamed where creating would refuse. The name already has 50 characters, so it is
  // cut to 48 to make room for the space and the digit, and the next import counts on to 3.
  assert.equal(store.insertImported(input, current).name, `${'M'.repeat(48)} 2`)
  assert.equal(store.insertImported(input, current).name, `${'M'.repeat(48)} 3`)
})

test('a generation gets the character that is chosen or mentioned', async () => {
  const { id, current } = await makeCharacter('Edith')
  const sheets = [current?.faceFileName, current?.bodyFileName]
  const [byName, byId] = [
    { prompt: '@edith at the beach', referenceFileNames: ['front.png'] },
    { prompt: 'At the beach', characterId: id, referenceFileNames: ['front.png'] },
  ].map(resolveGenerationCharacter)
  // The two sheets go before the user's own reference, in the order face and body, whether the
  // character was mentioned or chosen by id.
  assert.deepEqual(byName?.referenceFileNames, [...sheets, 'front.png'])
  assert.deepEqual(byId?.referenceFileNames, byName?.referenceFileNames)
  const untouched = { prompt: 'A beach' }
  // Without a character the very same object comes back, not a copy.
  assert.equal(resolveGenerationCharacter(untouched), untouched)

  // Finn is only stored and never drawn, so he can be mentioned but has no sheets to offer.
  store.create({ name: 'Finn' })
  const refusals: [request: { prompt: string; characterId?: string }, message: string][] = [
    [{ prompt: '@Edith and @Finn' }, 'Use one character per scene for now.'],
    // As the prompt box sends it: the chosen one is called by name, the other one still mentioned.
    [{ prompt: 'Edith and @Finn', characterId: id }, 'Use one character per scene for now.'],
    [
      { prompt: '@Finn', characterId: id },
      'The selected character conflicts with the mention in the prompt.',
    ],
    [{ prompt: '', characterId: 'gone' }, 'Character not found.'],
    [{ prompt: '@Finn' }, 'This character does not have a completed reference pair yet.'],
  ]
  for (const [request, message] of refusals) {
    assert.throws(() => resolveGenerationCharacter(request), { message })
  }
})

test('nothing is begun without a model that takes the references', async () => {
  const { id } = await makeCharacter('Hugo')
  const reading = chats().length
  assert.ok(Number(characterCostCents()) > 8)
  await assert.rejects(createCharacter({ name: 'Gil', faceReferences: ['photo.avif'] }), {
    message: 'Reference image unavailable: photo.avif',
  })
  // Takes the listed abilities from every model, so none is left that accepts references. Creating
  // is then refused before anything is stored, which the search for Gil confirms.
  getDatabase().exec("UPDATE admin_models SET supported_parameters = '{}'")
  await assert.rejects(createCharacter({ name: 'Gil' }), {
    message: 'Enable a top graphics model supporting JPEG and at least 1 reference images.',
  })
  assert.equal(
    store.list().some(({ name }) => name === 'Gil'),
    false,
  )
  // A refinement is different: the call itself goes through and the lack of a model appears as the
  // error of the run. It needs two references, where the new character needed one.
  refineCharacter(id, 'red shoes')
  await settled(id)
  assert.match(find(id).error ?? '', /at least 2 reference images/)
  assert.equal(chats().length, reading, 'the photos are not read for nothing')
})
