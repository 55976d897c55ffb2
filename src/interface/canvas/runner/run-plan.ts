import type { OrchestrationGlobals } from '#shared/canvas/canvas-document.ts'
import {
  type CanvasGraph,
  contextNodes,
  fanImages,
  hasStrayedSplitter,
  isPictureComing,
  nodeFileNames,
  sourcesInto,
  splitterKind,
  wiredPictures,
} from '#shared/canvas/canvas-graph.ts'
import { newNodeData, type NodeOf, type PromptSettingsNodeData } from '#shared/canvas/canvas-nodes.ts'
import { picturePriceCents, referencesCostCents } from '#shared/generation/picture-price.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { promptCapabilities } from '#interface/prompt/prompt-capabilities.ts'

export type RunSettings = Omit<PromptSettingsNodeData, 'advancedOpen'>

/** What decides how often a prompt runs, and for how much: an open document, or plain values. */
export interface PlannedCanvas extends CanvasGraph {
  readonly globals: OrchestrationGlobals
  readonly models: readonly AdminModel[]
}

export interface PlannedRun {
  settings: RunSettings
  /** The picture of this run alone, from a splitter. */
  fanImage: string | null
  /** Which of those with this picture. It stays the same when a model of the others can't run any more. */
  place: number
}

/** The settings that a prompt runs with, those whose model can be used. */
export function resolveSettingsList(canvas: PlannedCanvas, promptId: string): RunSettings[] {
  return wiredSettings(canvas, promptId).filter((settings) => priceOf(canvas, settings) !== null)
}

/** One for each settings entry, repetition and picture of a splitter. */
export function planRuns(canvas: PlannedCanvas, promptId: string): PlannedRun[] {
  const images = fanImages(canvas, promptId)
  const fan = images.length > 0 ? images : [null]
  return wiredSettings(canvas, promptId)
    .flatMap((settings) => Array.from({ length: settings.numberOfRuns }, () => settings))
    .flatMap((settings, place) => fan.map((fanImage) => ({ settings, fanImage, place })))
    .filter(({ settings }) => priceOf(canvas, settings) !== null)
}

/** The one that has made this result, as it is planned now. None when it isn't any more. */
export function planAgain(canvas: PlannedCanvas, { data }: NodeOf<'output'>): PlannedRun[] {
  const again = planRuns(canvas, data.promptNodeId).find(
    ({ fanImage, place }) => fanImage === data.origin?.picture && place === data.origin.place,
  )
  return again ? [again] : []
}

/** How many images a prompt node will make. */
export function computePnRuns(canvas: PlannedCanvas, promptId: string): number {
  return planRuns(canvas, promptId).length
}

/** What the prompt box would name for the same order. */
export function computePnCostCents(
  canvas: PlannedCanvas,
  promptId: string,
  runs: readonly PlannedRun[] = planRuns(canvas, promptId),
): number {
  const pictures = runs.reduce((sum, { settings }) => sum + (priceOf(canvas, settings) ?? 0), 0)
  if (pictures === 0) return 0
  const checked = new Set(runs.flatMap(({ settings, fanImage }) => (settings.think ? [fanImage] : [])))
  const hasReferences = sendsReferences(canvas, promptId)
  return pictures + referencesCostCents({ hasReferences, checkedPrompts: checked.size })
}

/** Also a picture that is still to come: the price stays the same when it does. */
function sendsReferences(canvas: PlannedCanvas, promptId: string): boolean {
  const { brandId, brandLogo } = canvas.globals
  const brands = contextNodes(canvas, promptId, 'brand')
  return (
    wiredPictures(canvas, promptId).some(
      (picture) => isPictureComing(picture) || nodeFileNames(picture).length > 0,
    ) ||
    canvas.edgesInto(promptId, 'image-in').some(({ sourceHandle }) => sourceHandle === 'chain-out') ||
    contextNodes(canvas, promptId, 'pose').length > 0 ||
    contextNodes(canvas, promptId, 'style').some(({ data }) => Boolean(data['styleId'])) ||
    brands.some(({ data }) => Boolean(data['brandId']) && data['brandLogo'] === true) ||
    (brands.length === 0 && brandId !== null && brandLogo)
  )
}

/**
 * Of the first line that ends there; without one, what holds for the whole canvas. None where a splitter leads to the
 * wrong port.
 */
function wiredSettings(canvas: PlannedCanvas, promptId: string): RunSettings[] {
  if (hasStrayedSplitter(canvas, promptId)) return []
  const [edge] = canvas.edgesInto(promptId, 'settings-in')
  if (!edge) return globalSettings(canvas)
  const source = canvas.node(edge.source)
  if (source?.type === 'promptSettings') return [source.data]
  if (source?.type !== 'splitter' || splitterKind(canvas, source.id) !== 'settings') return []
  return sourcesInto(canvas, source.id).flatMap((node) => (node.type === 'promptSettings' ? node.data : []))
}

function globalSettings({ globals, models }: PlannedCanvas): RunSettings[] {
  return globals.model ? [newNodeData.promptSettings(globals, models)] : []
}

/** Of one image. Null for a model that is gone, switched off or without a price: it can't run. */
function priceOf({ models }: PlannedCanvas, settings: RunSettings): number | null {
  const model = models.find(({ id }) => id === settings.model)
  if (!model?.isEnabled) return null
  return picturePriceCents(model, promptCapabilities(model, settings).resolution)
}

/** Whether a launch costs more than there is. An unknown balance holds nothing back. */
export function exceedsBalance(cents: number, balanceUsd: number | null): boolean {
  return balanceUsd !== null && cents > 0 && cents / 100 > balanceUsd
}
