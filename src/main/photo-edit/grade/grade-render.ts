/*
 * Has the app window render a grade and turns its separate answer back into a promise.
 * requestGradeRender files a promise in pending under a random id, sends the job and waits;
 * finishGradeRender looks the id up and settles it. The id is thus the link between the two, and a
 * timeout ends the wait when no answer comes.
 */
import { randomUUID } from 'node:crypto'
import type { GradeRenderJob } from '#bridge/render-jobs.ts'
import { findAppWindow } from '#desktop/windows.ts'
import { resolveMediaFilePath } from '#main/media/media-folder.ts'
import { SHADER_FILE_PREFIX, type ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { isRecord, textOrEmpty, textStart } from '#shared/records.ts'

export const NO_WINDOW = 'Open the Lunet window: the grade is rendered there.'
const RENDER_TIMEOUT_MS = 60_000
const ERROR_LIMIT = 300

const pending = new Map<string, PromiseWithResolvers<string>>()

/** Has the window draw a grade. Answers the name of the file that it stored. */
export async function requestGradeRender(fileName: string, params: ShaderParams): Promise<string> {
  const window = findAppWindow()
  if (!window) throw new Error(NO_WINDOW)
  const job: GradeRenderJob = { requestId: randomUUID(), fileName, params }
  const render = Promise.withResolvers<string>()
  // Filed before the job is sent, so that the answer finds its entry however soon it comes.
  pending.set(job.requestId, render)
  const timer = setTimeout(
    () => render.reject(new Error('The app window did not finish the grade in time.')),
    RENDER_TIMEOUT_MS,
  )
  try {
    window.send('grade:render', job)
    return await render.promise
  } finally {
    // Runs after success, failure and timeout alike, and also when sending throws.
    clearTimeout(timer)
    pending.delete(job.requestId)
  }
}

/** The window's answer. One that nobody waits for any more changes nothing. */
export async function finishGradeRender(sent: unknown): Promise<void> {
  const { requestId, ok, fileName, error } = isRecord(sent) ? sent : {}
  const render = typeof requestId === 'string' ? pending.get(requestId) : undefined
  if (!render) return
  // Removed before the file check is awaited: a second answer with this id then finds nothing to
  // settle.
  pending.delete(String(requestId))
  if (ok === true && (await isStoredResult(fileName))) render.resolve(String(fileName))
  else {
    const reason = textStart(textOrEmpty(error), ERROR_LIMIT)
    render.reject(new Error(reason || 'The grade could not be rendered.'))
  }
}

async function isStoredResult(fileName: unknown): Promise<boolean> {
  return textOrEmpty(fileName).startsWith(SHADER_FILE_PREFIX) && (await resolveMediaFilePath(fileName)).ok
}
