/*
 * Gives a board one shared art direction, either the brand's stored one or a newly written one.
 * For a new one, the system prompt, the user text and a reader callback go to `writeForBoard`. The
 * reader turns the raw answer into a checked direction or returns a list of errors. Colour codes
 * outside the brand's palette are cut out of a new platform before it is returned, while a stored
 * one is handed back as it is.
 */
import type { ChatAttachment } from '#main/spending/openrouter/chat-completion.ts'
import { type BrandColor, sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import { type IllustrationSystem, normalizeIllustrationSystem } from '#shared/brands/brand-fields.ts'
import type { BrandMedium } from '#shared/brands/brand-medium.ts'
import type { BoardPlan } from '#shared/brands/brand-plan.ts'
import { type CreativePlatform, normalizeCreativePlatform } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { isRecord } from '#shared/records.ts'
import { writeForBoard } from './board-writing.ts'
import { HEX_COLOR } from './palette-lock.ts'
import { planSummary, platformSystemPrompt } from './platform-prompts.ts'

export interface PlatformOrder {
  brand: Brand
  plan: BoardPlan
  /** The brief as the models read it. */
  brandData: string
  styleLayer: string
  medium: BrandMedium
  attachments: ChatAttachment[]
  /** The brand's stored platform is good enough. */
  reuse: boolean
}

export interface BoardDirection {
  creativePlatform: CreativePlatform
  illustrationSystem: IllustrationSystem | null
}

/** The art direction that all desks of a board share. */
export async function writeCreativePlatform(order: PlatformOrder): Promise<BoardDirection> {
  const { brand, medium, attachments } = order
  // `reuse` alone is not enough: a stored direction that is incomplete for this medium gives null
  // here, and a new one is written.
  const stored = order.reuse ? storedDirection(brand, medium) : null
  if (stored) return stored
  const palette = sanitizeBrandColors(brand.colors)
  return writeForBoard<BoardDirection>(
    brand,
    {
      system: platformSystemPrompt(medium),
      user: platformUser(order),
      attachments,
      taskLabel: 'Brand creative platform',
      failed: (details) => failure('errors.board.platformUnwritten', { details }),
    },
    (answer) => {
      // An answer that isn't an object is read as an empty one, so it ends in the error list below
      // instead of throwing on the property access.
      const given = isRecord(answer) ? answer : {}
      const creativePlatform = sanitizeCreativePlatform(given['creativePlatform'], palette)
      if (!creativePlatform) {
        return { errors: ['creativePlatform is missing centralIdea, signatureDevice or colorLogic.'] }
      }
      // The brand's own illustration system wins over the answer's, so a rewritten platform
      // doesn't change how the brand draws.
      const illustrationSystem =
        brand.illustrationSystem ?? normalizeIllustrationSystem(given['illustrationSystem'])
      // A photographic board may go on with null here; the other modes can't.
      if (medium.mode !== 'photographic' && !illustrationSystem) {
        return { errors: ['illustrationSystem is missing or has an empty field.'] }
      }
      return { value: { creativePlatform, illustrationSystem } }
    },
  )
}

function storedDirection(
  { creativePlatform, illustrationSystem }: Brand,
  { mode }: BrandMedium,
): BoardDirection | null {
  // A photographic brand is complete with its platform alone. Any other mode also needs the
  // illustration system, without which the stored platform is not used.
  const complete = creativePlatform && (mode === 'photographic' || illustrationSystem)
  return complete ? { creativePlatform, illustrationSystem } : null
}

function platformUser({ brandData, styleLayer, plan, medium }: PlatformOrder): string {
  const lines = [
    'BRAND DATA:',
    brandData,
    '',
    'BRAND STYLE LAYER (sent to every image model):',
    styleLayer,
    '',
    'BOARD PLAN:',
    planSummary(plan, medium),
  ]
  // Drops a blank line that follows another. With an empty `styleLayer` its own line and the
  // separator would both be blank, and one of them stays.
  return lines.filter((line, index) => line !== '' || lines[index - 1] !== '').join('\n')
}

/** A colour that the palette doesn't have would find its way into every prompt of the board. */
export function sanitizeCreativePlatform(
  value: unknown,
  palette: readonly BrandColor[],
): CreativePlatform | null {
  const platform = normalizeCreativePlatform(value)
  if (!platform) return null
  // Compared in lower case, but the text keeps its own spelling. With #1A2B3C in the palette, "Use
  // #1a2b3c over #FF0000 fields" becomes "Use #1a2b3c over fields": the unknown code goes, and
  // collapsing the spaces closes the gap.
  const known = new Set(palette.map(({ hex }) => hex.toLowerCase()))
  const clean = (text: string) =>
    text
      .replaceAll(HEX_COLOR, (hex) => (known.has(hex.toLowerCase()) ? hex : ''))
      .replaceAll(/\s+/g, ' ')
      .trim()
  return {
    centralIdea: clean(platform.centralIdea),
    signatureDevice: clean(platform.signatureDevice),
    photographicSignature: clean(platform.photographicSignature),
    colorLogic: clean(platform.colorLogic),
    typographyRole: clean(platform.typographyRole),
    humanEnergy: clean(platform.humanEnergy),
  }
}
