import { randomUUID } from 'node:crypto'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'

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

/** A layout that uses the brand's colours, its logo and the first picture of the pool. */
export function postLayout(changes: Partial<SocialTemplate> = {}): SocialTemplate {
  const layout = {
    background: 'paper',
    layers: [
      {
        type: 'image',
        slot: 0,
        frame: { x: 0.5, y: 0, w: 0.5, h: 1 },
        tint: { color: 'ink', opacity: 0.5 },
      },
      { type: 'shape', shape: 'star', fill: 'ink', frame: { x: 0.4, y: 0.1, w: 0.2, h: 0.2 } },
      { type: 'logo', color: 'paper', frame: { x: 0.05, y: 0.05, w: 0.2, h: 0.1 } },
      {
        type: 'text',
        role: 'headline',
        text: 'Baked before noon',
        font: 'display',
        frame: { x: 0.05, y: 0.5, w: 0.4 },
      },
    ],
    ...changes,
  }
  return sanitizeSocialTemplate(layout, '', false)
}
