import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, request, subscription } from './members.ts'

/** A wish for the look of a photo, in the user's own words. */
export interface GradeSuggestRequest {
  fileName: string
  prompt: string
  /** Earlier wishes for this photo, the oldest first. */
  history: string[]
  /** What the sliders say now. */
  params: ShaderParams
}

/** All sliders as they should be, and a sentence on what was changed. */
export type GradeSuggestion = IpcResult<{ params: ShaderParams; note: string }>

export type GradeRenderResult = { requestId: string } & (
  | { ok: true; fileName: string }
  | { ok: false; error: string }
)

export const gradeMembers = {
  suggestGrade: request<[request: GradeSuggestRequest], GradeSuggestion>('grade:suggest', asIs),
  finishGradeRender: request<[result: GradeRenderResult], void>('grade:render-done', asIs),
  onGradeRender: subscription('grade:render'),
}
