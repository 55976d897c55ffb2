/*
 * Builds a `SocialTemplate` out of an unknown value, field by field: what can be read is trimmed,
 * clipped or limited, the rest falls back to a default or is left out. Pending slots are read
 * before the pool, because they decide whether its empty entries stay. Layers are filtered and cut
 * to the limit first, then a picture and a headline are added where they are needed, and ids are
 * made unique last, so that the added layers are covered too.
 */
import { clipText } from '#shared/brands/brand-text.ts'
import { isRecord, numberWithin, textOrEmpty, textStart, trimmedText } from '../records.ts'
import { sanitizeColor } from './social-colors.ts'
import { DEFAULT_SOCIAL_FORMAT, isSocialFormatId } from './social-formats.ts'
import { sanitizeLayoutGrid } from './social-grid.ts'
import { sanitizeLayer } from './social-layers.ts'
import {
  SOCIAL_BRIEF_MAX,
  SOCIAL_LAYERS_MAX,
  SOCIAL_POOL_MAX,
  SOCIAL_POST_TYPES,
  type SocialLayer,
  type SocialTemplate,
} from './social-template.ts'
import { sanitizeGradient } from './social-values.ts'

/**
 * The gate for every layout, whoever wrote it: a model, the editor, an agent, a pack. Whatever goes in, a layout
 * that can be drawn comes out. Two layouts are the same design when their JSON is, so the order of keys counts.
 */
export function sanitizeSocialTemplate(
  raw: unknown,
  headlineFallback = 'Headline',
  requireImage = true,
): SocialTemplate {
  const given = isRecord(raw) ? raw : {}
  const pendingSlots = readPendingSlots(given['pendingSlots'])
  const pool = readPool(given['pool'], pendingSlots.length > 0)
  const backgroundGradient = sanitizeGradient(given['backgroundGradient'])
  const grain = numberWithin(given['grain'], 0, 0, 0.5)
  const vignette = readVignette(given['vignette'])
  const brief = trimmedText(given['brief'])
  const postType = SOCIAL_POST_TYPES.find(({ value }) => value === trimmedText(given['postType']))?.value
  const modelId = trimmedText(given['modelId'])
  const format = trimmedText(given['format'])
  // Optional parts are spread in only when they hold something: a grain of 0 leaves no key behind
  // and doesn't make another design of the same layout. Pending slots and their error hang on the
  // pool and go when it has no entries.
  return {
    id: textOrEmpty(given['id']) || `tpl-${Math.random().toString(36).slice(2, 8)}`,
    ...(isRecord(given['layoutGrid']) && { layoutGrid: sanitizeLayoutGrid(given['layoutGrid']) }),
    name: textStart(typeof given['name'] === 'string' ? given['name'] : 'Untitled layout', 60),
    vibe: textStart(textOrEmpty(given['vibe']), 140),
    background: sanitizeColor(given['background'], 'dominant'),
    ...(backgroundGradient && { backgroundGradient }),
    ...(grain > 0 && { grain }),
    ...(vignette && { vignette }),
    layers: readLayers(given['layers'], headlineFallback, requireImage),
    ...(pool.length > 0 && { pool, ...readPending(pendingSlots, given['pendingError']) }),
    ...(brief && { brief: clipSocialBrief(brief) }),
    ...(postType && { postType }),
    ...(modelId && { modelId: modelId.slice(0, 120) }),
    ...(isSocialFormatId(format) && format !== DEFAULT_SOCIAL_FORMAT && { format }),
  }
}

export function clipSocialBrief(brief: string): string {
  return clipText(brief, SOCIAL_BRIEF_MAX)
}

