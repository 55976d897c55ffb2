/*
 * Builds the instructions under which a language model rewrites a user's prompt into an image
 * brief, and turns its reply into the text that replaces the prompt. `buildEnrichSystem` joins
 * fixed rules with blocks for the image type and whatever is attached; a block that doesn't apply
 * is an empty string and drops out. `assembleEnrichedPrompt` reads the reply as JSON, falls back
 * to plain text, and throws when the reply is broken JSON or a question. A transparent background
 * counts on both ways: surroundings are left out of the labels asked for and removed again from
 * the reply.
 */
import { failure } from '../failures.ts'
import type { PromptClassification } from './prompt-classification.ts'
import { FAMILY_GUIDANCE, generalProfile, modelAdapter, type PromptFamily } from './prompt-profiles.ts'
import { QUOTATIONS } from '../quotations.ts'
import { isRecord, parseJsonOrNull, textStart } from '../records.ts'
import { STYLE_OVER_BRAND } from '../styles/styles.ts'

/** What the user has attached to the prompt. */
export interface EnrichBlocks {
  transparentBg?: boolean
  /** A saved style is attached whose details the caller doesn't pass. */
  styled?: boolean
  /**
   * These three are only ids. The block builders need the looked-up names and texts of
   * `EnrichContext`.
   */
  characterId?: string | null
  styleId?: string | null
  brandId?: string | null
  /** The image model that will receive the prompt. */
  modelId?: string | null
}

/** The same, looked up. Texts may be empty. */
export interface EnrichContext {
  /**
   * Unlike in `EnrichBlocks`, this and `styled` must be given, so the builders have no default to
   * choose.
   */
  transparentBg: boolean
  styled: boolean
  modelId: string | null
  character?: { name: string; outfit: string }
  /**
   * `type` is written into the style block as it stands, except that `3d` becomes `3D`. An empty
   * `compositionHint` simply leaves its line out.
   */
  style?: { type: string; directive: string; compositionHint: string }
  brand?: { name: string; vibe: string; avoid: string }
}

export interface EnrichReply {
  summary: string
  fields: { label: string; value: string }[]
}

/**
 * The same shape as `EnrichReply`, with every property required and no others allowed. The limit
 * of 6 fields stands only in the wording of `CORE`; neither this schema nor the code that
 * assembles the reply enforces it. `parseReply` checks the shape again on arrival.
 */
export const ENRICH_RESPONSE_SCHEMA = {
  type: 'object',
  properties: {
    summary: { type: 'string' },
    fields: {
      type: 'array',
      items: {
        type: 'object',
        properties: { label: { type: 'string' }, value: { type: 'string' } },
        required: ['label', 'value'],
        additionalProperties: false,
      },
    },
  },
  required: ['summary', 'fields'],
  additionalProperties: false,
}

/** A mixed style leaves the family open. */
const STYLE_FAMILY: Record<string, PromptFamily> = {
  photo: 'photo',
  illustration: 'illustration',
  '3d': 'render',
}

/** Lines that a cut-out subject has no use for. */
const SURROUNDINGS = new Set([
  'SETTING',
  'BACKGROUND',
  'FOREGROUND',
  'ENVIRONMENT',
  'SITE',
  'HABITAT',
  'SURFACE',
  'ROOM',
  'WEATHER',
  'TERRAIN',
  'CONTEXT',
  'ATMOSPHERE',
  'SCENE',
  'SURROUNDINGS',
  'LOCATION',
])

/** Lines that a saved style has already decided. */
const STYLE_OWNED = new Set(['TECHNIQUE', 'LINE', 'EDGES', 'PALETTE', 'FINISH', 'COLOR', 'TEXTURE'])

/**
 * The output section must agree with `ENRICH_RESPONSE_SCHEMA` and `parseReply`, which expect
 * `summary` and `fields` with a label and a value each. It speaks of the image type "below", so
 * this text has to come before the type block. The word limits are only requests to the model:
 * nothing cuts a longer reply.
 */
