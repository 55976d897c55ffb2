import { setImmediate } from 'node:timers/promises'
import { patientTransaction } from '#main/core/database/database.ts'
import { createRunningWork } from '#main/core/running-work.ts'
import { resolveReferencePaths } from '#main/generation/generation-references.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { parseJsonAnswer } from '#main/spending/models/json-answer.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { type Style, STYLE_TASK_KEY } from '#shared/styles/styles.ts'
import { askForStyle, readStyleAnalysis } from './style-analysis.ts'
import { defineSheetUse, drawStyleSheetFor, requireSheetModel, styleSheetModel } from './style-sheet-image.ts'
import {
  getStyle,
  insertStyle,
  normalizeFocus,
  patchStyle,
  requireSources,
  requireStyle,
} from './style-store.ts'

/** About what reading the images costs. */
const ANALYSIS_ESTIMATE_CENTS = 8

/** The styles that are being made right now. */
const builds = createRunningWork('styles', 'Style generation failed.')

const ownSheet = defineSheetUse<{ styleId: string; sheetPrompt: string }>(
  'style',
  ({ fileName, modelId }, { styleId, sheetPrompt }) => {
    // It may have been read anew since an earlier run ordered the sheet.
    if (getStyle(styleId)?.sheetPrompt !== sheetPrompt) return
    patchStyle(styleId, { status: 'done', error: null, sheetFileName: fileName, sheetModelId: modelId })
  },
)

/** About what a style costs; null when the price isn't known. */
export function styleCostCents(): number | null {
  const price = styleSheetModel()?.estimatedPriceCents ?? 0
  return price > 0 ? price + ANALYSIS_ESTIMATE_CENTS : null
}

/** Answers the new style at once; what becomes of it reaches the windows by itself. */
export function createStyle(payload: unknown): Style {
  const { sourceFileNames: sent, focus, locale } = isRecord(payload) ? payload : {}
  const sourceFileNames = requireSources(sent)
  // Reading the images is paid, and worth nothing without a sheet.
  requireSheetModel()
  const { id } = insertStyle({ status: 'analyzing', sourceFileNames, focus: normalizeFocus(focus) })
  startPipeline(id, textOrEmpty(locale))
  return requireStyle(id)
}

/** Reads the style anew, from other images or with another focus. */
export function regenerateStyle(payload: unknown): Style {
  const { id: sentId, sourceFileNames, focus, asNew, locale } = isRecord(payload) ? payload : {}
  const { id } = requireStyle(textOrEmpty(sentId))
  if (asNew === true) return createStyle(payload)
  if (builds.isRunning(id)) throw new Error('This style is still being built.')
  requireSheetModel()
  patchStyle(id, {
    status: 'analyzing',
    error: null,
    sourceFileNames: requireSources(sourceFileNames),
    focus: normalizeFocus(focus),
    dna: null,
    directive: '',
    compositionHint: '',
    consistency: '',
    outliers: [],
    sheetPrompt: '',
    sheetFileName: null,
    sheetModelId: null,
    analysisRaw: null,
  })
  startPipeline(id, textOrEmpty(locale))
  return requireStyle(id)
}

/** A style that has been read gets only a new sheet. */
export function retryStyle(id: string, locale: string): Style {
  const { dna, sheetPrompt } = requireStyle(id)
  if (builds.isRunning(id)) return requireStyle(id)
  const isRead = Boolean(dna && sheetPrompt)
  if (!isRead) requireSheetModel()
  patchStyle(id, { status: isRead ? 'generating' : 'analyzing', error: null })
  startPipeline(id, locale)
  return requireStyle(id)
}

/** Makes what the style still lacks, in the background. */
export function startPipeline(id: string, locale: string): void {
  builds.start(
    id,
    () => build(id, locale),
    (error) => patchStyle(id, { status: 'error', error }),
  )
}

async function build(id: string, locale: string): Promise<void> {
  // Whoever asked is answered first: after the news of a quick failure, the answer would be taken for newer.
  await setImmediate()
  // An earlier run may have bought the sheet that is asked for again.
  await earlierPicturesFinished(ownSheet)
  if (getStyle(id)?.status === 'analyzing') await analyse(id, locale)
  if (getStyle(id)?.status === 'generating') await generateSheet(id)
}

async function analyse(id: string, locale: string): Promise<void> {
  const style = requireStyle(id)
  // An image that is gone would otherwise fail at one model after the other.
  const sources = resolveReferencePaths(style.sourceFileNames)
  if (!sources.ok) throw new Error(sources.error)
  const { content, modelId } = await askForStyle(style, locale)
  // What the model said stays, even when it can't be used.
  await patientTransaction(() => patchStyle(id, { analysisRaw: content, analysisModelId: modelId }))
  const reading = readStyleAnalysis(parseJsonAnswer(content), style.sourceFileNames.length)
  await patientTransaction(() => patchStyle(id, { status: 'generating', error: null, ...reading }))
}

/** Draws the sheet from the images that fit the style. */
export async function generateSheet(id: string): Promise<void> {
  const { name, sheetPrompt, sourceFileNames, outliers } = requireStyle(id)
  if (!sheetPrompt) return
  const fitting = sourceFileNames.filter((_, index) => !outliers.includes(index + 1))
  const wanted = fitting.length > 0 ? fitting : sourceFileNames
  // What was deleted since the style was read isn't missed as long as others are left.
  const left = wanted.filter((source) => resolveReferencePaths([source]).ok)
  const sources = left.length > 0 ? left : wanted
  await drawStyleSheetFor(
    ownSheet,
    { styleId: id, sheetPrompt },
    {
      prompt: sheetPrompt,
      sourceFileNames: sources,
      title: name ? `Style: ${name}` : 'Style',
      taskKey: STYLE_TASK_KEY,
      namePrefix: 'style',
      telemetry: { source: 'style_sheet', features: sources.length > 0 ? 'refs,style' : 'style' },
    },
  )
}
