/*
 * Lets an assistant order images, wait for them and look at them, and lists the models and styles
 * it can order with. An order returns at once with jobIds; getImages takes these, polls each job
 * through readJob until none is processing, and adds pictures of the finished files. viewImages
 * needs no order, only file names from the library. The studio holds all jobs and files, so the
 * tools share no state of their own.
 */
import { z } from 'zod'
import { MCP_GENERATION_MAX_COUNT, MCP_GENERATION_PROMPT_MAX_CHARS } from '#shared/control/request-limits.ts'
import { isRecord } from '#shared/records.ts'
import { type Block, facts, fits, pictures, text } from '../blocks.ts'
import { askStudio, type Facts, findInStudio, getPicture, tellStudio } from '../studio.ts'
import { defineTool } from '../tool.ts'
import { waitFor } from '../wait-for.ts'

/**
 * Tried from left to right by largePicture, which keeps the first that fits. They have to stay in
 * descending order, or a smaller picture would win over a larger one that fits as well.
 */
const VIEW_SIDES = [1536, 1024, 640]

/**
 * Checks only that it is a string. The character tools use the same schema for portraits and
 * clothes, so a change here reaches them too.
 */
export const imageReference = z
  .string()
  .describe(
    'A file name from the library, or the absolute path of a PNG, JPEG, WebP or GIF on this computer (up to 25 MB).',
  )

export const listModels = defineTool({
  name: 'list_models',
  title: 'List image models',
  description:
    'The image models of Lunet, with the aspect ratios, resolutions and qualities that each offers. Free, immediate. Only those with isEnabled true can be used; the user switches them on in the settings. generate_images picks one by itself when you name none.',
  effect: 'reads',
  input: z.strictObject({}),
  run: async () => [facts(await askStudio('/models'))],
})

export const listStyles = defineTool({
  name: 'list_styles',
  title: 'List visual styles',
  description:
    "The user's finished visual styles, newest first. Free, immediate. Give the id of one to generate_images as styleId, and the pictures get its look. New styles are made by the user, in the window.",
  effect: 'reads',
  input: z.strictObject({}),
  run: async () => [facts(await askStudio('/styles'))],
})

export const generateImages = defineTool({
  name: 'generate_images',
  title: 'Make images',
  description: `Makes 1 to ${MCP_GENERATION_MAX_COUNT} images from a description, if wanted with a brand, a visual style, a character and reference images. Paid: usually 2 to 13 cents for each image. Answers at once with jobIds; it takes 10 seconds to 3 minutes, get_images waits for it. Where the model can't do what you ask, the nearest is used and named in a …Change member.`,
  effect: 'spends',
  input: z.strictObject({
    prompt: z
      .string()
      .min(1)
      .max(MCP_GENERATION_PROMPT_MAX_CHARS)
      .describe(
        'What the image shows, in full sentences: subject, setting, light, framing. Brand, style and character add their own texts.',
      ),
    count: z
      .number()
      .int()
      .min(1)
      .max(MCP_GENERATION_MAX_COUNT)
      .optional()
      .describe('How many; 1 by default.'),
    modelId: z.string().optional().describe("From list_models. Without it, the user's first enabled model."),
    aspectRatio: z.string().optional().describe('Such as 1:1, 4:5, 16:9; 1:1 by default.'),
    resolution: z.enum(['1K', '2K', '4K']).optional().describe('Higher ones cost more.'),
    quality: z.string().optional().describe('low, medium, high, xhigh or max, where the model offers it.'),
    outputFormat: z.enum(['jpg', 'png']).optional(),
    transparentBackground: z.boolean().optional().describe('Cuts the subject out; the result is a PNG.'),
    brandId: z.string().optional().describe('From list_brands: the images follow this finished brand.'),
    attachLogo: z.boolean().optional().describe("Shows the brand's logo to the model. Needs brandId."),
    styleId: z.string().optional().describe('From list_styles.'),
    characterId: z.string().optional().describe('From list_characters: this person appears in the images.'),
    referenceImages: z
      .array(imageReference)
      .optional()
      .describe(
        'What the model should see: a product, a place, a pose. Say in the prompt what to take from them.',
      ),
  }),
  run: async (input) => {
    // The schema fills in no defaults: what the assistant leaves out is missing from the request
    // too, and the studio chooses.
    const answer = await tellStudio('/generate', input)
    const ordered = facts(answer)
    // A repeated order gets another text than a new one, so that the assistant doesn't take the
    // earlier images for additional ones.
    return [ordered, text(answer['deduplicated'] ? ORDERED_BEFORE : 'Next: get_images with these jobIds.')]
  },
})

