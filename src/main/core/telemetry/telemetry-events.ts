/** Where a generated image was asked for. */
const SOURCES = [
  'prompt_bar',
  'orchestration',
  'mcp',
  'brand_moodboard',
  'brand_logo',
  'social',
  'style_sheet',
  'character_sheet',
  'photo_edit',
  'other',
] as const
export type TelemetrySource = (typeof SOURCES)[number]

/** What was switched on for a generated image. */
const FEATURES = ['brand', 'character', 'enrich', 'refs', 'style', 'transparent'] as const

/** The events that are about one generated image. */
const IMAGE_EVENTS = ['gen', 'use', 'first_use'] as const
type ImageEvent = (typeof IMAGE_EVENTS)[number]

export type TelemetryEvent =
  | ImageEvent
  | 'active'
  | 'enrich'
  | 'create'
  | 'regen'
  | 'export'
  | 'mcp'
  | 'integration'

const EVENTS_WITHOUT_KIND: readonly TelemetryEvent[] = ['active', 'gen', 'first_use', 'enrich']
const MODEL_MAX_LENGTH = 100

export interface TelemetryDimensions {
  source?: string | null
  model?: string | null
  features?: string | readonly string[] | null
  /** What exactly was created, exported or used. */
  kind?: string | null
}

/** One counter: how often this happened on that day. */
export interface TelemetryRow {
  day: string
  event: TelemetryEvent
  source: string
  model: string
  features: string
  kind: string
  n: number
}

/** Keeps only the coarse dimensions that belong to the event. Everything else never reaches a counter. */
export function telemetryRow(
  event: TelemetryEvent,
  dimensions: TelemetryDimensions,
  day: string,
  n: number,
): TelemetryRow {
  const aboutImage = IMAGE_EVENTS.some((imageEvent) => imageEvent === event)
  const source = SOURCES.find((known) => known === dimensions.source) ?? 'other'
  return {
    day,
    event,
    source: aboutImage ? source : '',
    model: aboutImage ? (dimensions.model ?? '').slice(0, MODEL_MAX_LENGTH) : '',
    features: aboutImage ? normalizeTelemetryFeatures(dimensions.features) : '',
    kind: EVENTS_WITHOUT_KIND.includes(event) ? '' : (dimensions.kind ?? ''),
    n,
  }
}

/** The known ones, each once, in alphabetical order. */
export function normalizeTelemetryFeatures(given: string | readonly string[] | null | undefined): string {
  const names = typeof given === 'string' ? given.split(',').map((name) => name.trim()) : (given ?? [])
  return FEATURES.filter((feature) => names.includes(feature)).join(',')
}

/** The calendar day where the user is, as 2026-12-31. */
export function localTelemetryDay(date: Date): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  const year = String(date.getFullYear()).padStart(4, '0')
  return `${year}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}
