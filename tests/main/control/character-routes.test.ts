/*
 * Takes characters and photo grades through the assistant's routes, from refused input to a
 * finished sheet and a failed render. The tests build on each other: the first leaves one picture
 * in the media folder, the character test adds more, and the grade tests pick a photo from there.
 * No window exists until the last test opens one, so the test that expects its absence has to run
 * before that.
 */
import assert from 'node:assert/strict'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import type { GradeRenderJob } from '#bridge/render-jobs.ts'
import { DesktopWindow } from '#desktop/windows.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { finishGradeRender } from '#main/photo-edit/grade/grade-render.ts'
import { gradePresetParams } from '#shared/photo-edit/grade-presets.ts'
import { openAssistantStudio } from '../../support/assistant-studio.ts'
import { until } from '../../support/until.ts'

const { ask, openRouter, userData } = await openAssistantStudio()
const files = { face: '#d9a679', coat: '#14532d', hat: '#000000' }
// Flat pictures of different colours, so that each is a file with content of its own.
for (const [name, background] of Object.entries(files)) {
  const image = sharp({ create: { width: 300, height: 400, channels: 3, background } })
  await image.toFile(join(userData, `${name}.png`))
}
const at = (name: string) => join(userData, `${name}.png`)

interface CharacterAnswer {
  character: { id: string; status: string; face: { fileName: string; path: string } | null; versions: number }
}
const characterOf = (body: object) => (body as unknown as CharacterAnswer).character

test('what cannot become a character is refused before more of it is taken in', async () => {
  // The last case is the telling one: the face is already copied when the wrong role is found, but
  // the coat, whose role is fine, is not. Roles are therefore checked for the whole list before
  // any clothing is imported.
  const refusals: [object, string][] = [
    [{ name: ' ' }, 'name is required.'],
    [{ name: 'Ada', faceImages: at('face') }, 'faceImages must be an array of file names or paths.'],
    [{ name: 'Ada', faceImages: ['a', 'b', 'c'] }, 'At most 2 face images, of the same person.'],
    [
      {
        name: 'Ada',
        faceImages: [at('face')],
        clothingImages: [
          { image: at('coat'), role: 'top' },
          { image: at('hat'), role: 'hat' },
        ],
      },
      'Each clothing image needs a role: top, bottom, shoes, accessories.',
    ],
  ]
  for (const [body, error] of refusals) {
    assert.deepEqual(await ask('/character/create', body), { status: 400, body: { ok: false, error } })
  }
  assert.equal(readdirSync(getMediaDirectory()).length, 1, 'only the face came before the mistake')
})

test('a character from portraits and words is made, looked after and refined', async () => {
  // Holds back the chat answers, so that the character is certain to be still in analysis for the
  // checks that follow.
  const release = openRouter.hold('POST /api/v1/chat/completions')
  const created = await ask('/character/create', {
    name: 'Ada',
    faceImages: [at('face'), at('face')],
    clothingImages: [{ image: at('coat'), role: 'top' }],
    details: { face: 'x'.repeat(1500), hair: ' red ', unknown: 'x' },
    outfit: 'A raincoat',
  })
  const { id, status, face } = characterOf(created.body)
  assert.deepEqual([created.status, status, face], [200, 'analyzing', null])
  const { input } = characterStore().get(id)!
  // The same portrait was given twice and is kept as one reference.
  assert.deepEqual([input.faceReferences.length, input.itemReferences[0]?.role], [1, 'top'])
  // Details are tidied and not refused: 1500 characters are cut to 1000, spaces around the hair
  // colour go, and the outfit ends up in the extra field.
  assert.deepEqual(
    [input.fields.face.length, input.fields.hair, input.fields.extra],
    [1000, 'red', 'A raincoat'],
  )

  const early = await ask('/character/refine', { characterId: id, instruction: 'Older' })
  assert.deepEqual([early.status, early.body.error], [400, 'This character is still being generated.'])
  // Has to come before the wait, which could otherwise never end.
  release()
  await until(() => characterStore().get(id)?.status === 'done')
  const { character } = (await ask(`/character/${id}`)).body as unknown as CharacterAnswer
  assert.equal(character.face?.path, join(getMediaDirectory(), character.face?.fileName ?? ''))

  assert.equal((await ask('/character/refine', { characterId: id, instruction: 'Older' })).status, 200)
  // This wait works only because refining has already moved the status away from done when the
  // route answers.
  await until(() => characterStore().get(id)?.status === 'done')
  assert.equal(characterOf((await ask(`/character/${id}`)).body).versions, 2)
  const unknown = { status: 404, body: { ok: false, error: 'Character not found. Call list_characters.' } }
  assert.deepEqual(await ask('/character/nobody'), unknown)
  // Sent without an instruction on purpose: the unknown character is reported first.
  assert.deepEqual(await ask('/character/refine', { characterId: 'nobody' }), unknown)
})

test('a grade asks for the window before it asks a model', async () => {
  // Relies on the pictures that the tests above left in the library.
  const [photo] = readdirSync(getMediaDirectory())
  const answer = await ask('/grade', { fileName: photo, prompt: 'warmer' })
  assert.deepEqual(
    [answer.status, answer.body.error],
    [400, 'Open the Lunet window: the grade is rendered there.'],
  )
  // Nothing may be spent on a look that could not be drawn afterwards.
  assert.equal(openRouter.requests.length, 0)
})

test('a look that was paid for is handed over when the window fails to draw it', async () => {
  const window = new DesktopWindow({ width: 1, height: 1 })
  after(() => window.detach())
  // Replaces the way to the window: each job is answered at once with a failure, under its own
  // requestId, so that the waiting route gets the answer.
  window.send = (_channel, job) => {
    const { requestId } = job as GradeRenderJob
    void finishGradeRender({ requestId, ok: false, error: 'The disk is full.' })
  }
  const [photo] = readdirSync(getMediaDirectory())
  const { body } = await ask('/grade', { fileName: photo, prompt: 'warmer' })
  // The model's settings come back beside the error, and the message points to a call without
  // prompt, so that drawing can be tried again without paying for the look again.
  assert.match(body.error ?? '', /^The disk is full\. .*without prompt\.$/)
  assert.deepEqual(body['settings'], gradePresetParams({ temperature: 35 }))
  // With no prompt no look was bought, so the error stands alone, without that advice.
  assert.equal((await ask('/grade', { fileName: photo })).body.error, 'The disk is full.')
})