/**
 * May stand below generateImages because it is read only when run is called, after the module has
 * loaded.
 */
const ORDERED_BEFORE =
  'These are the images that were ordered in the same words a moment ago: nothing new was ordered. If the user wants more of them, order again in 10 seconds.'

export const getImages = defineTool({
  name: 'get_images',
  title: 'Get ordered images',
  description:
    'Waits for ordered images, up to half a minute, and shows you those that are finished. Free. While status is processing, call it again. A failed one tells why in error; order it anew only if the user wants that, for it may cost again. fullPath is where the file lies on this computer.',
  effect: 'reads',
  input: z.strictObject({ jobIds: z.array(z.string()).min(1).max(20).describe('From generate_images.') }),
  run: async ({ jobIds }) => {
    // Reads all jobs again in each round. Promise.all keeps the order of jobIds, so jobs[index]
    // belongs to jobIds[index]; the search for unknown ids relies on that.
    const read = () => Promise.all(jobIds.map(readJob))
    // An unknown id is null, its status undefined, and so it holds nothing up. With one job
    // processing and one unknown the wait goes on; once the first has finished or failed, it ends.
    const jobs = await waitFor(read, (all) => all.every((job) => job?.['status'] !== 'processing'))
    const images = jobs.filter((job) => job !== null)
    const unknown = jobIds.filter((_, index) => jobs[index] === null)
    // Fails only when not one id is known. Of two ids with one unknown, the known image is still
    // delivered, and the message about the other goes into unknown.
    if (images.length === 0) throw new Error(noSuchOrder(unknown))
    const list = facts({ images, ...(unknown.length > 0 && { unknown: noSuchOrder(unknown) }) })
    // Jobs that have failed, were removed or are still in work have no file name here; they stay
    // in the list but bring no picture.
    const finished = images.flatMap(({ fileName }) => (typeof fileName === 'string' ? [fileName] : []))
    return [list, ...(await pictures(finished, [list]))]
  },
})

function noSuchOrder(ids: readonly string[]): string {
  return `No image was ordered under ${ids.join(', ')}. generate_images answers with the right jobIds.`
}

const REMOVED = 'The user has removed this image. Make it again only if they ask for it.'

/**
 * Null means that the studio knows no such order. An answer without an image record is something
 * else: it gives an entry with the id and no status, which getImages counts as known and doesn't
 * wait for.
 */
async function readJob(id: string): Promise<Facts | null> {
  const answer = await findInStudio(`/generation/${encodeURIComponent(id)}`)
  if (!answer) return null
  // fullPath lies beside the image in the answer, not inside it.
  const { image, fullPath } = answer
  const { status, error, fileName, modelId, costUsd, modelDownload } = isRecord(image) ? image : {}
  // Both statuses reach the assistant as "deleted", with the reason in error. The file name is
  // left out on purpose of the list in getImages, which would otherwise ask for a picture of a
  // removed file. The cost stays, for it was incurred.
  if (status === 'deleted' || status === 'dismissed')
    return { id, status: 'deleted', error: REMOVED, costUsd }
  return { id, status, error, fileName, fullPath, modelId, costUsd, modelDownload }
}

export const viewImages = defineTool({
  name: 'view_images',
  title: 'Look at images',
  description:
    "Shows you images of the user's library. Free, immediate. Ask for a single one to see its details; judge your work so before you call it finished.",
  effect: 'reads',
  input: z.strictObject({
    fileNames: z.array(z.string()).min(1).max(20).describe('As other tools name them, without a folder.'),
  }),
  run: async ({ fileNames }) => {
    // The schema asks for at least one name, so the default never comes into play.
    const [fileName = '', ...others] = fileNames
    // Several names share one answer through pictures; a single one gets the largest size that
    // fits.
    return others.length > 0 ? pictures(fileNames) : largePicture(fileName)
  },
})

async function largePicture(fileName: string): Promise<Block[]> {
  for (const side of VIEW_SIDES) {
    // Each round fetches the picture anew at the next smaller side: 1536, then 1024, then 640. The
    // name counts towards the size, since it is sent along.
    const blocks = [text(fileName), { type: 'image', ...(await getPicture(fileName, side)) } as const]
    if (fits(blocks)) return blocks
  }
  // Reached when even the smallest side is too large; pictures then decides what to send.
  return pictures([fileName])
}
