/*
 * Compares a layout as it was sent with the one that was stored, and puts the differences into
 * sentences. Each check in `describeSanitizerNotes` yields a sentence or a value that the last
 * filter drops. Layers are paired by id and their numbers compared by a recursive walk, which also
 * serves the post's own fields.
 */
import { isFiniteNumber, isRecord } from '../records.ts'
import { socialTextLayers } from './social-pictures.ts'
import { SOCIAL_LAYERS_MAX, type SocialTemplate } from './social-template.ts'

/**
 * Has to match the length at which `readCopy` in `social-layers.ts` cuts, because a cut is
 * recognised by the stored length.
 */
const TEXT_MAX = 240
const NAME_MAX = 60

/** What became of a layout that an assistant wrote, for the assistant. `written` is the layout as it was sent. */
export function describeSanitizerNotes(written: Record<string, unknown>, stored: SocialTemplate): string[] {
  const sent = Array.isArray(written['layers']) ? written['layers'] : []
  const { layers, layoutGrid } = stored
  const { name } = written
  const clamped = clampedLayerIds(written, stored)
  return [
    sent.length !== layers.length &&
      `Sent ${sent.length} layers, stored ${layers.length}. Unknown layer types are dropped and the cap is ${SOCIAL_LAYERS_MAX}.`,
    ...socialTextLayers(stored)
      .filter(({ text }) => text.length >= TEXT_MAX)
      .map(({ id }) => `Copy on "${id}" was truncated at ${TEXT_MAX} characters.`),
    typeof name === 'string' &&
      name.length > NAME_MAX &&
      `The layout name was truncated at ${NAME_MAX} characters.`,
    clamped.length > 0 &&
      `Geometry or numeric values were clamped/aligned to the contract (including text/logo/shape/pattern grid alignment) on: ${clamped.join(', ')}.`,
    layoutGrid &&
      `Layout grid: ${layoutGrid.columns} columns, ${layoutGrid.margin} margin cell(s). Text and logo positions and widths snap to whole cells inside the margin, and a logo's height keeps its aspect. Shape and pattern frames snap on all four edges and may reach the canvas edge. Images are not snapped.`,
    isReordered(sent, stored) &&
      'Layer order changed: a mark that later layers covered was lifted to the top of the stack.',
    numbersDiffer({ ...written, layers: undefined }, stored) &&
      'A number on the post itself (grain, vignette or the ground gradient) was clamped to the contract range.',
  ].filter((note) => typeof note === 'string')
}

/** Layers in which a number is stored otherwise than it was sent. */
export function clampedLayerIds(written: Record<string, unknown>, stored: SocialTemplate): string[] {
  // A stored layer whose id was never sent, such as a generated `l2`, finds no partner and is not
  // listed.
  const sent = Array.isArray(written['layers']) ? written['layers'].filter(isRecord) : []
  return stored.layers
    .filter((layer) =>
      numbersDiffer(
        sent.find(({ id }) => id === layer.id),
        layer,
      ),
    )
    .map(({ id }) => id)
}

const SAME_NUMBER = 1e-6

/** Compares the numbers that were sent, and only where one is stored too. */
export function numbersDiffer(sent: unknown, stored: unknown, key = ''): boolean {
  if (typeof sent === 'number') {
    // A rotation sent as 75 and stored as 60 differs. A number that was dropped, or stored as
    // something else, does not count.
    return isFiniteNumber(sent) && typeof stored === 'number' && Math.abs(sent - stored) > SAME_NUMBER
  }
  // Strings and booleans end here, and so does the `layers: undefined` that keeps layers out of
  // the check on the post.
  if (typeof sent !== 'object' || sent === null || typeof stored !== 'object' || stored === null) return false
  // Stored stops are in order.
  const members =
    key === 'stops' && Array.isArray(sent) ? sent.toSorted((a, b) => offsetOf(a) - offsetOf(b)) : sent
  // Arrays are compared by index, as their entries have the keys `0`, `1` and so on. The map finds
  // own keys only, nothing inherited.
  const counterparts = new Map<string, unknown>(Object.entries(stored))
  return Object.entries(members).some(([name, value]) => numbersDiffer(value, counterparts.get(name), name))
}

function offsetOf(stop: unknown): number {
  // A stop without a usable offset sorts as if it lay at 0.
  return isRecord(stop) && isFiniteNumber(stop['offset']) ? stop['offset'] : 0
}

function isReordered(sent: readonly unknown[], { layers }: SocialTemplate): boolean {
  const stored = layers.map(({ id }) => id)
  const kept = sent
    .map((layer) => (isRecord(layer) && typeof layer['id'] === 'string' ? layer['id'] : ''))
    .filter((id) => stored.includes(id))
  // Both sides are cut down to the ids they share, so a dropped layer is no change of order. Sent
  // as a, logo, b and stored as a, b, logo, it is one.
  return kept.join('\n') !== stored.filter((id) => kept.includes(id)).join('\n')
}
