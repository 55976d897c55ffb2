import { DEFAULT_SOCIAL_FORMAT, socialFormat } from '#shared/social/social-formats.ts'

/** The canvas of a format, and how a post on it is seen. */
export function socialMediumLines(format = DEFAULT_SOCIAL_FORMAT, heading = 'THE CANVAS'): string[] {
  const { ratioLabel, px } = socialFormat(format)
  return ['', `${heading} — ${ratioLabel}, ${px.w}×${px.h} px.`]
}
