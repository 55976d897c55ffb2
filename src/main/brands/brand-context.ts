import { parseRecordOrNull, trimmedText } from '#shared/records.ts'
import type { BrandColumns, Row } from './brand-columns.ts'

/** The stored context was written from these. */
const CONTEXT_SOURCES = ['company_description', 'industry', 'target_audience', 'age_range']

/** It goes when they change and comes back with them, and so does all that was paid for with it, as the book's texts. */
export function contextColumns(row: Row, given: BrandColumns): BrandColumns {
  const next = { ...row, ...given }
  if (sourcesIn(next) === sourcesIn(row)) return {}
  return { brand_context: returningContext(next), past_context: waitingContext(row) }
}

/** The context of a brand as it waits for the brief that it was written from. */
export function waitingContext(row: Row): string | null {
  const { brand_context: context } = row
  return context ? JSON.stringify({ sources: sourcesIn(row), context }) : trimmedText(row['past_context'])
}

/** The one that waits, where the brief is again what it was written from. */
export function returningContext(row: BrandColumns): string | null {
  const past = parseRecordOrNull(row['past_context'])
  return past?.['sources'] === sourcesIn(row) ? trimmedText(past['context']) : null
}

function sourcesIn(columns: BrandColumns): string {
  return JSON.stringify(CONTEXT_SOURCES.map((name) => columns[name]))
}
