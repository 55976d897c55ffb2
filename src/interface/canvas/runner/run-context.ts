/*
 * Collects what goes into a prompt's run beside the user's own pictures: poses, a character, a
 * brand and a style, as file names and text. Each kind is found through the nodes wired to the
 * prompt; names in the prompt also count for the character, and the canvas's own brand steps in
 * when no brand node is wired. The kinds are gathered one after another, and the first to throw
 * ends the run. Refusals and successes are written to the nodes concerned, whereas a pose that
 * reports a failure is noted on its node and still handed on.
 */
import { contextNodes } from '#shared/canvas/canvas-graph.ts'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { findCharacterMentions } from '#shared/characters/character-rules.ts'
import type { Character } from '#shared/characters/characters.ts'
import { buildStyleLayer, isReadyStyle } from '#shared/styles/styles.ts'
import type { PoseCapture } from '#shared/poser/pose-prompt.ts'
import { normalizeReposerData } from '#shared/poser/reposer-data.ts'
import { trimmedText } from '#shared/records.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { bridge } from '../../bridge.ts'
import { translate } from '../../messages.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { captureRegistry } from './capture-registry.ts'
import { tellRunNotice } from './run-notices.ts'
import type { RunContext } from './run-request.ts'

type ContextNode = NodeOf<'function'>

/** Poses, character, brand and style of a prompt. Fails with the sentence for the node. */
export async function gatherRunContext(
  canvas: LivingCanvas,
  promptId: string,
  prompt: string,
): Promise<RunContext> {
  return {
    poses: await captureReposers(canvas, promptId),
    character: await resolveCharacterContext(canvas, promptId, prompt),
    brand: await captureBrands(canvas, promptId),
    style: await resolveStyleContext(canvas, promptId),
  }
}

/** The posed figures that are wired in. Most of the time only those in view have a card to ask. */
export async function captureReposers(canvas: LivingCanvas, promptId: string): Promise<PoseCapture[]> {
  const captures: PoseCapture[] = []
  for (const node of contextNodes(canvas, promptId, 'pose')) {
    // The registry is asked first. Only when it has nothing for this node is the pose made from
    // the stored data.
    const capture =
      (await captureRegistry.capture(node.id)) ?? (await captureStoredPose(node.id, node.data['reposer']))
    // Failed captures are kept as well, because their description can still go into the prompt.
    captures.push(capture)
    // Then the prompt has to do with the words.
    canvas.updateNodeData(node, { error: capture.failure ?? null })
  }
  return captures
}

async function captureStoredPose(nodeId: string, reposer: unknown): Promise<PoseCapture> {
  // Imported on demand, so the scene code is loaded only when a stored pose has to be captured.
  const { capturePose } = await import('#interface/poser/scene/capture-pose.ts')
  return capturePose(nodeId, normalizeReposerData(reposer))
}

/** Who is wired in, or named in the prompt: "@Anna". */
async function resolveCharacterContext(
  canvas: LivingCanvas,
  promptId: string,
  prompt: string,
): Promise<RunContext['character']> {
  const nodes = contextNodes(canvas, promptId, 'character')
  const mentioned = await mentionedCharacters(prompt)
  // A character both wired in and named counts once. Wired "a" with "a" in the prompt leaves one
  // id; "a" with "b" leaves two, and the run is refused below.
  const ids = new Set([...chosenIds(nodes, 'characterId'), ...mentioned.map(({ id }) => id)])
  const [id] = ids
  // A wired node in which nobody is chosen is no error; the run goes on without a character.
  if (!id) return { sheetFileNames: [], id: null }
  if (ids.size > 1) throw failure('characterNode.oneCharacter')

  // Undefined when the character is only named in the prompt. Then refuse still throws, but no
  // node is marked.
  const node = nodes.find(({ data }) => data.characterId === id)
  const answer = await bridge.getCharacter(id)
  const current = answer.ok ? answer.character.current : null
  if (!current) refuse(canvas, node, answer.ok ? failureSentence('characterNode.notReady') : answer.error)
  accept(canvas, node)
  // Face before body: referencesOf keeps this order in the request.
  return { sheetFileNames: [current.faceFileName, current.bodyFileName], id }
}

