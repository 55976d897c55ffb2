import type { SocialPalette } from './social-colors.ts'
import type { SocialTemplate } from './social-template.ts'

export interface SocialLintIssue {
  level: 'error' | 'warn' | 'note'
  /** The layer that it is about. */
  layerId: string
  message: string
}

/** What can be said against a layout without drawing it. */
export function lintSocialTemplate(_template: SocialTemplate, _colors: SocialPalette): SocialLintIssue[] {
  return []
}

export function describeSocialLint(issues: readonly SocialLintIssue[]): string[] {
  return issues.map(({ level, message }) => `${level.toUpperCase()}: ${message}`)
}
