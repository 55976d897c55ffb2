/*
 * Builds the user prompt for changing an existing post according to one instruction. It gathers
 * the brand or look, the canvas, the pictures, the current JSON and a key to the numbers that the
 * user sees in the editor, and puts the instruction last. Three ways of counting meet here:
 * attachments in their order, 0-based slots in the pool, and 1-based numbers in the editor. Much
 * of the wording exists to keep them apart.
 */
import type { Brand } from '#shared/brands/brands.ts'
import { resolveSocialColor } from '#shared/social/social-colors.ts'
import type { SocialLook } from '#shared/social/social-look.ts'
import { socialImageLayers, socialSlotFile, socialTextLayers } from '#shared/social/social-pictures.ts'
import { type SocialTemplate, socialPostTypeHint } from '#shared/social/social-template.ts'
import type { SocialPoolEntry } from '../writing/pool-entries.ts'
import { buildSocialBrandBlock, buildSocialLookBlock } from './brand-block.ts'
import { socialMediumLines } from './medium-lines.ts'
import { describePoolEntry } from './picture-lines.ts'

export interface SocialRefineRequest {
  brand: Brand | null
  look: SocialLook | null
  logoAspect: number | null
  format: string
  template: SocialTemplate
  pool: readonly SocialPoolEntry[]
  instruction: string
  /** Pictures that the user chose for this change. */
  suppliedFileNames: readonly string[]
  /** The post itself is the first attachment. */
  isRendered: boolean
}

export function buildSocialRefineUserPrompt(request: SocialRefineRequest): string {
  const { brand, look, logoAspect, format, template, pool, instruction, isRendered } = request
  const numbering = describeEditorNumbering(template, pool)
  // The brand's colours win over those of the look. An empty list also counts as present, because
  // ?? falls through on null and undefined alone.
  const colors = brand?.colors ?? look?.colors ?? []
  const hint = socialPostTypeHint(template.postType)
  // The note on the rendered post comes before the list of pictures, matching the order of the
  // attachments. Brief and kind of post are written out in words because templateForRefinePrompt
  // strips them from the JSON.
  return [
    ...(brand ? buildSocialBrandBlock(brand, logoAspect, format) : buildSocialLookBlock(look)),
    ...socialMediumLines(format),
    '',
    ...(isRendered ? [THE_RENDER, ''] : []),
    ...pictureLines(request),
    '',
    'THIS POST',
    ...(template.brief ? [`What it was originally asked for: ${template.brief}`] : []),
    ...(hint ? [`Kind of post: ${template.postType} — ${hint}.`] : []),
    `Its ground currently resolves to ${resolveSocialColor(template.background, colors)}.`,
    '',
    'The post as it stands. This is the JSON you are changing:',
    templateForRefinePrompt(template),
    ...(numbering.length > 0
      ? [
          '',
          'WHAT THE USER IS LOOKING AT — above the field for the instruction, the editor lists the layers of the post, the topmost first. A text stands there by its first line, without a number. Several pictures carry the numbers that they have here; a single one has none:',
          ...numbering,
          'When the instruction counts pictures ("image 3"), it means these numbers, not slots and not positions in the JSON. When it counts texts ("the second line"), it means the order in which one reads them on the post. To change which picture a frame draws, set the "slot" of that layer to the 0-based index in the PICTURES list.',
        ]
      : []),
    '',
    'INSTRUCTION FROM THE USER:',
    instruction.trim(),
  ].join('\n')
}

/**
 * Without this note the render would be taken for slot 0 and shift every picture by one.
 */
const THE_RENDER =
  'THE FIRST ATTACHED IMAGE IS THE POST ITSELF, exactly as the user sees it now. It is no picture slot and never goes into the layout. Look at it before you read the JSON.'

function pictureLines({ pool, template, suppliedFileNames, isRendered }: SocialRefineRequest): string[] {
  if (pool.length === 0) return ['PICTURES — none. This post is type, colour and form only.']
  const files = pool.map(({ fileName }) => fileName)
  // Compares files and not slot numbers, so if the same file sits in the pool twice, both entries
  // count as used once a layer draws it.
  const used = new Set(socialImageLayers(template).map(({ slot }) => socialSlotFile(files, slot)))
  // A picture supplied for this change is called new even if the post uses it already, since that
  // test comes first.
  const role = ({ fileName }: SocialPoolEntry) => {
    if (suppliedFileNames.includes(fileName)) return 'NEW PICTURE SUPPLIED BY THE USER'
    return used.has(fileName) ? 'CURRENTLY USED PICTURE' : 'AVAILABLE PICTURE'
  }
  return [
    `PICTURES — ${pool.length} attached ${isRendered ? 'after the rendered post, ' : ''}in this order. Slots remain the 0-based positions in the post's complete pool.`,
    ...pool.map((entry, slot) => `  ${role(entry)} — ${describePoolEntry(entry, slot).trim()}`),
    ...(suppliedFileNames.length > 0
      ? [
          'A NEW picture was chosen for this very instruction. Use it as the wording says: in place of the picture in the frame that is meant, or as one more.',
        ]
      : []),
  ]
}

/** Texts and pictures as the editor counts them for the user. */
export function describeEditorNumbering(
  template: SocialTemplate,
  pool: readonly SocialPoolEntry[],
): string[] {
  // Switched-off layers keep their number and are marked, so the count doesn't shift when one is
  // hidden. The id leads back to the layer in the JSON.
  const texts = socialTextLayers(template).map(({ id, text, hidden }, index) => [
    `copy ${index + 1} id "${id}"`,
    `"${text.trim()}"`,
    hidden && 'switched off',
  ])
  // The number starts at 1 while the slot starts at 0, and they needn't run in parallel: the first
  // picture layer may draw slot 2. A slot beyond the pool simply has no title.
  const pictures = socialImageLayers(template).map(({ id, slot, hidden }, index) => {
    const title = pool[slot]?.title
    return [
      `picture ${index + 1} id "${id}"`,
      `slot ${slot}`,
      title && `"${title}"`,
      hidden && 'switched off',
    ]
  })
  return [...texts, ...pictures].map((parts) => `  ${parts.filter(Boolean).join(' — ')}`)
}

/**
 * Fields of the template itself, not of its layers. They are kept from the model, so the layout
 * that it is shown holds none of them.
 */
const OWN_FIELDS = new Set(['id', 'pool', 'brief', 'postType', 'pendingSlots', 'pendingError'])

/** The layout without what only the studio knows. */
export function templateForRefinePrompt(template: SocialTemplate): string {
  // Filters the top level alone. The ids of the layers therefore survive, and the numbering above
  // needs them to point at the right layer.
  const design = Object.entries(template).filter(([field]) => !OWN_FIELDS.has(field))
  return JSON.stringify(Object.fromEntries(design), null, 2)
}
