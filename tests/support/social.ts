import { randomUUID } from 'node:crypto'
import type { SocialCreation } from '#shared/social/social-posts.ts'

/** A post that nothing happens to, as the store takes it in. */
export function socialPost(
  changes: Partial<SocialCreation> = {},
): Omit<SocialCreation, 'createdAt' | 'updatedAt'> {
  return {
    id: randomUUID(),
    folderId: null,
    brandId: null,
    name: 'Post',
    formats: ['portrait'],
    layouts: {},
    approved: true,
    look: null,
    run: null,
    reply: null,
    sourcePostId: null,
    ...changes,
  }
}
