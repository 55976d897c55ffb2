/*
 * Asks a language model to turn a wish about a photo into slider values. The request is checked
 * and the photo measured before the model is called; its JSON answer is then filtered and laid
 * over the current values. Steps on the way throw, and suggestGrade hands them to tryAnswer, which
 * makes an answer of them. A flag shared by the whole module lets one request through at a time,
 * whether it comes from the window or from an agent.
 */
import type { GradeSuggestion } from '#bridge/grade.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { mediaFileExists, resolveMediaFilePath } from '#main/media/media-folder.ts'
import { runBrandTextCompletion } from '#main/spending/models/brand-text-completion.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { GRADE_HISTORY_LIMIT, GRADE_PROMPT_LIMIT } from '#shared/photo-edit/color-grade.ts'
import { gradePresetParams } from '#shared/photo-edit/grade-presets.ts'
import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { isFiniteNumber, isRecord, parseRecordOrNull, textOrEmpty, textStart } from '#shared/records.ts'
import { GRADE_SYSTEM_PROMPT } from './grade-prompt.ts'
import { COLOUR_KEYS, NUMBER_KEYS, SETTINGS } from './grade-settings.ts'
import { describeGradeStats, type GradeStats, measureLibraryImage } from './grade-statistics.ts'

const MODEL_IMAGE_SIDE = 768
/** For each model that is asked. */
const ANSWER_TIMEOUT_MS = 90_000
const NOTE_LIMIT = 300

interface GradeRequest {
  fileName: string
  prompt: string
  history: string[]
  params: ShaderParams
}

/**
 * Tested and set with no await in between, so two calls cannot both find it false.
 */
let working = false

/** Turns a wish into slider values. One at a time in the whole application; a failure comes as an answer. */
export async function suggestGrade(sent: unknown, source: 'ui' | 'mcp' = 'ui'): Promise<GradeSuggestion> {
  if (working) return { ok: false, error: failureSentence('errors.grade.busy') }
  working = true
  try {
    // The await matters: without it, `finally` would clear the flag while the model is still at
    // work.
    return await tryAnswer(failureSentence('errors.grade.noAnswer'), () => suggest(sent, source))
  } finally {
    working = false
  }
}

async function suggest(sent: unknown, source: 'ui' | 'mcp') {
  const request = await readGradeRequest(sent)
  // This and the measuring come before the completion, so a photo that is gone costs no model
  // call.
  if (!(await mediaFileExists(request.fileName))) throw failure('errors.grade.photoGone')
  const stats = await measureLibraryImage(request.fileName)
  const { content } = await runBrandTextCompletion({
    system: GRADE_SYSTEM_PROMPT,
    user: userMessage(request, stats),
    attachments: [{ kind: 'image', fileName: request.fileName, maxDimension: MODEL_IMAGE_SIDE }],
    responseFormat: {
      type: 'json_schema',
      jsonSchema: { name: 'colour_grade', strict: true, schema: ANSWER_SCHEMA },
    },
    timeoutMs: ANSWER_TIMEOUT_MS,
    preferWeb: false,
    tier: 'tier_fast',
    source,
    taskKey: 'color-grade',
    taskLabel: 'Colour grade',
    logPrompt: `Colour grade: ${request.prompt}`,
  })
  if (!content) throw failure('errors.grade.noAnswer')
  // Throws on an unreadable answer, so telemetry counts only grades that could be applied.
  const graded = applyGradeAnswer(request.params, content)
  trackTelemetry('create', { kind: 'grade_ai', source: source === 'mcp' ? 'mcp' : '' })
  return graded
}

