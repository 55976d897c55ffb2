import type {
  ColorControl,
  ShaderControl,
  ShaderEffect,
  ShaderParams,
} from '#shared/photo-edit/shader-effects.ts'

/** Colours that follow each other stand in one row. */
export interface ColorsRow {
  kind: 'colors'
  key: string
  colors: ColorControl[]
}

export type ControlRow = Exclude<ShaderControl, ColorControl | { kind: 'heading' }> | ColorsRow

export interface ControlSection {
  /** Null for what stands before the first heading. */
  key: string | null
  rows: ControlRow[]
}

/** What the panel shows of an effect while it has these values. */
export function shaderControlSections(effect: ShaderEffect, params: ShaderParams): ControlSection[] {
  let section: ControlSection = { key: null, rows: [] }
  const sections = [section]
  for (const control of effect.controls) {
    if (control.kind === 'heading') {
      section = { key: control.key, rows: [] }
      sections.push(section)
    } else if (control.kind !== 'color') {
      section.rows.push(control)
    } else if (isShown(control, params)) {
      addColor(section.rows, control)
    }
  }
  return sections.filter(({ key, rows }) => key !== null || rows.length > 0)
}

function isShown({ when }: ColorControl, params: ShaderParams): boolean {
  return !when || params[when.key] === when.value
}

function addColor(rows: ControlRow[], control: ColorControl): void {
  const last = rows.at(-1)
  if (last?.kind === 'colors') last.colors.push(control)
  else rows.push({ kind: 'colors', key: `colors-${control.key}`, colors: [control] })
}
