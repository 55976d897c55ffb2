import { type AdminModel, BRAND_LOGO_MODEL_ID, type InternalModel } from '#shared/maker/admin-models.ts'
import { numberOrNull, parseJsonOrNull } from '#shared/records.ts'
import { getAdminModelById } from './admin-models.ts'
import { statement } from '#main/core/database/database.ts'

/** Keeps chat features alive before the first sync. */
export const HAIKU_FALLBACK_ID = 'anthropic/claude-haiku-4.5'

/** The chat tiers, with the level of model that stands in when the catalogue lists none. */
export const LEGACY_TIER_INTELLIGENCE = { tier_fast: 1, tier_concept: 2, tier_html: 2 } as const
export type ChatTier = keyof typeof LEGACY_TIER_INTELLIGENCE

/** A tier's models, best first; empty when the catalogue has no such tier. */
export function readTierModelIds(key: string): string[] {
  const row = statement('SELECT model_ids FROM model_tiers WHERE key = ?').get(key)
  const ids = parseJsonOrNull(row?.['model_ids'])
  return Array.isArray(ids) ? [...new Set(ids.filter((id) => typeof id === 'string'))] : []
}

/** The models that draw logos, best first. Without any in the catalogue's tier it is the one built in. */
export function listBrandLogoModels(): AdminModel[] {
  const listed = readTierModelIds('tier_vectors').flatMap((id) => getAdminModelById(id) ?? [])
  return listed.length > 0
    ? listed
    : [getAdminModelById(BRAND_LOGO_MODEL_ID)].filter((model) => model !== null)
}

/** The chat models of a tier, best first. There is always at least one. */
export function listTierModelIds(tier: ChatTier): string[] {
  const notForChat = nonChatInternalModelIds()
  const listed = readTierModelIds(tier).filter((id) => !notForChat.has(id) && getAdminModelById(id))
  if (listed.length > 0) return listed
  const level = LEGACY_TIER_INTELLIGENCE[tier]
  const sameLevel = listChatModels().filter((model) => model.intelligence === level)
  return sameLevel.length > 0
    ? sameLevel.map((model) => model.id)
    : [getInternalModelByIntelligence(level).id]
}

export function firstTierModelId(tier: ChatTier): string {
  return listTierModelIds(tier)[0] ?? HAIKU_FALLBACK_ID
}

export function getInternalModelByIntelligence(level: number): InternalModel {
  const candidates = listChatModels().filter((model) => model.intelligence <= level)
  const highest = candidates.at(-1)?.intelligence
  const best = candidates.find((model) => model.intelligence === highest)
  if (best) return best
  console.warn(
    `[admin-models] no internal chat model at intelligence <= ${level}; falling back to ${HAIKU_FALLBACK_ID}`,
  )
  return {
    id: HAIKU_FALLBACK_ID,
    remoteDbId: null,
    name: 'Claude Haiku 4.5 (fallback)',
    intelligence: 1,
    sortOrder: 0,
    estimatedPriceCents: null,
  }
}

function listChatModels(): InternalModel[] {
  const notForChat = nonChatInternalModelIds()
  return listInternalModels().filter((model) => !notForChat.has(model.id))
}

/** Internal models that draw: they can't hold a conversation. */
export function nonChatInternalModelIds(): Set<string> {
  return new Set([BRAND_LOGO_MODEL_ID, ...readTierModelIds('tier_vectors')])
}

/** The models with a level of intelligence, the simplest first. */
export function listInternalModels(): InternalModel[] {
  return statement(
    `SELECT * FROM admin_models WHERE is_internal = 1 AND intelligence IS NOT NULL
       ORDER BY intelligence, sort_order`,
  )
    .all()
    .map((row) => ({
      id: String(row['id']),
      remoteDbId: numberOrNull(row['remote_db_id']),
      name: String(row['name']),
      intelligence: Number(row['intelligence']),
      sortOrder: Number(row['sort_order']),
      estimatedPriceCents: numberOrNull(row['estimated_price_cents']),
    }))
}
