import { setImmediate } from 'node:timers/promises'
import { patientTransaction } from '#main/core/database/database.ts'
import { createRunningWork } from '#main/core/running-work.ts'
import { resolveReferencePaths } from '#main/generation/generation-references.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { parseJsonAnswer } from '#main/spending/models/json-answer.ts'
import { failureSentence } from '#shared/failures.ts'
import { picturePriceCents } from '#shared/generation/picture-price.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { type Style, STYLE_TASK_KEY, type StyleWork, styleWork } from '#shared/styles/styles.ts'
import { askForStyle, readStyleAnalysis } from './style-analysis.ts'
import { defineSheetUse, drawStyleSheetFor, requireSheetModel, styleSheetModel } from './style-sheet-image.ts'
import {
  getStyle,
  insertStyle,
  normalizeFocus,
  patchStyle,
  patchStyleWork,
  requireSources,
  requireStyle,
  workOf,
} from './style-store.ts'

/** About what reading the images costs. */
const ANALYSIS_ESTIMATE_CENTS = 8

const STYLE_IN_WORK = failureSentence('errors.style.busy')

/** The styles that are being made right now. */
const builds = createRunningWork('styles', 'Style generation failed.')

const ownSheet = defineSheetUse<{ styleId: string; sheetPrompt: string }>(
  'style',
  ({ fileName, modelId }, { styleId, sheetPrompt }) => {
    const style = getStyle(styleId)
    // It may have been read anew since an earlier run ordered the sheet.
    if (!style || styleWork(style).sheetPrompt !== sheetPrompt) return
    patchStyle(styleId, {
      ...style.attempt,
      attempt: null,
      status: 'done',
      error: null,
      sheetFileName: fileName,
      sheetModelId: modelId,
    })
  },
)

/** About what a style costs, or what is still missing of one; null when the price isn't known. */
export function styleCostCents(failedId = ''): number | null {
  const price = picturePriceCents(styleSheetModel())
  const style = getStyle(failedId)
  if (!price) return null
  return price + (style && isRead(styleWork(style)) ? 0 : ANALYSIS_ESTIMATE_CENTS)
}

/** Then only its sheet is drawn. */
function isRead({ dna, sheetPrompt }: StyleWork): boolean {
  return Boolean(dna && sheetPrompt)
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

/** Reads the style anew, from other images or with another focus. A finished one stays in use until the new one is there. */
export function regenerateStyle(payload: unknown): Style {
  const { id: sentId, sourceFileNames, focus, asNew, locale } = isRecord(payload) ? payload : {}
  const style = requireStyle(textOrEmpty(sentId))
  const { id } = style
  if (asNew === true) return createStyle(payload)
  if (builds.isRunning(id)) throw new Error(STYLE_IN_WORK)
  requireSheetModel()
  beginWork(style, {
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

/** What has been read gets only a new sheet. */
export function retryStyle(id: string, locale: string): Style {
  const style = requireStyle(id)
  if (builds.isRunning(id)) return style
  const needsReading = !isRead(styleWork(style))
  if (needsReading) requireSheetModel()
  beginWork(style, { status: needsReading ? 'analyzing' : 'generating', error: null })
  startPipeline(id, locale)
  return requireStyle(id)
}

/** Gives up what has failed: the finished style stays. */
export function dropStyleAttempt(id: string): Style {
  requireStyle(id)
  if (builds.isRunning(id)) throw new Error(STYLE_IN_WORK)
  patchStyle(id, { attempt: null })
  return requireStyle(id)
}

function beginWork(style: Style, changes: Partial<StyleWork>): void {
  const { id, status, attempt } = style
  if (status !== 'done') patchStyle(id, changes)
  else patchStyle(id, { attempt: { ...(attempt ?? workOf(style)), ...changes } })
}

/** Makes what the style still lacks, in the background. */
export function startPipeline(id: string, locale: string): void {
  builds.start(
    id,
    () => build(id, locale),
    (error) => patchStyleWork(id, { status: 'error', error }),
  )
}

async function build(id: string, locale: string): Promise<void> {
  // Whoever asked is answered first: after the news of a quick failure, the answer would be taken for newer.
  await setImmediate()
  // An earlier run may have bought the sheet that is asked for again.
  await earlierPicturesFinished(ownSheet)
  if (statusOfWork(id) === 'analyzing') await analyse(id, locale)
  if (statusOfWork(id) === 'generating') await generateSheet(id)
}

function statusOfWork(id: string): StyleWork['status'] | null {
  const style = getStyle(id)
  return style && styleWork(style).status
}

async function analyse(id: string, locale: string): Promise<void> {
  const work = styleWork(requireStyle(id))
  // An image that is gone would otherwise fail at one model after the other.
  const sources = resolveReferencePaths(work.sourceFileNames)
  if (!sources.ok) throw new Error(sources.error)
  const { content, modelId } = await askForStyle(work, locale)
  // What the model said stays, even when it can't be used.
  await patientTransaction(() => patchStyleWork(id, { analysisRaw: content, analysisModelId: modelId }))
  const reading = readStyleAnalysis(parseJsonAnswer(content), work.sourceFileNames.length)
  await patientTransaction(() => patchStyleWork(id, { status: 'generating', error: null, ...reading }))
}

/** Draws the sheet from the images that fit the style. */
export async function generateSheet(id: string): Promise<void> {
  const { name, sheetPrompt, sourceFileNames, outliers } = styleWork(requireStyle(id))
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