/** The main process puts everybody who is named into the picture, so the references must count with them. */
export async function mentionedCharacters(prompt: string): Promise<Character[]> {
  // Spares the call for the usual prompt that names nobody.
  if (!prompt.includes('@')) return []
  const answer = await bridge.listCharacters()
  // An empty list would pass for a prompt without characters, so the failure is thrown.
  if (!answer.ok) throw new Error(answer.error)
  return findCharacterMentions(prompt, answer.characters)
}

/** The brands that are wired in, else the one of the whole canvas. */
async function captureBrands(canvas: LivingCanvas, promptId: string): Promise<RunContext['brand']> {
  const nodes = contextNodes(canvas, promptId, 'brand')
  // One wired brand node is enough to set the canvas's brand aside, even if no brand is chosen in
  // it.
  if (nodes.length === 0) return globalBrand(canvas)
  const ids = chosenIds(nodes, 'brandId')
  const [id] = ids
  if (!id) return { logoFileNames: [], text: '', ids: [] }
  if (ids.length > 1) throw failure('orchestrate.globals.oneBrand')

  // Several nodes may choose the same brand. The logo goes along if at least one of them asks for
  // it.
  const choosing = nodes.filter(({ data }) => data.brandId === id)
  const answer = await bridge.brandStyleEssence(id)
  for (const node of choosing) {
    if (!answer.ok) refuse(canvas, node, answer.error)
    accept(canvas, node)
  }
  // The loop has already thrown if there was a node to mark. This covers an empty list, and tells
  // the compiler that the answer is ok.
  if (!answer.ok) throw new Error(answer.error)
  return brandContext(
    id,
    answer,
    choosing.some(({ data }) => data.brandLogo === true),
  )
}

async function globalBrand({ globals }: LivingCanvas): Promise<RunContext['brand']> {
  const { brandId, brandLogo } = globals
  if (!brandId) return { logoFileNames: [], text: '', ids: [] }
  const answer = await bridge.brandStyleEssence(brandId)
  if (answer.ok) return brandContext(brandId, answer, brandLogo)
  // No node stands for the canvas's brand, so the page is told. The throw still ends the run.
  tellRunNotice(translate('orchestrate.globals.brandFailed'), answer)
  throw new Error(answer.error)
}

function brandContext(
  id: string,
  look: { essence: string; logoFileName: string | null },
  withLogo: boolean,
): RunContext['brand'] {
  // A brand without a logo file still gives its text and id.
  const logoFileNames = withLogo && look.logoFileName ? [look.logoFileName] : []
  return { logoFileNames, text: look.essence, ids: [id] }
}

async function resolveStyleContext(canvas: LivingCanvas, promptId: string): Promise<RunContext['style']> {
  const nodes = contextNodes(canvas, promptId, 'style')
  const ids = chosenIds(nodes, 'styleId')
  const [id] = ids
  if (!id) return { sheetFileName: null, text: '', id: null }
  if (ids.length > 1) throw failure('styleNode.oneStyle')

  const node = nodes.find(({ data }) => data.styleId === id)
  const answer = await bridge.getStyle(id)
  // A style that was found but isn't ready is refused like one that couldn't be fetched, only with
  // another sentence.
  const style = answer.ok && isReadyStyle(answer.style) ? answer.style : null
  if (!style) refuse(canvas, node, answer.ok ? failureSentence('styleNode.notReady') : answer.error)
  accept(canvas, node)
  return { sheetFileName: style.sheetFileName, text: buildStyleLayer(style), id }
}

/** What the nodes name, each once. */
export function chosenIds(
  nodes: readonly ContextNode[],
  key: 'characterId' | 'brandId' | 'styleId',
): string[] {
  // Nodes without a choice drop out. The order of the nodes is kept, and callers refuse a second
  // id.
  return [...new Set(nodes.flatMap(({ data }) => trimmedText(data[key]) ?? []))]
}

/** What is wrong with one node stands in that node too. */
function refuse(canvas: LivingCanvas, node: ContextNode | undefined, message: string): never {
  // Written before the throw, as nothing after it runs. The return type never lets callers use the
  // checked value without testing it again.
  if (node) canvas.updateNodeData(node, { error: message })
  throw new Error(message)
}

function accept(canvas: LivingCanvas, node: ContextNode | undefined): void {
  // Clears what an earlier refusal left on the node.
  if (node) canvas.updateNodeData(node, { error: null })
}
