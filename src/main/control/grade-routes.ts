import { gradeImage } from '#main/photo-edit/grade/grade-image.ts'
import { listGradePresets } from '#main/photo-edit/grade/grade-presets.ts'
import { answering, answeringBody, orRefuse } from './answers.ts'

/** The window draws the grade, so its user sees the photo change. */
export const routeGrade = answeringBody((body) =>
  orRefuse('The photo could not be graded.', () => gradeImage(body)),
)

export const routeGradePresets = answering(() => ({
  presets: listGradePresets().map(({ name, params }) => ({ name, settings: params })),
}))
