import type { MoodImage } from '#shared/brands/brands.ts'

/** Tiles that stand on the board before the main process knows of any: in front of it, or instead of it. */
export interface Placeholders {
  mode: 'append' | 'replace'
  tiles: MoodImage[]
}

/** The older ones wait until somebody asks for them. */
export const FIRST_TILES = 24
const BOARD_SIZE = 12
const REBUILD_TILES = placeholderTiles('optimistic-rebuild', BOARD_SIZE)
const PATTERN_TILES = placeholderTiles('optimistic-pattern', 2).map((tile): MoodImage => ({
  ...tile,
  purpose: 'pattern',
}))

/** Orders that follow each other stand in front of each other; a new board takes the place of everything. */
export function addPlaceholders(
  shown: Placeholders | null,
  mode: Placeholders['mode'],
  count = BOARD_SIZE,
): Placeholders {
  const tiles = placeholderTiles(`optimistic-${Date.now()}`, count)
  const earlier = mode === 'append' && shown?.mode === 'append' ? shown.tiles : []
  return { mode, tiles: [...tiles, ...earlier] }
}

/** Each planned picture that the board holds now takes the place of one that was awaited, the earliest first. */
export function dropArrived(
  shown: Placeholders | null,
  before: readonly MoodImage[],
  now: readonly MoodImage[],
): Placeholders | null {
  if (shown?.mode !== 'append') return shown
  const known = new Set(before.map(({ id }) => id))
  const arrived = now.filter(
    ({ id, type, purpose }) => !known.has(id) && type !== 'custom' && purpose !== 'pattern',
  )
  return { ...shown, tiles: shown.tiles.slice(0, Math.max(0, shown.tiles.length - arrived.length)) }
}

export function isPlaceholder({ id }: Pick<MoodImage, 'id'>): boolean {
  return id.startsWith('optimistic-')
}

interface BoardSituation {
  stored: MoodImage[]
  placeholders: Placeholders | null
  isRebuilding: boolean
  /** Pictures of the brand's patterns are on their way. */
  awaitsPatternShots: boolean
}

/** What the board shows, in its order. */
export function boardTiles({
  stored,
  placeholders,
  isRebuilding,
  awaitsPatternShots,
}: BoardSituation): MoodImage[] {
  if (isRebuilding && !stored.some(({ status }) => status === 'processing')) {
    return placeholders?.tiles ?? REBUILD_TILES
  }
  const tiles =
    placeholders?.mode === 'replace' ? placeholders.tiles : [...(placeholders?.tiles ?? []), ...stored]
  return awaitsPatternShots ? [...PATTERN_TILES, ...tiles] : tiles
}

function placeholderTiles(id: string, count: number): MoodImage[] {
  return Array.from({ length: count }, (_, index) => ({
    id: `${id}-${index}`,
    model: '',
    modelLabel: '',
    title: '',
    prompt: '',
    status: 'processing',
    fileName: null,
    error: null,
  }))
}