const CORE = `You are the creative director on this image, with a photographer's and a designer's eye. Rewrite the user's request into a brief a modern image model can work from.
Keep the request:
- Keep everything the user asked for: the subject, the intent, relationships, counts, exact text and explicit constraints, every exclusion among them. Write in English, except text that must appear in the image: it keeps its original language, spelling, diacritics and case.
Direct it:
- Find the one visual idea the request already supports and develop it. Never replace it with an idea of your own.
- Decide only what the user left open and what changes the picture: few additions, no set dressing.
- Write what the eye would see. Give light a source, a direction and a visible effect, and let the mood come from such choices, not from adjectives.
- Where interaction matters, say who acts on what, where hands touch and where eyes look.
- Keep a realistic moment physically possible: whatever pours or tilts is held by something in the frame, and nothing hangs in the air unless the user wants it to.
- Place things in the frame: what stands in front, what behind, and what is sharp.
- Never invent an orientation, aspect ratio or print size: the app sets the frame. Keep one the user names.
Keep out:
- Outside text that must appear in the image, never write masterpiece, award-winning, 8k, 4k, ultra-detailed, hyperrealistic, flawless, perfect, stunning or beautiful, and make no other claim of quality.
- Do not fall back on golden hour, sunbeams, lens flare, bokeh, centred symmetry, teal-and-orange grading, a glossy premium look or herbs-and-linen styling unless the request calls for them.
- Describe what is in the image rather than what is missing, but keep the user's own exclusions.
Text:
- Quote each string that must appear in double quotes, once, with its position, size and lettering, and say the image carries no other text.
- Lettering on a supplied reference stays as it is. A label, sign or screen that you add without copy from the user stays unlettered: no invented words, brand names or taglines.
Output, as JSON:
- summary: one sentence naming the image and its visual idea: what we see, what is happening and where, plus the medium when nothing else supplies it.
- fields: up to 6 lines, each a label and a value. Use the labels of the image type below in their order, and skip any line that would be empty, repeat another or say something a viewer cannot see. A value is a few phrases or one sentence, never a paragraph.
- At most 140 words in total, 220 when the image carries text or a layout. Text the user supplied for the image never counts against the limit and is never shortened.`

/** What the language model is told before it rewrites a prompt. */
export function buildEnrichSystem(classification: PromptClassification, context: EnrichContext): string {
  // The order carries meaning. The transparent block says that it overrides every instruction
  // above about surroundings, so it must follow the type, character, style and brand blocks.
  const blocks = [
    CORE,
    typeBlock(classification, context),
    characterBlock(context),
    styleBlock(context),
    brandBlock(context),
    transparentBlock(context),
    modelBlock(context),
  ]
  // Blocks that don't apply are empty and are removed before joining, so they leave no gaps of
  // blank lines.
  return blocks.filter(Boolean).join('\n\n')
}

/** The model's reply as the text that replaces the user's prompt: a sentence, then a line for each label. */
export function assembleEnrichedPrompt(reply: string, options: { transparentBg: boolean }): string {
  // Code fences are removed wherever they stand. Without this, a fenced object that failed to
  // parse would not start with `{` below and would pass for plain text.
  const text = reply.replaceAll(/```(?:json)?/gi, '').trim()
  // Without a transparent background every label is kept. The instructions already ask for no
  // surroundings, but a reply may hold them all the same.
  const keeps = (label: string) => !options.transparentBg || !isSurroundings(label)
  const parsed = parseReply(text)
  if (parsed) return assembleReply(parsed, keeps)
  // Text that starts with a brace but didn't parse is broken JSON, for example a reply that was
  // cut short. As plain text it would put braces and keys into the user's prompt. A question is
  // refused as well, since it would replace the prompt with something that describes no image.
  if (text.startsWith('{') || asksBack(text)) throw failure('errors.enrichment')
  return assemblePlainText(text, keeps)
}

/** A brief asks nothing, save in the words that the image shows. Whoever asks has written none. */
function asksBack(text: string): boolean {
  // Quoted words are taken out first: a sign reading "Open?" is part of the picture, while a
  // question mark outside quotations counts as asking back. Only replies that didn't parse as JSON
  // come here.
  return text.replaceAll(QUOTATIONS, '').includes('?')
}

export function parseReply(text: string): EnrichReply | null {
  // Takes the span from the first `{` to the last `}`, so a sentence before or after the object
  // does no harm. With no closing brace the slice ends at 0 and is empty, which is no JSON.
  const reply = parseJsonOrNull(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1))
  if (!isRecord(reply)) return null
  const { summary, fields } = reply
  if (typeof summary !== 'string' || !Array.isArray(fields)) return null
  // A malformed field is dropped on its own and the rest stay. A missing summary or a `fields`
  // that is no list makes the whole reply null instead.
  return { summary, fields: fields.filter(isReplyField) }
}

/** The family that a saved style settles, if it does. */
export function styleFamily(type: string | null | undefined): PromptFamily | null {
  // A missing type and one not listed both give null, which leaves the family to be found from the
  // prompt. `3d` gives `render`.
  return (type && STYLE_FAMILY[type]) || null
}

export function isSurroundings(label: string): boolean {
  // Case, outer blanks and underscores don't matter, but the whole label must match: ` setting `
  // is found, `BACKGROUND COLOR` is not.
  return SURROUNDINGS.has(label.replaceAll('_', ' ').trim().toUpperCase())
}

export function characterBlock({ character }: EnrichContext): string {
  if (!character) return ''
  return lines([
    '## Character supplied separately',
    `${character.name} is attached as face and body reference images, and an identity layer is added at generation. Refer to them by name.`,
    '- Never describe their face, skin, age, body or build: the references carry their identity.',
    '- Hair follows the reference unless the user asks otherwise. When the user asks for a different hairstyle, hair colour or makeup, describe exactly that, concretely, and say it replaces the reference look.',
    character.outfit
      ? `- Their reference outfit: ${character.outfit}. Unless the user asks for different clothes, say nothing about clothing.`
      : '- Unless the user asks for particular clothes, say nothing about clothing.',
    '- When the user asks for other clothes or accessories, describe exactly those, concretely (garment, colour, fabric, fit), and say they replace the reference outfit. Leave unchanged items out.',
    '- Pose, gesture, expression and action are yours to direct wherever the user leaves them open.',
  ])
}

export function styleBlock(context: EnrichContext): string {
  // A style may be known only by the `styled` flag. The block is still written then, but without
  // directive or composition.
  if (!isStyled(context)) return ''
  const { style } = context
  return lines([
    '## Saved style supplied separately',
    style
      ? `A saved ${style.type === '3d' ? '3D' : style.type} style is attached as a style sheet, and its directive is added at generation: ${clip(style.directive, 400)}`
      : 'A saved style is attached as a style sheet, and its directive is added at generation.',
    "- The style decides the medium, rendering, line, texture, palette, colour grade and finish. Never name a medium, art style, technique, film stock, palette or grade, and never contradict the style, even where the user's words suggest another medium.",
    '- The summary names the subject and what is happening, not the medium.',
    '- Skip any line that would only restate the style. Put the words into subject, action, setting, composition and the details only this image has.',
    '- LIGHT says where light comes from and where it falls, not its colour or quality.',
    style?.compositionHint &&
      `- The style's usual composition, only where the user sets none: ${clip(style.compositionHint, 200)}`,
  ])
}

