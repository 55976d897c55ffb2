/*
 * Holds the rules that set one desk's pictures apart from another's, as plain lists of sentences
 * keyed by department code. `departmentSystemPrompt` places a desk's list under a heading with its
 * name, after the medium and before the rules on people, products and text. Many lines apply only
 * under a condition that the desk reads from its slot line, such as a flag, a product number or
 * the logo permission, so flag names and the type key `logo-pattern` must match those used
 * elsewhere. Because the record covers the full `DepartmentCode` type, a new code without rules
 * fails to compile.
 */
import type { DepartmentCode } from '#shared/brands/brand-plan.ts'

/**
 * Shared by the desk for places that carry the brand and the one for places without people. It has
 * to stand before the record, which reads it while the module loads. The flag decides slot by
 * slot: the briefing names the same flag in its Place fact, and only when the classification
 * reports local flavour. Slots without the flag keep a setting that could be anywhere, even if the
 * brief names a town.
 */
const LOCAL_FLAVOUR =
  'Slots flagged `local-flavour` show the place that BRAND FACTS names, by its own buildings, streets, plants and weather, never as a postcard of a landmark.'

/** What each desk has to know about its own kind of picture. */
export const DEPARTMENT_RULES: Readonly<Record<DepartmentCode, readonly string[]>> = {
  A: [
    'The name and its type carry the frame; everything else makes room for them.',
    "Take the letterforms from the platform's typography role: weight, width, contrast, spacing, the shape of a terminal. Never write a font name.",
    'Flat fields of palette colour do real work: they cut the frame, hold the name or push it forward.',
    'Where the letters themselves are the picture, huge, cropped or repeated, typeset the name and set `useLogo` to false.',
    'No manifestos, word lists, quote cards or type specimens. One short line at most.',
    "The result reads like a page of a top studio's case study, without construction grids and without callouts.",
    'Type is the subject here. A box with a logo on it belongs to the packaging desk.',
  ],
  B: [
    'Show packaging as a system: say what repeats on every variant and what changes from one to the next.',
    'Name a real material and the finish that this brand would choose for it.',
    'On a slot with a product the pack is the product of the reference photo, never an invented one.',
    'A slot without a product shows no pack of the brand. Pick a type that can do without one and work with what goes round a pack: parcels, wrapping, tape, seals, inserts, labels that are not yet applied. Only a brand whose packaging is its identity may show a pack there, and only when no REAL PRODUCTS ONLY rule stands below.',
  ],
  C: [
    'Find a motif that only this brand could own, grown out of its product, trade, place or signature device.',
    'Show enough of the repeat to be read as a pattern, on a surface that would really carry it.',
    'Choose the type `logo-pattern` only where the slot allows the logo, and set `useLogo` to true there.',
  ],
  D: [
    'The place carries the brand through its architecture, colour and light, with one sign at a believable scale.',
    'Something real happens in the frame: a shutter goes up, a delivery waits, rain begins.',
    'Keep the wording minimal: the name, or one word or number.',
    LOCAL_FLAVOUR,
  ],
  E: [
    'Show printed pieces that this very brand hands to people in the course of its work.',
    'One piece, or a tight set that belongs together, where somebody receives or uses it.',
    'No generic stationery mock-up: a card, letterhead and envelope on a plain ground could belong to anyone.',
  ],
  F: [
    'Show a real screen in a scene that is lived in.',
    'The screen holds one concrete state of this product, told by a few large shapes and at most one short string.',
    'Never a blank screen, a generic dashboard or an interface afloat in the air.',
    'No dark room with neon light, unless the user asks for one.',
  ],
  G: [
    'Choose merchandise that people would keep and use, with the mark at the size it has in real life: a woven label, a small embroidery, one print.',
    'Let somebody wear or carry it, or frame it like a page of a lookbook.',
  ],
  H: [
    'Put the ILLUSTRATION SYSTEM into every prompt in concrete words, its form, line, colour, texture and space, and obey it.',
    'All characters share one anatomy: the same proportions, hands, faces and degree of simplification in every slot.',
    'One drawing style throughout. Never mix unrelated ones.',
  ],
  I: [
    'The product stands alone on a styled set, under one light whose direction you name.',
    'It fills a real share of the frame.',
    'A brand without product photos shows what BRAND FACTS say it sells, plain and without print.',
    'Use few props, each with a reason to be there.',
    'A clean packshot has no text and no logo, and its prompt ends with the sentence for clean prompts.',
  ],
  J: [
    'The product is worn at its true scale and is the sharpest thing in the picture.',
    'Frame for the piece: come close to hand, wrist, ear or neck for a small one, step back for a garment.',
    'In such close-ups a crop through the forearm or below the jaw counts as natural.',
    'The piece sits as it really sits, with its weight, its folds and its play against the skin.',
  ],
  K: [
    'Show the product or the tool of the service in use, in the middle of the gesture: begun and not yet finished.',
    'It is the sharpest subject, and its size is believable beside hand, table or street.',
    'Slots flagged `hands-only` show hands and forearms, no faces. Slots flagged `animals` may show the animal that the offer is for.',
  ],
  L: [
    'Show real people who behave instead of posing. Even a portrait catches somebody in a thought.',
    'At most one subtle touch of the brand, such as a colour worn or an object held. On a product slot the product is that touch, worn or used by somebody. Clean slots have none.',
    'No office stock: no group around a laptop, no folded arms, no pointing at a screen.',
    'Animals appear only on slots flagged `animals`.',
  ],
  M: [
    'The place and its light are the subject, without people.',
    'Name the time of day and the weather.',
    LOCAL_FLAVOUR,
  ],
  N: [
    'Show hands at work with the specific tools of this trade, worn by use. Name them.',
    'Process over polish: shavings, flour, pencil marks and half-finished pieces say more than a tidy bench.',
    "For a personal brand show the owner's work, never the face.",
  ],
  O: [
    'Write backgrounds of pure material, free of text, with calm areas where a layout can sit.',
    'Name the material exactly, and say how the light crosses it.',
    'Never show the product, or anything that could pass for it.',
  ],
  P: [
    'One drawn language in few colours touches the photographed subject, so that both layers make one idea and neither would do without the other.',
    'Design the seam: say where the drawing starts, what it follows and where it ends.',
    'No random doodles and no stickers.',
  ],
  R: [
    'No people, hands, objects, products or words.',
    "Work with nothing but the palette's hierarchy and the signature device.",
    'Name the technique that the image seems made with, and its light.',
    'It must work as a background: one clear movement, and calm around it.',
  ],
  Q: [
    'Write an image that the plan did not foresee and that still belongs to this brand at first sight.',
    'Pick the type that the board lacks most.',
    'A flag that begins with `folded-from` marks a slot taken over from another desk. Keep to its kind and its people.',
  ],
}
