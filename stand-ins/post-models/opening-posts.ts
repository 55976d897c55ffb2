import { readBrand, withStop } from '../brand-models/known-brand.ts'
import { POST_IDEAS } from './post-ideas.ts'

const BRIEF_MAX = 450

/** What a brand would post first, when nobody has said it. */
export function replyWithOpeningPosts(user: string): string {
  const { brief, trade, language } = readBrand(user)
  const count = Number(/^Write (\d+) opening post/m.exec(user)?.[1] ?? 1)
  // The second sentence mostly says what a business does, the first one only what it is.
  const [first = '', fact = first] = brief.match(/[^.!?]+[.!?]/g) ?? []
  const posts = POST_IDEAS[trade.name][language].slice(0, count).map(({ headline, line }, index) => {
    const below = language === 'pl' ? `Pod spodem: „${line}”` : `Below it: "${line}"`
    const quoted = language === 'pl' ? `„${headline}”` : `"${headline}"`
    return {
      postType: index === 0 ? 'product' : 'story',
      brief: [quoted, below, withStop(fact.trim())]
        .join('. ')
        .replace(/([.!?][”"])\. /g, '$1 ')
        .slice(0, BRIEF_MAX),
    }
  })
  return JSON.stringify({ posts })
}
