import { asIs, nothing, request } from './members.ts'

export const gradePresetsMembers = {
  listGradePresets: request<[], unknown>('grade-presets:list', nothing),
  saveGradePreset: request<[request: unknown], unknown>('grade-presets:save', asIs),
  renameGradePreset: request<[request: unknown], unknown>('grade-presets:rename', asIs),
  deleteGradePreset: request<[id: string], unknown>('grade-presets:delete', asIs),
}
