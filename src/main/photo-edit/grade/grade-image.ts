import { findAppWindow } from '#desktop/windows.ts'
import { mediaFileExists } from '#main/media/media-folder.ts'
import { gradePresetParams } from '#shared/photo-edit/grade-presets.ts'
import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { readWish, suggestGrade } from './grade-assistant.ts'
import { gradePresetStart } from './grade-presets.ts'
import { NO_WINDOW, requestGradeRender } from './grade-render.ts'

export interface GradedImage {
  fileName: string
  note: string
  settings: ShaderParams
}

/**
 * Grades a photo for an agent: from a preset, from single settings, by a wish, or all of them in this order. `bought`
 * hears what a model has made of the wish: it is paid for, whatever becomes of the drawing.
 */
export async function gradeImage(
  body: unknown,
  bought: (settings: ShaderParams) => void = () => {},
): Promise<GradedImage> {
  const { fileName, preset, settings, prompt } = isRecord(body) ? body : {}
  const photo = textOrEmpty(fileName).trim()
  if (!(await mediaFileExists(photo))) throw new Error('fileName is not an image in the library.')
  // Before anything is paid for.
  if (!findAppWindow()) throw new Error(NO_WINDOW)
  const start = gradePresetParams({ ...gradePresetStart(preset), ...(isRecord(settings) ? settings : {}) })
  const wish = readWish(prompt)
  const { params, note } = await followWish(photo, wish, start)
  if (wish) bought(params)
  return { fileName: await requestGradeRender(photo, params), note, settings: params }
}

async function followWish(fileName: string, prompt: string, params: ShaderParams) {
  if (!prompt) return { params, note: '' }
  const answer = await suggestGrade({ fileName, prompt, history: [], params }, 'mcp')
  if (!answer.ok) throw new Error(answer.error)
  return answer
}
