/*
 * Binds the grade and grade-preset channels to the functions that answer them, using the handle
 * that the caller passes in. Preset calls run inside tryAnswer with a sentence for the case that
 * they fail; the suggestion and the render answer are passed on without it.
 */
import { gradePresetsMembers } from '#bridge/grade-presets.ts'
import { gradeMembers } from '#bridge/grade.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { suggestGrade } from './grade-assistant.ts'
import { deleteGradePreset, listGradePresets, renameGradePreset, saveGradePreset } from './grade-presets.ts'
import { finishGradeRender } from './grade-render.ts'

export function registerGradeIpc(handle: Handle): void {
  registerHandlers(handle, gradeMembers, {
    suggestGrade: (request) => suggestGrade(request),
    finishGradeRender,
  })
  registerGradePresetIpc(handle)
}

export function registerGradePresetIpc(handle: Handle): void {
  registerHandlers(handle, gradePresetsMembers, {
    listGradePresets: () => tryAnswer('Could not list the presets.', () => ({ presets: listGradePresets() })),
    saveGradePreset: (preset) =>
      tryAnswer('Could not save the preset.', () => ({ preset: saveGradePreset(preset) })),
    renameGradePreset: (change) =>
      tryAnswer('Could not rename the preset.', () => ({ preset: renameGradePreset(change) })),
    // Unlike its neighbours it wraps nothing in an object, as a deletion has no preset to return.
    deleteGradePreset: (id) => tryAnswer('Could not delete the preset.', () => deleteGradePreset(id)),
  })
}