export function brandBlock(context: EnrichContext): string {
  // The whole context is needed, not just the brand, because the wording depends on the background
  // and on whether a style is attached.
  const { brand } = context
  if (!brand) return ''
  // Empty texts need no check of their own: an empty `vibe` clips to an empty string, which
  // `lines` drops. The setting and props are offered to the brand only when there is a background
  // to hold them, and the rule on style over brand appears only when both are attached.
  return lines([
    `## Brand: ${brand.name}`,
    clip(brand.vibe, 600),
    context.transparentBg
      ? '- Let the brand steer what the user left open: casting, styling and the mood of the subject.'
      : '- Let the brand steer what the user left open: setting, props, casting, the wardrobe of extras and the mood.',
    isStyled(context) && `- ${STYLE_OVER_BRAND}`,
    '- Never change a supplied character for the brand. Add no logos, products or brand names unless the user asks.',
    '- The brand palette is added at generation: add no brand colours or hex codes. Colours the user names stay.',
    brand.avoid && `- Keep away from: ${clip(brand.avoid, 200)}`,
  ])
}

export function transparentBlock({ transparentBg }: EnrichContext): string {
  if (!transparentBg) return ''
  return lines([
    '## Isolated subject on a transparent background',
    'The image is cut out onto transparency, and the app supplies the backdrop for that.',
    '- Describe the subject alone. Write nothing about a background, setting, scenery, floor, ground, surface, horizon or objects around it, and write no background line.',
    '- No cast shadows, reflections or light falling on anything around the subject. LIGHT describes light on the subject only.',
    '- The whole subject stays in frame with clear margin on every side, nothing cropped at the edges.',
    "- Ignore any background or setting in the user's prompt. Something the subject holds or wears is part of the subject.",
    '- This overrides every instruction above about setting, surroundings or what stands in front of or behind the subject.',
  ])
}

export function modelBlock({ modelId }: EnrichContext): string {
  const note = modelAdapter(modelId)
  // An empty note is returned as it is, so that no heading is left standing without text.
  return note && lines(['## Target model', note])
}

/** What is longer is no word, but Japanese or Chinese, which have hardly any blanks. */
const LONGEST_WORD = 80

