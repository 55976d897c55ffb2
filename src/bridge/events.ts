import type { GenerationRecord, GenerationStatus } from '#shared/generation-records.ts'

/**
 * What the main process tells the interface without being asked: each channel with the arguments that its
 * listeners receive.
 */
export interface EventPayloads {
  /** The catalogue when it was read, the balance when the active key stayed the same meanwhile. */
  'app:runtime-refreshed': [event: { models?: unknown[]; credits?: unknown }]
  'app-update:ready': [version: string]
  'telemetry:consent-changed': [consent: 'granted' | 'denied']

  'generation:settled': [event: { id: string; status: GenerationStatus }]
  'generation:guard-tripped': [event: { source: string; reason: string; message: string; at: number }]
  /** A generation that the interface didn't ask for itself. */
  'generation:external-started': [record: GenerationRecord]

  'gdrive:status-changed': [status: unknown]
  /** A job for the main window, which answers through `finishGradeRender`. */
  'grade:render': [job: unknown]
  /** The character is null when it no longer exists. */
  'character:updated': [character: unknown, id: string]
  'style:updated': [style: unknown]

  /** `focus` names the part of the brand that the agent is working on. */
  'brand:open': [id: string, focus?: string | null]
  'brand:settled': [event: { id: string; name: string; status: string; error: string | null; at: number }]
  'brandbook:boosted': [event: { brandId: string; name: string; ok: boolean; error: string | null }]

  'social:changed': [postId: string]
  'social-render:job': [job: unknown]
  'social-render:logo-job': [job: { id: string; svg: string }]
}

export type EventChannel = keyof EventPayloads
export type EventPayload<C extends EventChannel> = EventPayloads[C]
