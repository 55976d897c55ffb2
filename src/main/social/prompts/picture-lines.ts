import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { SocialPoolEntry } from '../writing/pool-entries.ts'

/** One picture of a post, in one indented line. */
export function describePoolEntry({ title }: SocialPoolEntry, slot: number): string {
  return `  slot ${slot} — "${title}"`
}

export function describePool(pool: readonly SocialPoolEntry[]): string {
  return pool.map(describePoolEntry).join('\n')
}

/** How a layout is built, in one line. */
export function describeTemplateStructure({ background }: SocialTemplate): string {
  return `ground "${background}"`
}
