import type { AdminModel } from '#shared/maker/admin-models.ts'
import { INPUT_MODES, type InputMode } from '#shared/maker/admin-recipes.ts'
import {
  AUTO_IMAGE_QUALITY,
  GENERATION_LOST_ERROR,
  type ImageResolution,
  isImageResolution,
} from '#shared/generation/generation-rules.ts'
import { type GenerationStatus, isGenerationStatus } from '#shared/generation/generation-records.ts'
import { normalizeAspectRatio, normalizeRunCount, stringValue } from '#shared/prompt/prompt-settings.ts'
import { isFiniteNumber, isRecord, oneOf, textOrEmpty, trimmedText } from '../records.ts'

export const MAX_NODE_IMAGES = 10

/** Images that the user brought, or results that were made one set. */
export interface ImageNodeData {
  /** `input` for those that the user added. */
  role: 'input' | null
  sourceType: 'upload' | 'gallery' | null
  /** The first of `fileNames`. */
  fileName: string | null
  fileNames: readonly string[]
  error: string | null
  isUploading?: boolean
  /** Its drawings are being made pictures. Runs can count on them: they wait for these pictures. */
  isFlattening?: boolean
  uploadError?: string | null
  /** Shown instead of the file. */
  previewUrl?: string | null
}

/** What a result is made of, beside what its node says. */
export interface ResultOrigin {
  /** The result that came along the chain. */
  chained: string | null
  /** The one picture that this image is for, where each gets its own. */
  picture: string | null
  /** Which of the images that a prompt makes of the same pictures. */
  place: number
}

/** One image that a run makes. */
export interface OutputNodeData {
  /** The node that ran. */
  promptNodeId: string
  prompt: string
  model: string
  aspectRatio: string
  outputFormat: 'png' | 'jpg'
  status: GenerationStatus
  /** The generation's id, as soon as there is one. */
  imageId: string | null
  fileName: string | null
  error: string | null
  /** Unknown for results of earlier versions. */
  origin?: ResultOrigin | null
  /** No step behind its node has made anything of it yet. */
  awaitsChain?: boolean
  isUploading?: boolean
  uploadError?: string | null
  previewUrl?: string | null
}

export interface PromptNodeData {
  prompt: string
  /** The prompt is as enrichment has written it. */
  enriched: boolean
  originalPrompt: string | null
  enrichedPrompt: string | null
  /** The user has written on in that version. */
  isEnrichedEdited: boolean
  /** What the user wrote and enrichment has replaced since, the newest first. */
  earlierPrompts: readonly string[]
  promptExpanded: boolean
  error: string | null
  isEnriching?: boolean
  isGenerating?: boolean
  /** Runs that are under way. */
  runRefCount?: number
}

export interface PromptSettingsNodeData {
  model: string
  aspectRatio: string
  outputFormat: 'png' | 'jpg'
  numberOfRuns: number
  transparentBg: boolean
  resolution: ImageResolution
  quality: string
  think: boolean
  advancedOpen: boolean
}

export type SplitterNodeData = object

/** A recipe. Its card keeps keys of its own beside these. */
export interface FunctionNodeData {
  recipeId: string | null
  error: string | null
  /** As the recipe says, and the model that it would run with; kept in step for what has no card at hand. */
  inputMode?: InputMode
  modelId?: string
  chainable?: boolean
  /** What the user adds to the recipe's prompt. */
  userPrompt?: string
  userPromptExpanded?: boolean
  enriched?: boolean
  /** As a prompt's node has them, of the text that enrichment rewrites. */
  originalPrompt?: string | null
  enrichedPrompt?: string | null
  isEnrichedEdited?: boolean
  earlierPrompts?: readonly string[]
  isEnriching?: boolean
  /** The image that came last along the chain. */
  chainedRef?: string | null
  logoModelId?: string
  characterId?: string | null
  brandId?: string | null
  /** Attach the brand's logo. */
  brandLogo?: boolean
  styleId?: string | null
  /** Runs that are under way. */
  activeRuns?: number
  [key: string]: unknown
}

export interface CanvasNodeData {
  image: ImageNodeData
  output: OutputNodeData
  prompt: PromptNodeData
  promptSettings: PromptSettingsNodeData
  splitter: SplitterNodeData
  function: FunctionNodeData
}
export type CanvasNodeType = keyof CanvasNodeData

