import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import {
  materializeSocialTemplatePins,
  socialBrandImagePool,
  socialImageLayers,
} from '#shared/social/social-pictures.ts'
import { SOCIAL_POOL_MAX, type SocialTemplate } from '#shared/social/social-template.ts'
import { describePoolEntries, type SocialPoolEntry } from './pool-entries.ts'

type BoardOwner = Pick<Brand, 'moodImages'> | null

/**
 * The layout without pictures that never came, and with each picture that it shows in a slot of its own pool. Behind
 * them follow those that the post may borrow from the brand's board.
 */
export function settledLayout(layout: SocialTemplate, brand: BoardOwner): SocialTemplate {
  const { pendingSlots: _slots, pendingError: _error, pool: _pool, ...design } = layout
  const pool = readyPool(layout)
  return materializeSocialTemplatePins(
    { ...design, ...(pool.length > 0 && { pool }) },
    socialBrandImagePool(brand).slice(0, SOCIAL_POOL_MAX),
  )
}

function readyPool({ pool = [] }: Pick<SocialTemplate, 'pool'>): string[] {
  return pool.slice(0, pool.findLastIndex(Boolean) + 1)
}

/** The pictures that the next writer of a layout can choose from. */
export interface LayoutPictures {
  pool: SocialPoolEntry[]
  /** So many of them stay with the post in any case, the others only if the new layout shows them. */
  own: number
}

/** The pictures that belong to the layout, with those that the user adds to it. Refuses more than a post can hold. */
export function ownPictures(
  layout: SocialTemplate,
  brand: BoardOwner,
  added: readonly string[] = [],
): string[] {
  const { pool = [], layers } = settledLayout(layout, brand)
  const shown = socialImageLayers({ layers }).map(({ slot }) => slot + 1)
  const own = pool.slice(0, Math.max(readyPool(layout).length, ...shown))
  const all = [...own, ...added.filter((fileName) => !own.includes(fileName))]
  if (all.length > SOCIAL_POOL_MAX) throw noRoomFor(added.length, SOCIAL_POOL_MAX - own.length)
  return all
}

function noRoomFor(count: number, free: number): Error {
  const values = { max: SOCIAL_POOL_MAX, count }
  return free > 0
    ? failure('errors.post.roomFor', { ...values, free })
    : failure('errors.post.noRoom', values)
}

/**
 * Null when a picture that the layout shows, or that the user adds, can't be read. One of the board is just not offered
 * then. In the place of one that nobody sees stands another of the post: the slots behind it keep their numbers.
 */
export async function readLayoutPictures(
  layout: SocialTemplate,
  brand: BoardOwner,
  added: readonly string[] = [],
): Promise<LayoutPictures | null> {
  const own = ownPictures(layout, brand, added)
  const { pool = [], layers } = settledLayout(layout, brand)
  const borrowed = pool.filter((fileName) => !own.includes(fileName))
  const [ownEntries, borrowedEntries] = await Promise.all([
    describePoolEntries(brand, own),
    describePoolEntries(brand, borrowed.slice(0, SOCIAL_POOL_MAX - own.length)),
  ])
  const readable = new Map(ownEntries.map((entry) => [entry.fileName, entry]))
  const seen = socialImageLayers({ layers }).flatMap(({ slot, hidden }) => (hidden ? [] : (own[slot] ?? [])))
  if ([...added, ...seen].some((fileName) => !readable.has(fileName))) return null
  const [spare] = ownEntries
  const kept = spare ? own.map((fileName) => readable.get(fileName) ?? spare) : []
  return { pool: [...kept, ...borrowedEntries], own: kept.length }
}
