import { z } from 'zod'
import { facts, pictures } from '../blocks.ts'
import { askStudio, tellStudio } from '../studio.ts'
import { defineTool } from '../tool.ts'

export const listGradePresets = defineTool({
  name: 'list_grade_presets',
  title: 'List colour grades',
  description:
    'The colour grades that the user has saved, with their values. Free, immediate. Give the name of one to grade_photo as preset.',
  effect: 'reads',
  input: z.object({}),
  run: async () => [facts(await askStudio('/grade-presets'))],
})

export const gradePhoto = defineTool({
  name: 'grade_photo',
  title: 'Grade a photo',
  description:
    "Changes light and colour of a photo in the library, and saves the result as a new file that it shows you. By preset or settings it is free; a wish in words (prompt) asks an AI colourist and costs about a cent. Takes up to a minute. Lunet's window must be open: the grade is drawn there.",
  effect: 'spends',
  input: z.object({
    fileName: z.string().describe('A photo of the library.'),
    prompt: z
      .string()
      .max(400)
      .optional()
      .describe('The look in words: "warmer, as in late sun, with deeper shadows". Paid.'),
    preset: z.string().optional().describe('The name of a saved grade, from list_grade_presets.'),
    settings: z
      .record(z.string(), z.unknown())
      .optional()
      .describe('Single values, named as in list_grade_presets or in the settings of an earlier answer.'),
  }),
  run: async (input) => {
    const answer = await tellStudio('/grade', input)
    const graded = facts(answer)
    return [graded, ...(await pictures([String(answer['fileName'])], [graded]))]
  },
})