export interface Position {
  readonly x: number
  readonly y: number
}

export interface Size {
  readonly width: number
  readonly height: number
}

/** A node of one type. Whoever changes its data replaces it. */
export interface NodeOf<Type extends CanvasNodeType> {
  readonly id: string
  readonly type: Type
  readonly position: Position
  readonly data: Readonly<CanvasNodeData[Type]>
  /** As it was last drawn. Never saved, and unknown until the node has been in view. */
  readonly size?: Size | undefined
}

/** Asking for `type` tells which data a node has. */
export type CanvasNode = { [Type in CanvasNodeType]: NodeOf<Type> }[CanvasNodeType]

/** They describe a moment of work: never saved, never copied, and ignored where an old document holds them. */
const TRANSIENT_KEYS: ReadonlySet<string> = new Set([
  'previewUrl',
  'models',
  'isGenerating',
  'isEnriching',
  'isUploading',
  'isFlattening',
  'uploadError',
  'isRunning',
  'activeRuns',
  'runMode',
  'runRefCount',
  'rendering',
  'poseSettingsOpen',
])

export function isTransientKey(key: string): boolean {
  return TRANSIENT_KEYS.has(key)
}

export function stripTransientNodeData<Data extends object>(data: Data): Partial<Data> {
  return Object.fromEntries(Object.entries(data).filter(([key]) => !isTransientKey(key))) as Partial<Data>
}

/** The data of a node that was just added. A settings node begins with what holds for the whole canvas. */
export const newNodeData = {
  image: (fileNames: readonly string[] = [], source: 'upload' | 'gallery' = 'gallery'): ImageNodeData => ({
    role: 'input',
    sourceType: fileNames.length > 0 ? source : null,
    ...nodeFiles(fileNames),
    error: null,
  }),
  prompt: (): PromptNodeData => readData.prompt({}),
  promptSettings: (
    chosen: { model: string | null; aspectRatio: string; numberOfRuns: number },
    models: readonly AdminModel[],
  ): PromptSettingsNodeData =>
    readData.promptSettings({ ...chosen, model: chosen.model ?? firstEnabledModelId(models) }),
  splitter: (): SplitterNodeData => ({}),
  function: (recipeId: string | null = null): FunctionNodeData => ({ recipeId, error: null }),
}

export function firstEnabledModelId(models: readonly AdminModel[]): string | null {
  return models.find(({ isEnabled }) => isEnabled)?.id ?? null
}

/** Each file once, and no more than a node holds. */
export function nodeFiles(names: readonly string[]): Pick<ImageNodeData, 'fileName' | 'fileNames'> {
  const fileNames = [...new Set(names)].filter(Boolean).slice(0, MAX_NODE_IMAGES)
  return { fileName: fileNames[0] ?? null, fileNames }
}

/** Null for what no canvas can show. Keys that this version doesn't know are kept for the one that does. */
export function sanitizeNode(raw: unknown): CanvasNode | null {
  if (!isRecord(raw)) return null
  const { id, type, position, data } = raw
  if (typeof id !== 'string' || !id || !isNodeType(type)) return null
  const stored = isRecord(data) ? stripTransientNodeData(data) : {}
  const place = isRecord(position) ? position : {}
  return {
    id,
    type,
    position: { x: finiteOrZero(place['x']), y: finiteOrZero(place['y']) },
    data: { ...stored, ...readData[type](stored) },
  } as CanvasNode
}

export function isNodeType(type: unknown): type is CanvasNodeType {
  return typeof type === 'string' && Object.hasOwn(readData, type)
}

type Stored = Record<string, unknown>

