/*
 * Sends the prompt of a node to be rewritten, together with what is wired into it, and stores the
 * answer as a new version on the node. Characters are spelled out in the text, and poses go along
 * as blocks of text and as pictures. Style, character, brand and model are passed beside them as
 * options. The node is marked as busy for as long as this takes, and a failure ends as an error
 * text on it.
 */
import type { EnrichPromptOptions } from '#bridge/openrouter.ts'
import { contextNodes } from '#shared/canvas/canvas-graph.ts'
import { mentionCharacters, spellOutCharacters } from '#shared/characters/character-rules.ts'
import type { Character } from '#shared/characters/characters.ts'
import { posePromptBlock } from '#shared/poser/pose-prompt.ts'
import { failureWords } from '#interface/base/failure-text.ts'
import { bridge } from '../../bridge.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { enrichedVersions } from './prompt-versions.ts'
import { captureReposers, chosenIds, mentionedCharacters } from './run-context.ts'
import { resolveSettingsList } from './run-plan.ts'
import { placeAmong } from './run-request.ts'

/** Has the prompt of a node rewritten as a full brief. The node keeps both versions, and the first original. */
export function enrichPromptNode(canvas: LivingCanvas, promptId: string): Promise<void> {
  return canvas.whileWorking(async () => {
    const node = canvas.node(promptId)
    // An empty prompt or a node that is already being enriched is left alone, so a second press
    // orders nothing.
    if (node?.type !== 'prompt' || !node.data.prompt.trim() || node.data.isEnriching) return
    // Held from here on: the request and its mentions go by this text, even if the field changes
    // during the wait.
    const { prompt } = node.data
    canvas.updateNodeData(node, { isEnriching: true, error: null })
    try {
      const mentioned = await mentionedCharacters(prompt)
      const answer = await askForEnrichment(canvas, promptId, prompt, mentioned)
      if (!answer.ok) throw new Error(answer.error)
      // Without its mention, nobody would put the character into the picture.
      const written = mentionCharacters(answer.enrichedPrompt, mentioned)
      // This reads `node.data` afresh, so what was typed during the wait goes into the versions as
      // well.
      canvas.updateNodeData(node, enrichedVersions(node.data, written))
      // It is paid for.
      void canvas.flushSave()
    } catch (cause) {
      canvas.updateNodeData(node, { error: failureWords(cause) })
    } finally {
      canvas.updateNodeData(node, { isEnriching: false })
    }
  })
}

async function askForEnrichment(
  canvas: LivingCanvas,
  promptId: string,
  prompt: string,
  mentioned: readonly Character[],
) {
  const poses = await captureReposers(canvas, promptId)
  // A pose without a file name adds no picture, though its text block is still sent.
  const fileNames = poses.flatMap(({ fileName }) => fileName || [])
  // The place of each pose is looked up in the same list that is sent as pictures, so both must
  // keep one order.
  const blocks = poses.map((pose) =>
    posePromptBlock({ ...pose, referenceIndex: placeAmong(fileNames, pose.fileName) }),
  )
  return bridge.enrichPrompt(
    [spellOutCharacters(prompt, mentioned), ...blocks].join('\n\n'),
    fileNames.map((fileName) => ({ fileName })),
    enrichBlocks(canvas, promptId, mentioned),
  )
}

/** What enrichment knows of everything that is wired into the prompt. */
export function enrichBlocks(
  canvas: LivingCanvas,
  promptId: string,
  mentioned: readonly Character[],
): EnrichPromptOptions {
  const settings = resolveSettingsList(canvas, promptId)
  const brands = contextNodes(canvas, promptId, 'brand')
  // Only one character is passed on: the first that is wired in, or else the first that is
  // mentioned.
  const [characterId = null] = [
    ...chosenIds(contextNodes(canvas, promptId, 'character'), 'characterId'),
    ...mentioned.map(({ id }) => id),
  ]
  const [wiredBrandId = null] = chosenIds(brands, 'brandId')
  const [styleId = null] = chosenIds(contextNodes(canvas, promptId, 'style'), 'styleId')
  // A wired brand node outranks the brand of the canvas even when nothing is chosen in it, and
  // then the brand is null. The model is that of the first settings. A transparent background
  // needs all settings to agree, and the check for length is there because `every` is true for an
  // empty list.
  return {
    styleId,
    characterId,
    brandId: brands.length > 0 ? wiredBrandId : canvas.globals.brandId,
    modelId: settings[0]?.model ?? null,
    transparentBg: settings.length > 0 && settings.every(({ transparentBg }) => transparentBg),
  }
}
