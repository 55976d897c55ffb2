/*
 * Reads the approved layout and the new post from one prompt, then answers with JSON that carries
 * over name, vibe and grid and spreads the result of layOutAnew last.
 */
import { readCopy, readLayout, readPost } from './known-post.ts'
import { writeCopy } from './post-copy.ts'
import { layOutAnew } from './relaying.ts'

/** An approved post on another canvas. */
export function replyAsPostAdapter(user: string): string {
  const approved = readLayout(user, 'THE APPROVED POST')
  const { name, vibe, grain, vignette } = approved
  const post = readPost(user)
  const copy = readCopy(approved)
  // A post approved without a call to action gets one written from its headline.
  const invited = { ...copy, cta: copy.cta || writeCopy(post.brand, copy.headline).cta }
  return JSON.stringify({
    plan: 'The hero keeps its weight; everything else finds a place around it.',
    name,
    vibe,
    layoutGrid: approved.layoutGrid,
    ...(grain && { grain }),
    ...(vignette && { vignette }),
    ...layOutAnew(post, approved, { copy: invited }),
  })
}
