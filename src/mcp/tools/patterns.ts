/*
 * Covers the patterns of a brand from proposal to packshot: read them, have more proposed, save a
 * variant, choose the kept ones, and picture those on objects. Each tool makes one call to the
 * studio, which holds the patterns. The order matters for the last two: makePackshots shows the
 * kept patterns, so keepPatterns comes first. Proposals and packshots may be unfinished when their
 * tools answer, and getBrandPatterns then shows them later.
 */
import { z } from 'zod'
import { LINE_SHAPES, PATTERN_LAYOUTS, PATTERN_MOTIFS } from '#shared/brands/patterns/pattern-recipes.ts'
import { PATTERN_SELECTION_MAX } from '#shared/brands/patterns/pattern-selection.ts'
import { facts, text } from '../blocks.ts'
import { askStudio, tellStudio } from '../studio.ts'
import { defineTool } from '../tool.ts'
import { hexColor } from './color-input.ts'

const brandId = z.string().describe('From list_brands.')

export const getBrandPatterns = defineTool({
  name: 'get_brand_patterns',
  title: "Get a brand's patterns",
  description:
    'The repeating patterns of a brand with their recipes, which of them are kept, and the packshots that show them on objects. Free, immediate. view_images shows the packshots.',
  effect: 'reads',
  input: z.strictObject({ brandId }),
  // brandId is renamed to id here so that it doesn't hide the schema of the same name above.
  // Encoding keeps an id with a slash from changing the path.
  run: async ({ brandId: id }) => [facts(await askStudio(`/brand-patterns/${encodeURIComponent(id)}`))],
})

export const suggestPatterns = defineTool({
  name: 'suggest_patterns',
  title: 'Propose more patterns',
  description:
    "Has Lunet propose a few more patterns for a brand that has a palette. Paid: about 6 cents. Takes up to a minute and a half. The user sees them on the brand's page.",
  effect: 'spends',
  resultIn: 'get_brand_patterns',
  input: z.strictObject({ brandId }),
  run: async (input) => {
    const answer = await tellStudio('/brand-patterns/suggest', input)
    // Two outcomes: if the studio has only queued the work, there is nothing to show yet, and the
    // text says where to look later. Otherwise its answer goes on as it is. Only a literal true
    // counts as queued.
    if (answer['queued'] !== true) return [facts(answer)]
    return [
      text(
        'The proposals are on their way: get_brand_patterns shows them in a minute, and the user chooses in the window.',
      ),
    ]
  },
})

export const editPattern = defineTool({
  name: 'edit_pattern',
  title: 'Save an edited pattern',
  description:
    'Saves a changed version of a pattern beside the original. Free, immediate. The answer shows the recipe as it was saved. keep_patterns makes it one of the kept ones.',
  effect: 'changes',
  input: z.strictObject({
    brandId,
    patternId: z.string().describe('From get_brand_patterns.'),
    name: z.string().max(60).optional(),
    changes: z
      .strictObject({
        motif: z.enum(PATTERN_MOTIFS),
        layout: z.enum(PATTERN_LAYOUTS).describe('For dots, dashes and logo.'),
        size: z.number().describe('Of the motif, in half millimetres.'),
        gap: z.number().describe('Between motifs, as a share of size.'),
        weight: z.number().describe('Of strokes and stripes, as a share.'),
        rotate: z.number().describe('Degrees.'),
        organic: z.number().describe('0 exact, 1 organic, 2 wild.'),
        sides: z.number().describe('0 circle, 3 to 8 polygon, 9 blob.'),
        lineShape: z.enum(LINE_SHAPES),
        random: z.boolean(),
        seed: z.number().int(),
        background: hexColor.describe("From the brand's palette."),
        colors: z.array(hexColor).describe("From the brand's palette; the first is the main ink."),
      })
      .partial()
      .describe("Only what changes. The brand's symbol can't be changed."),
  }),
  // The route is clone, so the original stays and the change becomes a pattern of its own. All
  // members of changes are optional, and only those named are sent. The schema sets no ranges for
  // size, gap and the other numbers, which is why the recipe in the answer matters: it shows what
  // was really saved. Colours are already in full length, "#abc" as "#aabbcc".
  run: async (input) => [facts(await tellStudio('/brand-patterns/clone', input))],
})

export const keepPatterns = defineTool({
  name: 'keep_patterns',
  title: 'Choose the kept patterns',
  description: `Sets which patterns belong to the brand, at most ${PATTERN_SELECTION_MAX}; the earlier choice is replaced. Free, immediate. While a brand is being built, the user chooses in the window instead. Next: make_packshots.`,
  effect: 'changes',
  input: z.strictObject({
    brandId,
    patternIds: z
      .array(z.string())
      .max(PATTERN_SELECTION_MAX)
      .describe('From get_brand_patterns; an empty list keeps none.'),
  }),
  run: async (input) => {
    // The list is the whole new choice and not an addition: to add a third pattern to two kept
    // ones, all three ids have to be sent. The call is awaited before the text, so that a failure
    // surfaces instead of "Saved".
    await tellStudio('/brand-patterns/select', input)
    return [text('Saved. The user sees it on the page of the brand.')]
  },
})

export const makePackshots = defineTool({
  name: 'make_packshots',
  title: 'Show patterns on objects',
  description:
    "Makes two pictures of objects that carry the brand's kept patterns, and adds them to its board. Paid: about 25 cents. Answers at once; it takes 1 to 3 minutes, then get_brand_patterns shows them.",
  effect: 'spends',
  resultIn: 'get_brand_patterns',
  input: z.strictObject({ brandId }),
  run: async (input) => {
    // Waits only until the studio has taken the order, not for the pictures. If the order fails,
    // the error goes out and the text that promises packshots is never reached.
    await tellStudio('/brand-patterns/shots', input)
    return [text('The packshots are being made. get_brand_patterns shows them under shots.')]
  },
})
