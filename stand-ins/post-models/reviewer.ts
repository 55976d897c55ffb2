/*
 * Judges a finished post and answers with JSON: either "ok" with a word of praise, or "fixed" with
 * a replacement. The post is laid out anew in its own structure before the verdict, because that
 * version is both the yardstick for the headline and the replacement itself. A small headline or a
 * single lint error is enough to send it back.
 */
import { lintSocialTemplate } from '#shared/social/social-lint.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { speaksPolish } from '../brand-models/known-brand.ts'
import { seeded } from '../seeded.ts'
import { readPost, readPresentLayout } from './known-post.ts'
import { layOutAnew } from './relaying.ts'
import { readTokens } from './tokens.ts'

const PRAISE = {
  en: [
    'The headline is read first, and the picture tells the rest.',
    'One idea, clear margins, nothing to add.',
    'It reads at thumbnail size, and the mark has its space.',
  ],
  pl: [
    'Najpierw czyta się nagłówek, resztę opowiada obraz.',
    'Jeden pomysł, równe marginesy, nic do dodania.',
    'Czytelne nawet w miniaturze, a znak ma swoją przestrzeń.',
  ],
}

const MENDED = {
  en: 'The headline was too quiet for a feed. It now has the size that the post is built around.',
  pl: 'Nagłówek był zbyt cichy jak na feed. Ma teraz rozmiar, na którym opiera się cały post.',
}

/** Signs off what is sound, and mends a headline that nobody would stop for. */
export function replyAsPostReviewer(user: string): string {
  const layout = readPresentLayout(user)
  const post = readPost(user)
  const brief = /^What it was originally asked for: (.*)$/m.exec(user)?.[1]
  // Without a brief, or with an empty one, the brand's language decides.
  const language = brief ? (speaksPolish(brief) ? 'pl' : 'en') : post.brand.language
  const built = layOutAnew(post, layout)
  // With 0.1 in the new version, 0.07 is too quiet and 0.08 passes.
  const isQuiet = largestHeadline(layout) < 0.75 * largestHeadline(built)
  const colors = [...readTokens(user)].map(([role, hex]) => ({ role, hex }))
  // Lower levels don't hold a post back.
  const faults = lintSocialTemplate(layout, colors).filter(({ level }) => level === 'error')
  if (!isQuiet && faults.length === 0) {
    return JSON.stringify({ verdict: 'ok', reply: seeded(user).pick(PRAISE[language]) })
  }
  const { name, vibe, layoutGrid, grain, vignette } = layout
  // `built` is spread last, so its layers and background go out.
  return JSON.stringify({
    verdict: 'fixed',
    reply: MENDED[language],
    name,
    vibe,
    layoutGrid,
    cutoutSlots: [],
    ...(grain && { grain }),
    ...(vignette && { vignette }),
    ...built,
  })
}

/**
 * Gives 0 without a headline.
 */
function largestHeadline({ layers }: Pick<SocialTemplate, 'layers'>): number {
  return Math.max(
    0,
    ...layers.map((layer) => (layer.type === 'text' && layer.role === 'headline' ? layer.size : 0)),
  )
}