function readLayers(raw: unknown, headlineFallback: string, requireImage: boolean): SocialLayer[] {
  // Unusable layers go before the cut, so they take no places: of 30 with 6 unusable ones, 24
  // stay.
  let layers = (Array.isArray(raw) ? raw : [])
    .map(sanitizeLayer)
    .filter((layer) => layer !== null)
    .slice(0, SOCIAL_LAYERS_MAX)
  // The picture goes to the start of the list, behind everything else; the headline below goes to
  // the end, on top.
  if (requireImage && !layers.some(({ type }) => type === 'image')) {
    layers = [fallbackPicture(), ...withRoomForOne(layers)]
  }
  if (!layers.some(isHeadline)) layers = [...withRoomForOne(layers), fallbackHeadline(headlineFallback)]
  return withUniqueIds(layers)
}

function isHeadline(layer: SocialLayer): boolean {
  return layer.type === 'text' && layer.role === 'headline'
}

/** With a layer too many, the added one would be cut off when the layout is read again. */
function withRoomForOne(layers: SocialLayer[]): SocialLayer[] {
  if (layers.length < SOCIAL_LAYERS_MAX) return layers
  // The frontmost layer that is neither picture nor headline goes. Without one the index is -1,
  // which `toSpliced` counts from the end, so the last layer goes instead.
  const spare = layers.findLastIndex((layer) => layer.type !== 'image' && !isHeadline(layer))
  return layers.toSpliced(spare, 1)
}

/**
 * Ends at 0.62 of the height, above the fallback headline that starts at 0.68.
 */
const fallbackPicture = (): SocialLayer => ({
  id: 'image',
  type: 'image',
  frame: { x: 0, y: 0, w: 1, h: 0.62 },
  fit: 'cover',
  slot: 0,
})

const fallbackHeadline = (text: string): SocialLayer => ({
  id: 'headline',
  type: 'text',
  role: 'headline',
  text,
  font: 'display',
  frame: { x: 0.08, y: 0.68, w: 0.84 },
  size: 0.082,
  leading: 1.05,
  color: 'ink',
})

function withUniqueIds(layers: readonly SocialLayer[]): SocialLayer[] {
  const taken = new Set<string>()
  return layers.map((layer) => {
    let id = layer.id
    // The first holder keeps its id. Every candidate is checked against all ids given so far: "a",
    // "a", "a-2" become "a", "a-2", "a-2-2".
    for (let copy = 2; taken.has(id); copy++) id = `${layer.id}-${copy}`
    taken.add(id)
    return { ...layer, id }
  })
}

/** While pictures are still to come, empty entries keep the slots behind them in place. */
function readPool(raw: unknown, keepHoles: boolean): string[] {
  const names = (Array.isArray(raw) ? raw : [])
    .slice(0, SOCIAL_POOL_MAX)
    .map((name) => trimmedText(name) ?? '')
  // Without holes the later names move up: "b" in ["a", "", "b"] goes from slot 2 to slot 1.
  return keepHoles ? names : names.filter(Boolean)
}

function readPendingSlots(raw: unknown): number[] {
  const slots = (Array.isArray(raw) ? raw : []).filter(
    (slot): slot is number => Number.isInteger(slot) && slot >= 0 && slot < SOCIAL_POOL_MAX,
  )
  // Sorted and without duplicates, so the same slots give the same JSON: [3, 1, 3] becomes [1, 3].
  return [...new Set(slots)].toSorted((a, b) => a - b)
}

function readPending(
  pendingSlots: number[],
  error: unknown,
): Pick<SocialTemplate, 'pendingSlots' | 'pendingError'> {
  if (pendingSlots.length === 0) return {}
  const pendingError = trimmedText(error)?.slice(0, 300)
  return { pendingSlots, ...(pendingError && { pendingError }) }
}

function readVignette(raw: unknown): SocialTemplate['vignette'] {
  if (!isRecord(raw)) return undefined
  // A strength of 0 counts as no vignette, and the key is left out.
  const strength = numberWithin(raw['strength'], 0.4, 0, 1)
  return strength > 0 ? { color: sanitizeColor(raw['color'], 'ink'), strength } : undefined
}
