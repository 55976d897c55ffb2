/*
 * Builds the order for one planned image from its settings, the user's own files and the gathered
 * context. The list of reference files is settled first, because the text depends on it: the
 * preamble gives each file's role in list order, and a pose points to its file by number. Changing
 * the order of the list therefore changes what the prompt says.
 */
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import type { CanvasNodeData } from '#shared/canvas/canvas-nodes.ts'
import { referencePreamble, type ReferenceRole } from '#shared/canvas/reference-roles.ts'
import { AUTO_KEY_COLOR } from '#shared/generation/key-colors.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { type PoseCapture, posePromptBlock } from '#shared/poser/pose-prompt.ts'
import { joinLooks } from '#shared/styles/styles.ts'
import { promptCapabilities } from '#interface/prompt/prompt-capabilities.ts'
import type { RunSettings } from './run-plan.ts'

/** What goes along with every prompt of a run, beside the user's own pictures. */
export interface RunContext {
  character: { sheetFileNames: string[]; id: string | null }
  /**
   * The ids hold one brand or none. The text can be there without a logo.
   */
  brand: { logoFileNames: string[]; text: string; ids: string[] }
  style: { sheetFileName: string | null; text: string; id: string | null }
  /**
   * A pose may lack a file and count by its description alone.
   */
  poses: PoseCapture[]
}

/** The user's own pictures of one planned run. */
export interface OwnFiles {
  wired: readonly string[]
  /** What the step before has made. */
  chained: string | null
  /** From a splitter. */
  fanned: string | null
}

/** One image, as it is ordered. */
export function runRequest(order: {
  prompt: Pick<CanvasNodeData['prompt'], 'prompt' | 'enriched'>
  settings: RunSettings
  model: AdminModel | undefined
  own: OwnFiles
  context: RunContext
  orchestrationId: number
}): GenerationBatchRequest {
  const { settings, own, context } = order
  const { prompt, enriched } = order.prompt
  const { resolution, quality } = promptCapabilities(order.model, settings)
  const referenceFileNames = referencesOf(own, context)
  const fullPrompt = composeRunPrompt(prompt, referenceFileNames, context)
  // The user's prompt is sent as it was written, with fullPrompt beside it only when something was
  // added. ownReferenceCount takes each own file once and leaves out the context's: wired "a" and
  // "b" with chained "b" make 2.
  return {
    prompt,
    enriched,
    ownReferenceCount: new Set([...own.wired, own.chained, own.fanned].filter(Boolean)).size,
    ...(context.style.id && { styleId: context.style.id }),
    ...(fullPrompt !== prompt && { fullPrompt }),
    ...(settings.transparentBg && { transparentBgColor: AUTO_KEY_COLOR }),
    modelId: settings.model,
    aspectRatio: settings.aspectRatio,
    outputFormat: settings.outputFormat,
    count: 1,
    ...(resolution && { resolution }),
    ...(quality && { quality }),
    ...(settings.think && { think: true }),
    referenceFileNames,
    brandIds: context.brand.ids,
    ...(context.character.id && { characterId: context.character.id }),
    orchestrationId: order.orchestrationId,
  }
}

/** Each file once. A character's sheets come first and a style's last: their texts say so. */
function referencesOf(own: OwnFiles, { character, brand, style, poses }: RunContext): string[] {
  // The style's sheet is taken out here and put back at the end, so it stays last even if the user
  // has wired the same file.
  const names = [
    ...character.sheetFileNames,
    ...brand.logoFileNames,
    ...own.wired,
    ...poses.map(({ fileName }) => fileName),
    own.chained,
    own.fanned,
  ].filter((name) => name && name !== style.sheetFileName)
  // A Set keeps the first place of a repeated name. Face, body, "a", "a" and sheet "s" become
  // face, body, "a", "s"; a missing sheet drops out.
  return [...new Set([...names, style.sheetFileName])].flatMap((name) => name || [])
}

/** The prompt as the model reads it: what the references are, then poses, brand and style. */
function composeRunPrompt(prompt: string, references: readonly string[], context: RunContext): string {
  // Poses with neither file nor words are dropped. The others are numbered by their place in the
  // whole list, not among the poses.
  const poses = context.poses
    .filter(({ fileName, description }) => fileName || description.trim())
    .map((pose) => posePromptBlock({ ...pose, referenceIndex: placeAmong(references, pose.fileName) }))
  const preamble = referencePreamble(references.map((name) => roleOf(name, context)))
  // Blank parts would leave gaps, so they go. With nothing to add, the prompt comes back unchanged
  // and runRequest leaves fullPrompt out.
  return [prompt, preamble, ...poses, ...joinLooks(context.brand.text, context.style.text)]
    .filter((part) => part.trim())
    .join('\n\n')
}

function roleOf(name: string, { character, brand, style, poses }: RunContext): ReferenceRole {
  // The order of these checks decides for a file with several roles: a wired picture that is also
  // the logo counts as the logo.
  if (name === style.sheetFileName) return 'style'
  if (character.sheetFileNames.includes(name)) return 'character'
  if (poses.some(({ fileName }) => fileName === name)) return 'pose'
  return brand.logoFileNames.includes(name) ? 'logo' : 'source'
}

/** Counted from 1. */
export function placeAmong(references: readonly string[], name: string | null): number | null {
  // In "a", "b", "c" the name "b" gives 2. No name, or one that isn't listed, gives null rather
  // than 0.
  const index = name ? references.indexOf(name) : -1
  return index === -1 ? null : index + 1
}
