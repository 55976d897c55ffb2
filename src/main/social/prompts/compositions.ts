/** An arrangement that posts can be built on. */
export interface SocialComposition {
  /**
   * Goes into the prompt as the name of the structure, and the model is asked to repeat it in
   * "decisions". It should therefore be unique and say something by itself.
   */
  key: string
  /** How many pictures it suits. */
  min: number
  /**
   * Both ends are included. 0 and 0 means type only, and such an entry is never offered once there
   * is a picture.
   */
  max: number
  /**
   * Goes into the prompt word for word, on the same line as the key, so it is written as an
   * instruction to the model and without line breaks.
   */
  brief: string
}

/**
 * The order counts: the shortlist walks through it in even steps, so moving or inserting an entry
 * changes what a brand is offered next. Related structures stand close together in places, such as
 * the three that begin with "type", and the steps help to spread a choice across them. Every
 * number of pictures from 0 to 10 has at least two entries; above 10 there are none. Whoever
 * narrows a range should check that no number is left without a structure.
 */
export const SOCIAL_COMPOSITIONS: readonly SocialComposition[] = [
  {
    key: 'number-hero',
    min: 1,
    max: 2,
    brief:
      'One number or one word is the ground of the post: half the canvas height or more, set with "fit": "width" if it is short. A cut-out object stands in front of it and covers part of it. Enough of every letter shows to read it at once.',
  },
  {
    key: 'object-on-line',
    min: 1,
    max: 2,
    brief:
      'An isolated object stands on one drawn line: a hairline, a line of light, or the edge where two grounds meet. A shadow or a reflection anchors it there. The copy is above the object or beside it, never below the line.',
  },
  {
    key: 'shape-window',
    min: 1,
    max: 2,
    brief:
      'The picture is seen through a window: an arch, a circle or a heavily rounded panel. The biggest word of the headline sits on its shoulder, half on the ground and half on the picture. At most one sticker or outline echoes the shape.',
  },
  {
    key: 'sticker-stack',
    min: 0,
    max: 2,
    brief:
      'A big headline, and one filled pill or circle with two or three words pressed over its corner at a tilt, like a sticker that somebody has just put there. A picture, if there is one, is a window below or fades away behind.',
  },
  {
    key: 'type-poster',
    min: 0,
    max: 0,
    brief:
      'No picture. A ground, type, and at most one form. Everything rests on the contrast between very large and very small, and on where the empty part is.',
  },
  {
    key: 'type-monolith',
    min: 0,
    max: 0,
    brief:
      'No picture. One enormous run of type nearly fills the canvas, cropped by its edges if that makes it stronger, on a flooded ground. Everything else is small and keeps out of its way.',
  },
  {
    key: 'type-ledger',
    min: 0,
    max: 0,
    brief:
      'No picture. The copy is a ledger: short lines on one axis, separated by hairlines or blocks of colour. The rules are the design, so their weight and spacing are decided, not left over.',
  },
  {
    key: 'full-bleed',
    min: 1,
    max: 1,
    brief:
      'One picture from edge to edge, with no ground to be seen. All copy lies on the photograph where it is quiet. Legibility is solved in the picture itself, by its crop, a tint or a fade, not by a box under the words.',
  },
  {
    key: 'band',
    min: 1,
    max: 2,
    brief:
      'The picture is a band across the full width, with a flooded ground above and below it. The two fields are of different height. Nothing overlaps the band.',
  },
  {
    key: 'held-panel',
    min: 1,
    max: 2,
    brief:
      'The picture is a panel, held by a margin of flat colour that is even on all four sides. All words live in that margin, which is wide enough for them. Nothing touches the trim.',
  },
  {
    key: 'hard-split',
    min: 1,
    max: 2,
    brief:
      'One hard edge divides the canvas into two unequal fields: the picture fills one, type stands in the other. The edge runs from trim to trim, upright, level or at an angle.',
  },
  {
    key: 'axis',
    min: 1,
    max: 3,
    brief:
      'One vertical axis, clearly off the centre. Every edge in the post aligns to it, from the left or from the right: type, pictures, mark. Nothing crosses it.',
  },
  {
    key: 'object-stage',
    min: 1,
    max: 2,
    brief:
      'An isolated object on a field of brand colour. Its silhouette and its scale carry the post, with one deliberate form or one large run of type behind it. Keep the object whole. Ask for real background removal where the picture allows it; otherwise set the picture as a panel on the same stage.',
  },
  {
    key: 'cut-shape',
    min: 1,
    max: 2,
    brief:
      'The picture is cut to a silhouette that is no rectangle and floats on flat colour. The type is arranged around that shape and answers its curve; it does not lie on top of it.',
  },
  {
    key: 'corner-anchored',
    min: 1,
    max: 2,
    brief:
      'The picture is anchored in one corner and bleeds off two edges. The copy stands in the opposite corner. The empty diagonal between them is wanted: leave it alone.',
  },
  {
    key: 'stacked-symmetry',
    min: 1,
    max: 2,
    brief:
      'Strict symmetry about the vertical axis. Everything is centred; the picture is small and in the middle, the copy stacked above and below it. It lives on exact intervals.',
  },
  {
    key: 'duo',
    min: 2,
    max: 3,
    brief:
      'Two or three pictures in a relationship, never in a row: a large one and a small one, the whole and its detail, or one that overlaps the other. Somebody should see why these belong together.',
  },
  {
    key: 'grid-set',
    min: 3,
    max: 10,
    brief:
      'The pictures are a set: an even grid, or a bento of unequal cells. All gutters are identical and the outer margin is at least as large. One short run of copy has a cell of its own.',
  },
  {
    key: 'collage',
    min: 3,
    max: 10,
    brief:
      'The pictures overlap at clearly different scales, some of them slightly rotated, with no gutters. The type stands in the gap that is left, and the largest picture leads the eye to it.',
  },
  {
    key: 'accent-plane',
    min: 1,
    max: 4,
    brief:
      'One plane of the accent colour covers a third of the canvas or more and is the loudest thing on it. Pictures and type are fitted around it or set into it.',
  },
  {
    key: 'oversized-type',
    min: 1,
    max: 3,
    brief:
      'Enormous type runs the full measure, cropped by the edges if that helps. The picture is reduced to an inset or a strip that the letters touch.',
  },
  {
    key: 'ticket',
    min: 1,
    max: 3,
    brief:
      'Information first: a small picture and two or three very short lines in a strong hierarchy, laid out like a ticket or a label, with its rules, fields and one large figure or word.',
  },
]

