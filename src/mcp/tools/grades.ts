/*
 * Lists the saved colour grades, and has the studio apply a grade to a photo. The settings that
 * gradePhoto accepts are not written out by hand: settingOf derives them, with their limits, from
 * the controls of the grade effect when the module loads. A change to those controls therefore
 * changes what the tool accepts.
 */
import { z } from 'zod'
import { MIXER_SLOTS, type ShaderControl, shaderEffect } from '#shared/photo-edit/shader-effects.ts'
import { facts, pictures } from '../blocks.ts'
import { askStudio, tellStudio } from '../studio.ts'
import { defineTool } from '../tool.ts'
import { hexColor } from './color-input.ts'

export const listGradePresets = defineTool({
  name: 'list_grade_presets',
  title: 'List colour grades',
  description:
    'The colour grades that the user has saved, with their values. Free, immediate. Give the name of one to grade_photo as preset.',
  effect: 'reads',
  input: z.strictObject({}),
  run: async () => [facts(await askStudio('/grade-presets'))],
})

export const gradePhoto = defineTool({
  name: 'grade_photo',
  title: 'Grade a photo',
  description:
    "Changes light and colour of a photo in the library, and saves the result as a new file that it shows you. By preset or settings it is free; a wish in words (prompt) asks an AI colourist and costs about a cent. Takes up to a minute. Lunet's window must be open: the grade is drawn there.",
  effect: 'spends',
  input: z.strictObject({
    fileName: z.string().describe('A photo of the library.'),
    prompt: z
      .string()
      .max(400)
      .optional()
      .describe('The look in words: "warmer, as in late sun, with deeper shadows". Paid.'),
    preset: z.string().optional().describe('The name of a saved grade, from list_grade_presets.'),
    settings: z
      .strictObject(Object.fromEntries(shaderEffect('grade').controls.flatMap(settingOf)))
      .partial()
      .optional()
      .describe(
        'Single values; what you leave out stays as it is. exposure counts in stops. Hue, Sat and Lum behind a colour change that colour alone; whiteKey and blackKey cut out light and dark backdrops.',
      ),
  }),
  run: async (input) => {
    const answer = await tellStudio('/grade', input)
    const graded = facts(answer)
    // Looks up the picture under the name in the answer, not under input.fileName, because the
    // result is a file of its own.
    return [graded, ...(await pictures([String(answer['fileName'])], [graded]))]
  },
})

/**
 * Gives a list because one control can stand for no setting, one or several; flatMap joins the
 * lists into the members of the schema.
 */
function settingOf(control: ShaderControl): [key: string, value: z.ZodType][] {
  const within = ({ key, min, max }: { key: string; min: number; max: number }): [string, z.ZodType] => [
    key,
    z.number().min(min).max(max),
  ]
  // There is no default, so under strict type checks a new kind of control doesn't compile until
  // it has a case here.
  switch (control.kind) {
    case 'range':
      return [within(control)]
    case 'color':
      // Short colours leave the schema in full length: "#f80" becomes "#ff8800".
      return [[control.key, hexColor]]
    case 'mixer':
      // The mixer's own key is no setting. Each slot brings its own key and range, and becomes a
      // number of its own.
      return MIXER_SLOTS.map(within)
    case 'choice':
    case 'span':
    case 'heading':
      // An empty list adds no member, and the strict object then refuses a request that names such
      // a control.
      return []
  }
}