/** A text on one line, cut before the word that would pass the limit. */
export function clip(text: string, limit: number): string {
  // Blanks are evened out before measuring, so line breaks and double blanks don't use up the
  // limit.
  const line = flat(text)
  if (line.length <= limit) return line
  const cut = textStart(line, limit)
  const lastBlank = cut.lastIndexOf(' ')
  // Goes back to the last blank unless that would lose more than 80 characters. In a cut of 200
  // characters with its last blank at 150, 50 are given up and the text ends at 150. With the last
  // blank at 100, or with none, the cut stays at 200. The ellipsis is added on top of the limit.
  return `${lastBlank === -1 || cut.length - lastBlank > LONGEST_WORD ? cut : cut.slice(0, lastBlank)}…`
}

export function flat(text: string): string {
  return text.replaceAll(/\s+/g, ' ').trim()
}

/**
 * Lets callers write optional lines as `condition && text`: whatever comes out false, null,
 * undefined or empty disappears. An empty string therefore can't be used to make a blank line.
 */
export function lines(entries: readonly (string | false | null | undefined)[]): string {
  return entries.filter(Boolean).join('\n')
}

/** With a saved style the type says only what the image holds; how it is made is the style's. */
function typeBlock({ profile, family, flags }: PromptClassification, context: EnrichContext): string {
  // With a style attached, the general profile replaces the specific one, and the family and type
  // guidance are left out, since both could contradict the style.
  const styled = isStyled(context)
  // An attached character counts as a person even when the prompt mentions nobody. Otherwise the
  // model would be told to add no people.
  const hasPeople = flags.hasPeople || context.character !== undefined
  const type = styled ? generalProfile(family) : profile
  // The filters run on the labels as the profile holds them, and underscores become blanks only at
  // the end, for the model to read. A transparent background removes `SETTING`, for example, and a
  // style removes `PALETTE`; the rest keep the profile's order.
  const labels = type.fields
    .filter((label) => !(context.transparentBg && isSurroundings(label)))
    .filter((label) => !(styled && STYLE_OWNED.has(label)))
    .map((label) => label.replaceAll('_', ' '))
  // The lines about people fall into three cases: none expected, people without a character, who
  // may be cast, and an attached character, for whom neither line is written because the character
  // block covers them.
  return lines([
    `## Image type: ${type.label}`,
    !styled && family && FAMILY_GUIDANCE[family],
    !styled && type.guidance,
    `Labels, in order: ${labels.join(', ')}.`,
    flags.hasText &&
      'The image carries text: quote each string exactly, with its position, size and lettering.',
    !hasPeople &&
      'Add no people the user did not ask for, so show a state rather than an action that needs hands.',
    hasPeople &&
      !context.character &&
      'Where the user leaves the people open, cast them: an age range and what they wear.',
    flags.hasProduct &&
      'Keep the product exactly as described or referenced: shape, proportions, label and colours. Do not redesign it.',
  ])
}

function isStyled({ styled, style }: EnrichContext): boolean {
  // Either sign is enough, so a caller that passes the style itself need not set the flag too.
  return styled || style !== undefined
}

function assembleReply({ summary, fields }: EnrichReply, keeps: (label: string) => boolean): string {
  // The label is brought into one form before it is tested and written: ` Light :` becomes
  // `LIGHT`, and the colon is added back once. A field whose label or value is blank disappears,
  // and the others stay in the order of the reply.
  const fieldLines = fields.map(({ label, value }) => {
    const name = flat(label).toUpperCase().replace(/\s*:$/, '')
    const content = flat(value)
    return name && content && keeps(name) && `${name}: ${content}`
  })
  return lines([flat(summary), ...fieldLines])
}

/** Some models answer in plain text, now and then all in one line. */
function assemblePlainText(text: string, keeps: (label: string) => boolean): string {
  // Puts each label in capitals on a line of its own, then tests each line by its label. "A fox
  // rests. SETTING: a wood. LIGHT: low sun" becomes three lines, and a transparent background
  // removes the second. A label has 3 to 31 characters and needs a blank or line break after its
  // colon. A line without one is tested as an empty label, which is never a surrounding, so it
  // stays.
  return text
    .replaceAll(/(?:^|\s+)([A-Z][A-Z &/-]{2,30}:)(?=\s)/g, '\n$1')
    .split('\n')
    .filter((line) => keeps(/^([A-Z][A-Z &/-]{2,30}):(?:\s|$)/.exec(line)?.[1] ?? ''))
    .join('\n')
    .trim()
}

/**
 * Only the two texts are checked, since `assembleReply` deals with blank ones. Other keys on a
 * field do no harm, as nothing reads them.
 */
function isReplyField(field: unknown): field is { label: string; value: string } {
  return isRecord(field) && typeof field['label'] === 'string' && typeof field['value'] === 'string'
}