/** Different ones for a brand's next post. The sequence is the number of posts that it has. */
export function socialCompositionShortlist(
  pictureCount: number,
  sequence: number,
  count = 3,
): SocialComposition[] {
  // Filtered before anything is counted, so that the steps below run over suitable entries only.
  // With one picture 16 remain, with none 4, and with five to ten just "grid-set" and "collage".
  const eligible = SOCIAL_COMPOSITIONS.filter(({ min, max }) => min <= pictureCount && pictureCount <= max)
  const total = eligible.length
  // Happens with more than 10 pictures. It also keeps the remainder below from dividing by zero.
  // describeCompositionShortlist turns the empty list into no lines at all.
  if (total === 0) return []
  // At least one, even if the caller asks for 0, and never more than there are. With five pictures
  // and a count of 3 the result is 2.
  const wanted = Math.max(1, Math.min(count, total))
  // Spreads the picks over the whole list instead of taking neighbours. Since step × wanted never
  // exceeds the total, no entry comes up twice in one shortlist. From 16 entries, 3 are taken in
  // steps of 5.
  const step = Math.max(1, Math.floor(total / wanted))
  // Brings any whole number into the range from 0 to total - 1. The second remainder is for
  // negative ones, because % keeps the sign in JavaScript: -1 with 16 entries becomes 15.
  const start = ((Math.trunc(sequence) % total) + total) % total
  // With one picture, sequence 0 takes the positions 0, 5 and 10: "number-hero", "band" and
  // "cut-shape". Sequence 1 moves each on by one, to "object-on-line", "held-panel" and
  // "corner-anchored", so the next post shares none of them. When few are eligible they do repeat:
  // with no picture, sequence 2 takes 2, 3 and then 0 again. The filter satisfies the type of an
  // indexed access, and it also empties the list if the sequence is NaN.
  return Array.from({ length: wanted }, (_, index) => eligible[(start + index * step) % total]).filter(
    (composition) => composition !== undefined,
  )
}

/** Lines for the prompt; none for an empty list. */
export function describeCompositionShortlist(list: readonly SocialComposition[]): string[] {
  // Returns before the heading is written, so the prompt never announces structures and then lists
  // none.
  if (list.length === 0) return []
  // The empty strings at both ends set the block apart from its neighbours once the lines are
  // joined. A single structure gets a heading without a choice, as there is nothing to pick. The
  // last sentence lets the brief win over the structures, so a shortlist that happens to suit it
  // badly doesn't force a wrong design.
  return [
    '',
    list.length === 1
      ? 'STRUCTURE FOR THIS POST:'
      : `STRUCTURES FOR THIS POST — pick ONE of these ${list.length} and name it first in "decisions":`,
    ...list.map(({ key, brief }, index) => `  ${index + 1}. ${key}: ${brief}`),
    'Choose by the brief, by what the pictures really show and by the brand. Your pick fixes the arrangement and nothing else: ground, palette, type, forms, accent, light, copy and reading order are yours to derive, so that one structure looks different for two brands. When every structure fights the brief, follow the brief and bend the nearest structure as little as possible.',
    '',
  ]
}
