import type { SocialDebugRecord } from '#bridge/social.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, parseJsonOrNull } from '#shared/records.ts'
import { alignAuthoredSocialTemplate } from '#shared/social/social-alignment.ts'
import type { SocialLayoutGrid } from '#shared/social/social-grid.ts'
import { sanitizeLayer } from '#shared/social/social-layers.ts'
import { socialImageLayers, socialTextLayers } from '#shared/social/social-pictures.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { announcePost } from '../creation-runs.ts'
import {
  type SocialCreationPatch,
  updateSocialCreation,
  writeSocialCreationLayout,
} from '../social-creations.ts'
import { requirePost } from '../social-requests.ts'
import { materializeSocialCutouts } from './cut-outs.ts'
import { writeSocialDebug } from './debug-records.ts'
import type { LayoutPictures } from './settled-layout.ts'

/** What a model or an assistant wrote, before anything of it is checked. */
export type WrittenLayout = Record<string, unknown>

/** Models know pictures by their slot: a file that one names is made up. */
export function readLayoutReply(content: string): WrittenLayout {
  const reply = parseJsonOrNull(content)
  if (typeof reply !== 'object' || reply === null) {
    throw failure('errors.refine.unreadable')
  }
  const written = isRecord(reply) ? reply : {}
  const { layers } = written
  if (!Array.isArray(layers)) return written
  return { ...written, layers: layers.map((layer) => (isRecord(layer) ? withoutFile(layer) : layer)) }
}

function withoutFile({ fileName: _made, ...layer }: Record<string, unknown>): Record<string, unknown> {
  return layer
}

/** What a layout has to keep to, whoever writes it. */
export interface LayoutRules {
  format: string
  brand: Pick<Brand, 'name'> | null
  /** Width by height of the brand's mark. */
  logoAspect: number | null
  /** The grid of the layout that this one follows. A new layout brings its own. */
  grid?: SocialLayoutGrid | undefined
  /** Nobody asked for another grid. */
  keepsGrid?: boolean
  needsPicture?: boolean
  /** The words for a post without a headline; the brand's name unless given. */
  headline?: string
  /** What the user reads when there is nothing in the layout. */
  whenEmpty: string
}

/** What a writer decides. All other fields of a layout belong to the studio. */
const DESIGN_FIELDS = [
  'name',
  'vibe',
  'background',
  'backgroundGradient',
  'grain',
  'vignette',
  'layoutGrid',
  'layers',
]

/** The layout as it can be stored and drawn: within all limits, and on its grid. */
export function readWrittenLayout(written: WrittenLayout, rules: LayoutRules): SocialTemplate {
  const { format, brand, logoAspect, grid, keepsGrid = false, needsPicture = false } = rules
  const design = Object.fromEntries(DESIGN_FIELDS.map((field) => [field, written[field]]))
  const layout = sanitizeSocialTemplate(
    { ...design, format, ...(keepsGrid && grid && { layoutGrid: grid }) },
    rules.headline || brand?.name || 'Headline',
    needsPicture,
  )
  if (isEmptySocialRefine(written, layout)) throw new Error(rules.whenEmpty)
  return alignAuthoredSocialTemplate(layout, logoAspect, grid)
}

/** Whether somebody wrote nothing that shows. The sanitizer puts a headline into every layout: that alone is no post. */
export function isEmptySocialRefine({ layers }: WrittenLayout, layout: SocialTemplate): boolean {
  const isUsable = Array.isArray(layers) && layers.some((layer) => sanitizeLayer(layer, 0) !== null)
  return !isUsable || socialTextLayers(layout).every(({ text }) => !text.trim())
}

export interface LayoutDelivery extends LayoutRules {
  written: WrittenLayout
  postId: string
  pictures: LayoutPictures
  /** The writer may have asked for pictures without their background. */
  cutsOut?: boolean
  /** Adds what the studio itself keeps on a layout: its history, its writer, the pictures that it waits for. */
  complete: (layout: SocialTemplate) => SocialTemplate
}

/** The one way from what somebody wrote to a layout that can be stored. */
export async function takeInLayout(delivery: LayoutDelivery): Promise<SocialTemplate> {
  const { written, postId, complete, pictures, cutsOut = false } = delivery
  const layout = readWrittenLayout(written, delivery)
  const pool = cutsOut ? await materializeSocialCutouts(written, pictures.pool) : pictures.pool
  const shown = socialImageLayers(layout).map(({ slot }) => slot + 1)
  const kept = pool.slice(0, Math.max(pictures.own, ...shown)).map(({ fileName }) => fileName)
  const { pool: _pool, ...completed } = complete(layout)
  return { ...completed, ...(kept.length > 0 && { pool: kept }), id: postId }
}

export interface StoringOptions {
  changes?: SocialCreationPatch
  /** What was said between the studio and the model, for whoever works on the prompts. */
  exchange?: Omit<SocialDebugRecord, 'templateId' | 'brandId' | 'createdAt' | 'template'>
}

/** The first layout also names the post. It is paid for: a full disk only delays it. */
export async function storeLayout(
  { id, brandId, formats }: Pick<SocialCreation, 'id' | 'brandId' | 'formats'>,
  format: string,
  layout: SocialTemplate,
  { changes = {}, exchange }: StoringOptions = {},
): Promise<void> {
  await patientTransaction(() => {
    requirePost(id)
    writeSocialCreationLayout(id, format, layout)
    updateSocialCreation(id, { ...(format === formats[0] && { name: layout.name }), ...changes })
  })
  announcePost(id)
  if (exchange) {
    writeSocialDebug({
      ...exchange,
      templateId: `${id}-${format}`,
      brandId: brandId ?? '',
      createdAt: Date.now(),
      template: layout,
    })
  }
}
