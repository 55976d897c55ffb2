import { z } from 'zod'
import { facts, text } from '../blocks.ts'
import { askStudio, getPicture } from '../studio.ts'
import { defineTool } from '../tool.ts'

/** Base64 makes a picture a third larger, and an answer holds 1 MB. */
const VIEW_SIDE = 1536
const SMALLER_VIEW_SIDE = 768
const VIEW_MAX_CHARS = 900_000

export const listModels = defineTool({
  name: 'list_models',
  title: 'List image models',
  description:
    'The image models of Lunet with the aspect ratios, resolutions and qualities that each offers. Free and immediate. Only models with isEnabled true can be used; the user switches them on in the settings.',
  effect: 'reads',
  input: z.object({}),
  run: async () => [facts(await askStudio('/models'))],
})

export const viewImage = defineTool({
  name: 'view_image',
  title: 'Look at an image',
  description:
    "Shows you one image of the user's library, by its file name as other tools name it. Free and immediate. Look at what you have made before you call it finished.",
  effect: 'reads',
  input: z.object({ fileName: z.string().describe('The file name in the library, without a folder.') }),
  run: async ({ fileName }) => {
    const large = await getPicture(fileName, VIEW_SIDE)
    const picture = large.data.length < VIEW_MAX_CHARS ? large : await getPicture(fileName, SMALLER_VIEW_SIDE)
    return [text(fileName), { type: 'image', ...picture }]
  },
})
