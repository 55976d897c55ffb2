/** The line with which the designer describes a structure, and by which it knows its own posts again. */
export const VIBES: Readonly<Record<string, string>> = {
  'number-hero': 'One enormous figure with the object in front of it',
  'object-on-line': 'An object at rest where two colours meet',
  'shape-window': 'A view through an arch, with the headline on its shoulder',
  'sticker-stack': 'Loud type with a sticker pressed over its corner',
  'type-poster': 'A poster of type and one quiet form',
  'type-monolith': 'Type as large as the post allows',
  'type-ledger': 'A calm ledger between two fine rules',
  'full-bleed': 'The picture from edge to edge, the words in its shadow',
  band: 'A band of picture between two fields of colour',
  'held-panel': 'A picture held by an even margin of colour',
  'hard-split': 'One hard edge between picture and colour',
  axis: 'Everything hangs on one upright line',
  'object-stage': 'An object on a stage of brand colour',
  'cut-shape': 'A round picture that floats off the corner',
  'corner-anchored': 'The picture in one corner, the words in the other',
  'stacked-symmetry': 'Strictly centred, with exact intervals',
  duo: 'A large picture and its detail',
  'grid-set': 'A set of pictures with even gutters',
  collage: 'Prints thrown on a table',
  'accent-plane': 'One loud plane of the accent',
  'oversized-type': 'Enormous type that touches a strip of picture',
  ticket: 'A ticket with a perforated edge',
}

/**
 * Compares the whole line exactly, so a changed letter or an added full stop gives undefined. 'A
 * poster of type and one quiet form' leads back to `type-poster`. The lines have to differ from
 * each other: if two keys shared one, the key listed earlier would win and the later one could
 * never be found. Rewording a line in the table also cuts off posts that still carry the old
 * wording, since nothing here maps old lines to new ones.
 */
export function structureOf(vibe: string): string | undefined {
  return Object.keys(VIBES).find((key) => VIBES[key] === vibe)
}
