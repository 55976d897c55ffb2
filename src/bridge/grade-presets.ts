/*
 * Declares the calls that list, save, rename and delete named sets of shader parameters. Saving
 * goes by name and takes no id, while renaming and deleting go by id.
 */
import type { GradePreset } from '#shared/photo-edit/grade-presets.ts'
import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request } from './members.ts'

/**
 * Saving and renaming answer the preset as stored.
 */
type SavedPreset = IpcResult<{ preset: GradePreset }>

export const gradePresetsMembers = {
  listGradePresets: request<[], IpcResult<{ presets: GradePreset[] }>>('grade-presets:list', nothing),
  /** Replaces the preset of the same name. */
  saveGradePreset: request<[preset: { name: string; params: ShaderParams }], SavedPreset>(
    'grade-presets:save',
    asIs,
  ),
  renameGradePreset: request<[change: { id: string; name: string }], SavedPreset>(
    'grade-presets:rename',
    asIs,
  ),
  deleteGradePreset: request<[id: string], IpcResult>('grade-presets:delete', asIs),
}
