/*
 * Grades a photo on an assistant's request and lists the presets that it can start from. When a
 * look has been paid for but the grading then fails, the settings found are handed back with the
 * refusal so that they aren't lost.
 */
import { gradeImage } from '#main/photo-edit/grade/grade-image.ts'
import { listGradePresets } from '#main/photo-edit/grade/grade-presets.ts'
import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { answering, answeringBody, orRefuse, Refusal, refuseOverMcpRate, str3 } from './answers.ts'

/** The window draws the grade, so its user sees the photo change. Only a wish in words is paid for. */
export const routeGrade = answeringBody(async (body, { response }) => {
  if (str3(body, 'prompt') && (await refuseOverMcpRate(response))) return
  let paid: ShaderParams | null = null
  try {
    // The callback notes the settings the moment they are found, which is how the catch below can
    // tell a failure before payment from one after it.
    return await orRefuse('The photo could not be graded.', () => gradeImage(body, (found) => (paid = found)))
  } catch (error) {
    // Without paid settings, or with an error that is no Refusal, the error goes on as it came.
    if (!paid || !(error instanceof Refusal)) throw error
    throw new Refusal(error.status, `${error.message} ${LOOK_IS_PAID}`, { settings: paid })
  }
})

const LOOK_IS_PAID =
  'The look itself was found and paid for: to draw it for free, call grade_photo again with these settings and without prompt.'

export const routeGradePresets = answering(() => ({
  presets: listGradePresets().map(({ name, params }) => ({ name, settings: params })),
}))
