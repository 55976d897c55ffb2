import { gradeImage } from '#main/photo-edit/grade/grade-image.ts'
import { listGradePresets } from '#main/photo-edit/grade/grade-presets.ts'
import { answering, answeringBody, orRefuse, refuseOverMcpRate, str3 } from './answers.ts'

/** The window draws the grade, so its user sees the photo change. Only a wish in words is paid for. */
export const routeGrade = answeringBody(async (body, { response }) => {
  if (str3(body, 'prompt') && (await refuseOverMcpRate(response))) return
  return orRefuse('The photo could not be graded.', () => gradeImage(body))
})

export const routeGradePresets = answering(() => ({
  presets: listGradePresets().map(({ name, params }) => ({ name, settings: params })),
}))
