import type { SocialTemplate } from './social-template.ts'

/** What became of a layout that an assistant wrote, for the assistant. `written` is the layout as it was sent. */
export function describeSanitizerNotes(_written: Record<string, unknown>, _stored: SocialTemplate): string[] {
  return []
}