const readData: { [Type in CanvasNodeType]: (stored: Stored) => CanvasNodeData[Type] } = {
  image: (stored) => ({
    role: stored['role'] === 'input' ? 'input' : null,
    sourceType: textAmong(stored['sourceType'], ['upload', 'gallery']),
    ...nodeFiles(storedFileNames(stored)),
    error: trimmedText(stored['error']),
  }),
  output: (stored) => ({
    promptNodeId: textOrEmpty(stored['promptNodeId']),
    prompt: textOrEmpty(stored['prompt']),
    model: textOrEmpty(stored['model']),
    aspectRatio: textOrEmpty(stored['aspectRatio']),
    outputFormat: oneOf(stored['outputFormat'], ['jpg', 'png'], 'jpg'),
    ...readOutcome(stored),
    origin: readOrigin(stored['origin']),
    awaitsChain: stored['awaitsChain'] === true,
  }),
  prompt: (stored) => ({
    prompt: textOrEmpty(stored['prompt']),
    enriched: stored['enriched'] === true,
    originalPrompt: textOrEmpty(stored['originalPrompt']) || null,
    enrichedPrompt: textOrEmpty(stored['enrichedPrompt']) || null,
    isEnrichedEdited: stored['isEnrichedEdited'] === true,
    earlierPrompts: textList(stored['earlierPrompts']),
    promptExpanded: stored['promptExpanded'] === true,
    error: trimmedText(stored['error']),
  }),
  promptSettings: (stored) => ({
    model: stringValue(stored['model']),
    aspectRatio: normalizeAspectRatio(stored['aspectRatio']),
    outputFormat: oneOf(stored['outputFormat'], ['jpg', 'png'], 'jpg'),
    numberOfRuns: normalizeRunCount(stored['numberOfRuns']),
    transparentBg: stored['transparentBg'] === true,
    resolution: isImageResolution(stored['resolution']) ? stored['resolution'] : '2K',
    quality: textOrEmpty(stored['quality']) || AUTO_IMAGE_QUALITY,
    think: stored['think'] === true,
    advancedOpen: stored['advancedOpen'] === true,
  }),
  splitter: () => ({}),
  function: (stored) => ({
    ...withoutDamage(stored),
    recipeId: stringValue(stored['recipeId']) || null,
    error: trimmedText(stored['error']),
  }),
}

const isText = (value: unknown) => value === null || typeof value === 'string'
const isFlag = (value: unknown) => value === null || typeof value === 'boolean'

/** What all cards and runs rely on. The keys that one card has for itself it reads by itself. */
const FUNCTION_VALUES = {
  inputMode: (value) => value === null || INPUT_MODES.some((mode) => mode === value),
  modelId: isText,
  chainable: isFlag,
  userPrompt: isText,
  userPromptExpanded: isFlag,
  enriched: isFlag,
  originalPrompt: isText,
  enrichedPrompt: isText,
  isEnrichedEdited: isFlag,
  earlierPrompts: (value) =>
    value === null || (Array.isArray(value) && value.length === textList(value).length),
  chainedRef: isText,
  logoModelId: isText,
  characterId: isText,
  brandId: isText,
  brandLogo: isFlag,
  styleId: isText,
} satisfies Record<string, (value: unknown) => boolean>

/** A value of another type counts as none: one of them would take the whole card away. */
function withoutDamage(stored: Stored): Partial<FunctionNodeData> {
  const damaged = Object.entries(FUNCTION_VALUES).filter(([key, fits]) => !fits(stored[key] ?? null))
  return Object.fromEntries(damaged.map(([key]) => [key, undefined]))
}

/** An image that was never asked for won't come: nobody works on a document that is read from the database. */
function readOutcome(stored: Stored): Pick<OutputNodeData, 'status' | 'imageId' | 'fileName' | 'error'> {
  const imageId = textOrEmpty(stored['imageId']) || null
  const fileName = textOrEmpty(stored['fileName']) || null
  const error = trimmedText(stored['error'])
  const status = isGenerationStatus(stored['status']) ? stored['status'] : fileName ? 'completed' : 'failed'
  if (status !== 'processing' || imageId) return { status, imageId, fileName, error }
  return { status: 'failed', imageId, fileName, error: GENERATION_LOST_ERROR }
}

function readOrigin(stored: unknown): ResultOrigin | null {
  if (!isRecord(stored)) return null
  return {
    chained: trimmedText(stored['chained']),
    picture: trimmedText(stored['picture']),
    place: finiteOrZero(stored['place']),
  }
}

function storedFileNames({ fileNames, fileName }: Stored): string[] {
  return textList(Array.isArray(fileNames) ? fileNames : [fileName])
}

function textList(stored: unknown): string[] {
  return Array.isArray(stored) ? stored.filter((text) => typeof text === 'string') : []
}

function textAmong<T extends string>(value: unknown, list: readonly T[]): T | null {
  return list.find((known) => known === value) ?? null
}

function finiteOrZero(value: unknown): number {
  return isFiniteNumber(value) ? value : 0
}
