import assert from 'node:assert/strict'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import type { GradeRenderJob } from '#bridge/render-jobs.ts'
import { DesktopWindow } from '#desktop/windows.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { applyGradeAnswer, suggestGrade } from '#main/photo-edit/grade/grade-assistant.ts'
import { gradeImage } from '#main/photo-edit/grade/grade-image.ts'
import { migrateGradePresets, saveGradePreset } from '#main/photo-edit/grade/grade-presets.ts'
import { finishGradeRender } from '#main/photo-edit/grade/grade-render.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { gradePresetParams } from '#shared/photo-edit/grade-presets.ts'
import { CHAT_ROUTE, chatAnswer, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { readChatRequest } from '../../../support/chat-requests.ts'
import { openSpendingStudio } from '../../../support/spending.ts'

const { openRouter, close } = await openSpendingStudio()
after(close)
await addOpenRouterKey(STAND_IN_KEY)
migrateGradePresets()
// sharp creates no folders, so this one has to exist before the photo is written into it.
mkdirSync(getMediaDirectory(), { recursive: true })
await sharp({ create: { width: 60, height: 40, channels: 3, background: '#c2410c' } }).toFile(
  join(getMediaDirectory(), 'photo.jpg'),
)

/**
 * Counts from the start of the file, so tests compare it with a count taken before.
 */
const calls = () => openRouter.requestsTo(CHAT_ROUTE).length

/** A window that is open but draws nothing by itself. */
function openWindow() {
  const window = new DesktopWindow({ width: 1, height: 1 })
  const jobs: GradeRenderJob[] = []
  // Jobs are kept here instead of reaching a page, so a grade stays pending until the test calls
  // `finishGradeRender` with its request id.
  window.send = (channel, job) => {
    assert.equal(channel, 'grade:render')
    jobs.push(job as GradeRenderJob)
  }
  return { jobs, close: () => window.detach() }
}

/**
 * Looks again after each round of the event loop, so that files and requests can go on. Only
 * `undefined` means not yet. There is no time limit.
 */
async function until<T>(look: () => T | undefined): Promise<T> {
  for (;;) {
    const found = look()
    if (found !== undefined) return found
    await new Promise(setImmediate)
  }
}

test('a wish moves the sliders from where they stand', async () => {
  // The blank entry and the number are dropped, and of the remaining five wishes the last four are
  // sent, so 'one' is missing from the request below.
  const history = ['one', 'two', ' ', 3, 'three', 'four', 'five'] as string[]
  const request = { fileName: 'photo.jpg', prompt: ' a bit warmer ', history, params: { temperature: 10 } }
  // Both start before either is done. The second is refused as busy even though it is empty, so
  // that check comes before the one of its fields.
  const [answer, second] = await Promise.all([suggestGrade(request), suggestGrade({})])
  if (!answer.ok) assert.fail(answer.error)
  // The temperature ends 35 above where it stood: 10 becomes 45. A grade that starts at 0 gets 35,
  // as a later test shows.
  assert.deepEqual(answer.params, gradePresetParams({ temperature: 45 }))
  assert.deepEqual(second, { ok: false, error: 'The assistant is still working on the last request.' })

  assert.equal(calls(), 1)
  const asked = readChatRequest(openRouter.requestsTo(CHAT_ROUTE)[0]!)
  assert.equal(asked.images.length, 1)
  assert.match(asked.system, /^- blueHue: blue: .*toward the next band/m)
  assert.match(asked.user, /^Measured from the photo:\nLightness .*\n.*\n.*red \d+%/m)
  assert.match(
    asked.user,
    /\n\nEarlier requests, oldest first:\n- two\n- three\n- four\n- five\n\nRequest: a bit warmer$/,
  )
})

test('what cannot be understood costs nothing, or changes nothing', async () => {
  const before = calls()
  const failures = [
    await suggestGrade({ fileName: '../photo.jpg', prompt: 'warm' }),
    await suggestGrade({ fileName: 'photo.jpg', prompt: '  ' }),
  ]
  assert.deepEqual(
    failures,
    ['Pick a photo from the library first.', 'Describe the look you want.'].map((error) => ({
      ok: false,
      error,
    })),
  )
  assert.equal(calls(), before)
  // This is valid JSON but a list, where an object with the values is needed.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('["warm"]'))
  const unread = await suggestGrade({ fileName: 'photo.jpg', prompt: 'warm' })
  assert.deepEqual(unread, { ok: false, error: 'The AI answer could not be read. Try again.' })
})

test('only valid values of known sliders reach the photo', () => {
  const current = gradePresetParams({ contrast: 5 })
  // Exposure stops at its limit of 3, and 12.6 is rounded to 13. The text '40' is no number and is
  // skipped, and of two valid tints the later one wins. A number for `shadowTone`, which is a
  // colour, and the `null` entry change nothing.
  const numbers = [
    { key: 'exposure', value: 5 },
    { key: 'redHue', value: 12.6 },
    { key: 'tint', value: '40' },
    { key: 'tint', value: 3 },
    { key: 'tint', value: 4 },
    { key: 'shadowTone', value: 1 },
    null,
  ]
  // The first colour is taken over in lower case. The second isn't written as a hex value, so
  // `highlightTone` stays as it was.
  const colours = [
    { key: 'shadowTone', value: '#AABBCC' },
    { key: 'highlightTone', value: 'red' },
  ]
  const { params, note } = applyGradeAnswer(
    current,
    JSON.stringify({ note: 'x'.repeat(500), numbers, colours }),
  )
  // Contrast isn't in the answer and keeps its 5.
  assert.deepEqual(
    params,
    gradePresetParams({ contrast: 5, exposure: 3, redHue: 13, tint: 4, shadowTone: '#aabbcc' }),
  )
  assert.equal(note.length, 300)
})

test('an agent gets its photo graded by preset, settings and wish, drawn in the window', async () => {
  const before = calls()
  // Without a window the grade fails before the assistant is asked, so the wish isn't paid for.
  await assert.rejects(gradeImage({ fileName: 'photo.jpg', prompt: 'warm' }), {
    message: 'Open the Lunet window: the grade is rendered there.',
  })
  assert.equal(calls(), before)

  saveGradePreset({ name: 'Film', params: { contrast: 10, tint: 4 } })
  const window = openWindow()
  after(window.close)
  const graded = gradeImage({
    fileName: ' photo.jpg ',
    preset: 'film',
    settings: { contrast: 300 },
    prompt: 'warm',
  })
  // A blank wish asks nobody, so this job may reach the window before the other one. Sorting by
  // tint tells them apart, as only the first grade has the 4 from the preset.
  const other = gradeImage({ fileName: 'photo.jpg', prompt: '  ' })
  const [job, otherJob] = await until(() =>
    window.jobs.length === 2
      ? window.jobs.toSorted((a, b) => Number(b.params['tint']) - Number(a.params['tint']))
      : undefined,
  )
  assert.ok(job && otherJob)
  // Each job is settled by its own request id, in whatever order. The message of 400 letters is
  // cut to 300.
  await finishGradeRender({ requestId: otherJob.requestId, ok: false, error: 'y'.repeat(400) })
  await assert.rejects(other, { message: 'y'.repeat(300) })
  await finishGradeRender({ requestId: job.requestId, ok: true, fileName: 'shader-1.png' })
  // Too late to change anything.
  await finishGradeRender({ requestId: job.requestId, ok: false, error: 'late' })
  // The preset gives contrast 10 and tint 4, the settings replace the contrast with 300, which is
  // limited to 100, and the wish moves the temperature last.
  const settings = gradePresetParams({ contrast: 100, tint: 4, temperature: 35 })
  assert.deepEqual(await graded, { fileName: 'shader-1.png', note: 'Moved temperature.', settings })
  assert.deepEqual(job.params, settings)
})

test('a file that is no result of the renderer is not handed on', async () => {
  const window = openWindow()
  after(window.close)
  const graded = gradeImage({ fileName: 'photo.jpg' })
  const job = await until(() => window.jobs[0])
  // The renderer reports success, but the name doesn't start like the 'shader-1.png' accepted
  // above, so the grade fails all the same.
  await finishGradeRender({ requestId: job.requestId, ok: true, fileName: 'edit-1.png' })
  await assert.rejects(graded, { message: 'The grade could not be rendered.' })
})
