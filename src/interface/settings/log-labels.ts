/*
 * Turns an entry of the generation log into what a row shows: a badge with texts, a model name and
 * a cost. `logOrigin` goes through its cases from the most specific to the general one and the
 * first match wins, so their order is part of the result. The helpers below it supply the texts
 * and badges, and nothing here keeps state.
 */
import type { GenerationLogEntry } from '#bridge/generation.ts'
import { DEFAULT_DECISION_MODEL_ID, isDecisionModelId } from '#interface/account/use-open-router-keys.ts'
import { formatNumber } from '#interface/base/format-number.ts'
import { translate } from '#interface/messages.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { SOCIAL_TEMPLATE_TASK_KEY } from '#shared/social/social-template.ts'
import { STYLE_TASK_KEY } from '#shared/styles/styles.ts'
import { taskName } from './task-names.ts'

export interface LogOrigin {
  badge?: { label: string; color: 'primary' | 'success' | 'info' }
  /** What it was, most important first. */
  texts: string[]
}

/** By what and for what an entry was made. */
export function logOrigin(entry: GenerationLogEntry, models: AdminModel[]): LogOrigin {
  const model = modelLabel(entry.modelId, models)
  const task = kindLabel(entry)
  // Both fields are needed. A style task that has only a title gets past this and uses the title
  // as its label further down.
  if (entry.recipeId && entry.recipeTitle) {
    // `kindLabel` answers an empty string for an image without a task label; the filter keeps that
    // from becoming a blank text.
    return { badge: primary(translate('common.recipe')), texts: [entry.recipeTitle, task].filter(Boolean) }
  }
  if (entry.taskKey === SOCIAL_TEMPLATE_TASK_KEY) {
    return { badge: primary(translate('common.brand')), texts: [task] }
  }
  if (entry.taskKey === STYLE_TASK_KEY) {
    const label = entry.taskLabel ? taskName(entry.taskLabel) : entry.recipeTitle
    return { badge: primary(translate('common.style')), texts: label ? [label, model] : [model] }
  }
  if (entry.kind === 'enrichment') {
    return {
      badge: { label: translate('settings.logs.enrichBadge'), color: 'success' },
      texts: [translate('settings.logs.kindLabel.enrichment'), translate('settings.logs.kindLabel.analysis')],
    }
  }
  // Language models aren't in the catalogue of image models: their ids alone would tell nobody what was paid for.
  const isUnfamiliar = isDecisionModelId(entry.modelId) || model === entry.modelId
  // With the task label "Scene check", an unfamiliar model gives two texts, the task first; a
  // model from the catalogue stands alone even if the entry has a label.
  const texts = isUnfamiliar && entry.taskLabel ? [taskName(entry.taskLabel), model] : [model]
  return { badge: sourceBadge(entry), texts }
}

export function modelLabel(id: string, models: AdminModel[]): string {
  if (id === DEFAULT_DECISION_MODEL_ID) return translate('settings.logs.decisionModel')
  if (isDecisionModelId(id)) return translate('settings.logs.decisionModelEarlier')
  // An id that isn't in the list comes back unchanged, and `logOrigin` recognises an unfamiliar
  // model by exactly that.
  return models.find((model) => model.id === id)?.name ?? id
}

/** "~$0.0123": an estimate shows as one. */
export function costLabel({ costUsd, costSource }: GenerationLogEntry): string {
  const sign = costSource === 'estimated' ? '~' : ''
  // Null is an unknown cost and shows a dash, while 0 is a known one and shows "$0". An estimate
  // keeps its tilde in both cases.
  if (costUsd === null) return `${sign}—`
  return costUsd === 0 ? `${sign}$0` : `${sign}$${formatNumber(costUsd, 4)}`
}

function kindLabel(entry: GenerationLogEntry): string {
  if (entry.taskKey === SOCIAL_TEMPLATE_TASK_KEY) return translate('settings.logs.kindLabel.socialTemplate')
  if (entry.taskLabel) return taskName(entry.taskLabel)
  return entry.kind === 'image' ? '' : translate(`settings.logs.kindLabel.${entry.kind}`)
}

function sourceBadge({ source }: GenerationLogEntry): LogOrigin['badge'] {
  if (source === 'brand') return primary(translate('common.brand'))
  // Other sources get no badge, which leaves the texts to speak for themselves.
  return source === 'mcp' ? { label: 'MCP', color: 'info' } : undefined
}

function primary(label: string) {
  // Without `as const` the colour would widen to `string` and no longer fit the badge's type.
  return { label, color: 'primary' as const }
}
