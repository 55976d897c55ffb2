import type { PostPictureOrder } from '#main/brands/generation/post-pictures.ts'
import { statement } from '#main/core/database/database.ts'
import { parseListOrNull } from '#shared/records.ts'
import { socialImageLayers } from '#shared/social/social-pictures.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'

/** A picture for one slot of a post, as it was ordered. */
export interface SlotPictureOrder extends PostPictureOrder {
  slot: number
  modelId: string
}

/** The slots whose pictures this process is drawing. */
const underway = new Set<string>()

export function pictureBegins(postId: string, slot: number): void {
  underway.add(slotKey(postId, slot))
}

export function pictureEnds(postId: string, slot: number): void {
  underway.delete(slotKey(postId, slot))
}

export function isPictureUnderway(postId: string, slot: number): boolean {
  return underway.has(slotKey(postId, slot))
}

function slotKey(postId: string, slot: number): string {
  return `${postId} ${slot}`
}

/** They stand beside the post: what fails, or is cut off by an exit, can be drawn again as it was meant. */
export function keepPictureOrders(postId: string, orders: readonly SlotPictureOrder[]): void {
  statement('UPDATE social_creations SET pictures = ? WHERE id = ?').run(JSON.stringify(orders), postId)
}

export function readPictureOrders(postId: string): SlotPictureOrder[] {
  return parseOrders(
    statement('SELECT pictures FROM social_creations WHERE id = ?').get(postId)?.['pictures'],
  )
}

function parseOrders(column: unknown): SlotPictureOrder[] {
  return (parseListOrNull(column) ?? []) as SlotPictureOrder[]
}

/** The orders of pictures that won't come any more, and that a layer still has no other picture for. */
export function findMissingPictures(
  postId: string,
  layouts: readonly SocialTemplate[],
  storedOrders: unknown,
): SlotPictureOrder[] {
  const slots = new Set(layouts.flatMap(emptySlots))
  if (slots.size === 0) return []
  return parseOrders(storedOrders).filter(({ slot }) => slots.has(slot) && !isPictureUnderway(postId, slot))
}

function emptySlots({ pendingSlots = [], pendingError, pool = [], layers }: SocialTemplate): number[] {
  if (!pendingError) return []
  const shown = socialImageLayers({ layers }).flatMap(({ slot, fileName }) =>
    fileName ? [] : slot % pool.length,
  )
  return pendingSlots.filter((slot) => shown.includes(slot))
}
