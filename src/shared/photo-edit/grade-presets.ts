import { trimmedText } from '../records.ts'
import { sanitizeShaderParams, shaderEffect, type ShaderParams } from './shader-effects.ts'

/** A look that can be put on any photo. */
export interface GradePreset {
  id: string
  name: string
  params: ShaderParams
  updatedAt: number
}

export const GRADE_PRESET_NAME_LIMIT = 60
export const GRADE_PRESET_LIMIT = 200

/** Null when it is no name for a preset. */
export function gradePresetName(value: unknown): string | null {
  const name = trimmedText(value)
  return name !== null && name.length <= GRADE_PRESET_NAME_LIMIT ? name : null
}

export function gradePresetParams(value: unknown): ShaderParams {
  return sanitizeShaderParams(shaderEffect('grade'), value)
}

/** As the database compares them: only the letters A to Z have two forms. */
export function isSamePresetName(one: string, other: string): boolean {
  return foldLetters(one) === foldLetters(other)
}

function foldLetters(name: string): string {
  return name.replaceAll(/[A-Z]/g, (letter) => letter.toLowerCase())
}
