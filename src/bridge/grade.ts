import { asIs, request, subscription } from './members.ts'

export const gradeMembers = {
  suggestGrade: request<[request: unknown], unknown>('grade:suggest', asIs),
  finishGradeRender: request<[result: unknown], unknown>('grade:render-done', asIs),
  onGradeRender: subscription('grade:render'),
}
