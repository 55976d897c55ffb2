import type { SocialCreationRun } from '../social/social-posts.ts'

/** A post as an assistant is told of it. */
export interface AgentPost {
  id: string
  name: string
  folder: { id: string; name: string } | null
  approved: boolean
  /** The running work, or the last that failed. */
  run: SocialCreationRun | null
  /** What a model said last. */
  reply: string | null
  primaryFormat: string | null
  formats: AgentPostFormat[]
  /** The copy of the first format, from back to front. */
  texts: { role: string; text: string; hidden?: true }[]
}

/** A canvas that posts can be laid out for. */
export interface AgentFormat {
  id: string
  name: string | null
  ratioLabel: string
  px: { w: number; h: number }
  group: string
  platforms: readonly string[]
}

export interface AgentPostFormat extends AgentFormat {
  laidOut: boolean
  /** Places whose pictures are still being drawn. */
  pendingSlots: readonly number[]
  pendingError: string | null
  /** Who wrote the layout. */
  modelId: string | null
}
