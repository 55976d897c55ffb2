import type { Character } from '#shared/characters/characters.ts'
import type {
  GenerationRecord,
  GenerationSource,
  GenerationStatus,
} from '#shared/generation/generation-records.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import type { Style } from '#shared/styles/styles.ts'
import type { CreditsResult } from './credits.ts'
import type { DriveStatus, DriveStatusEvent } from './drive-status.ts'
import type { GradeRenderJob, SocialRenderJob } from './render-jobs.ts'

/** What a refresh of the running state found out. The balance is missing when the key changed meanwhile. */
export interface RuntimeRefreshEvent {
  models?: AdminModel[]
  credits?: CreditsResult
}

/**
 * What the main process tells the interface without being asked: each channel with the arguments that its
 * listeners receive.
 */
export interface EventPayloads {
  'app:runtime-refreshed': [event: RuntimeRefreshEvent]
  'app-update:ready': [version: string]
  'telemetry:consent-changed': [consent: 'granted' | 'denied']

  'generation:settled': [event: { id: string; status: GenerationStatus }]
  /** The spend guard refused a paid call, or the call waits for a free slot ("queued"). */
  'generation:guard-tripped': [
    event: { source: GenerationSource; reason: string; message: string; at: number },
  ]
  /** A generation that the interface didn't ask for itself. */
  'generation:external-started': [record: GenerationRecord]

  'gdrive:status-changed': [status: DriveStatus & { event?: DriveStatusEvent }]
  /** A job for the main window, which answers through `finishGradeRender`. */
  'grade:render': [job: GradeRenderJob]
  /** The character is null when it no longer exists. */
  'character:updated': [character: Character | null, id: string]
  'style:updated': [style: Style]

  /** `focus` names the part of the brand that the agent is working on. */
  'brand:open': [id: string, focus?: string | null]
  'brand:settled': [event: { id: string; name: string; status: string; error: string | null; at: number }]
  'brandbook:boosted': [event: BrandbookBoost]

  /** An empty id when folders or formats have changed. */
  'social:changed': [postId: string]
  'social-render:job': [job: SocialRenderJob]
  'social-render:logo-job': [job: { id: string; svg: string }]
}

export type EventChannel = keyof EventPayloads
export type EventPayload<C extends EventChannel> = EventPayloads[C]

export interface BrandbookBoost {
  brandId: string
  name: string
  ok: boolean
  /** The brand has changed while the texts were written: its book doesn't show them. */
  isOutdated: boolean
  error: string | null
}