export async function readGradeRequest(sent: unknown): Promise<GradeRequest> {
  // Anything but a record leaves all four undefined and fails at the file name below.
  const { fileName, prompt, history, params } = isRecord(sent) ? sent : {}
  const wish = readWish(prompt)
  if (typeof fileName !== 'string' || !(await resolveMediaFilePath(fileName)).ok) {
    throw failure('errors.grade.pickPhoto')
  }
  if (!wish) throw failure('errors.grade.describe')
  // Empty wishes are dropped before the cut, so they take no places from real ones. The cut keeps
  // the end of the list, where the newest are.
  const earlier = Array.isArray(history) ? history.map(readWish).filter(Boolean) : []
  return {
    fileName,
    prompt: wish,
    history: earlier.slice(-GRADE_HISTORY_LIMIT),
    params: gradePresetParams(params),
  }
}

export function readWish(value: unknown): string {
  // Trimmed before it is shortened, so leading blanks do not use up the limit.
  return textStart(textOrEmpty(value).trim(), GRADE_PROMPT_LIMIT)
}

export function userMessage({ prompt, history, params }: GradeRequest, stats: GradeStats): string {
  // Picks the settings by the shared list, so other entries in `params` do not reach the model.
  const values = Object.fromEntries(SETTINGS.map(({ key }) => [key, params[key]]))
  return [
    `Measured from the photo:\n${describeGradeStats(stats)}`,
    `Current slider values:\n${JSON.stringify(values)}`,
    ...(history.length > 0
      ? [`Earlier requests, oldest first:\n${history.map((wish) => `- ${wish}`).join('\n')}`]
      : []),
    `Request: ${prompt}`,
  ].join('\n\n')
}

/** What the model leaves out stays as it is. */
export function applyGradeAnswer(
  current: ShaderParams,
  content: string,
): { params: ShaderParams; note: string } {
  // Text that cannot be read as a record fails as a whole, whereas single bad entries are merely
  // skipped later.
  const answer = parseRecordOrNull(content)
  if (!answer) throw failure('errors.grade.unreadable')
  const changes = {
    ...readChanges(answer['numbers'], NUMBER_KEYS, isFiniteNumber),
    ...readChanges(answer['colours'], COLOUR_KEYS, isHexColour),
  }
  // Changes come last in the merge and win: with a at 10 and b at 20, an answer of b = 5 gives 10
  // and 5. The result passes through gradePresetParams like the values that came in.
  return {
    params: gradePresetParams({ ...current, ...changes }),
    note: textStart(textOrEmpty(answer['note']).trim(), NOTE_LIMIT),
  }
}

/**
 * Skips entries with an unknown key or a value of the wrong kind, and anything but a list counts
 * as no changes. If a key comes twice, the last valid value stays.
 */
function readChanges<Value>(
  entries: unknown,
  keys: readonly string[],
  isValue: (value: unknown) => value is Value,
): Record<string, Value> {
  const changes: Record<string, Value> = {}
  for (const entry of Array.isArray(entries) ? entries : []) {
    const { key, value } = isRecord(entry) ? entry : {}
    if (typeof key === 'string' && keys.includes(key) && isValue(value)) changes[key] = value
  }
  return changes
}

function isHexColour(value: unknown): value is string {
  // Needs all six digits: `#1a2B3c` passes, `#fff` and colour names do not.
  return typeof value === 'string' && /^#[\da-f]{6}$/i.test(value)
}

/**
 * Changes are lists of pairs because a strict object would have to name every setting. In a list
 * the model can leave out what should stay, and an empty list changes nothing.
 */
const ANSWER_SCHEMA = wholeObject({
  note: { type: 'string' },
  numbers: {
    type: 'array',
    items: wholeObject({ key: { type: 'string', enum: NUMBER_KEYS }, value: { type: 'number' } }),
  },
  colours: {
    type: 'array',
    items: wholeObject({ key: { type: 'string', enum: COLOUR_KEYS }, value: { type: 'string' } }),
  },
})

/** Strict schemas name every property as required and allow no others. */
function wholeObject(properties: Record<string, unknown>): Record<string, unknown> {
  // Taking `required` from the properties themselves keeps both in step when one is added.
  return { type: 'object', properties, required: Object.keys(properties), additionalProperties: false }
}
