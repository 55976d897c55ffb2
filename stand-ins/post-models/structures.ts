import { alignAuthoredSocialTemplate } from '#shared/social/social-alignment.ts'
import { lintSocialTemplate } from '#shared/social/social-lint.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { banner } from './banners.ts'
import { factsIn } from './facts.ts'
import { type Built, type Copy, type Design, groundFor } from './parts.ts'
import { PICTURE_STRUCTURES } from './picture-structures.ts'
import { isBanner } from './stage.ts'
import { SET_STRUCTURES } from './set-structures.ts'
import { TYPE_STRUCTURES } from './type-structures.ts'

/**
 * Builds a post on one of the arrangements that designers are offered. When, where and for how much stays on it: where
 * room runs out, everything else goes first.
 */
export function buildStructure(key: string, design: Design): Built {
  const facts = factsIn(design.copy.line)
  const { copy } = design
  const build = (words: Copy, scale = 1) =>
    withoutMisfits(withHeadline(arrange(key, { ...design, copy: words }), scale), design)
  const bare = { ...copy, line: facts, label: '', cta: '' }
  const ways = [
    () => build({ ...copy, line: facts, label: '' }),
    () => build(bare),
    () => build(bare, 0.8),
    () => build({ ...bare, line: '', headline: `${copy.headline}\n${facts}` }),
  ]
  let built = build(copy)
  for (const way of ways) if (!tells(built, facts)) built = way()
  return built
}

/** With its headline larger or smaller. */
export function withHeadline(built: Built, scale: number): Built {
  const layers = built.layers.map((layer) =>
    layer.type === 'text' && layer.role === 'headline' ? { ...layer, size: layer.size * scale } : layer,
  )
  return { ...built, layers }
}

function tells({ layers }: Built, facts: string): boolean {
  return !facts || layers.some((layer) => layer.type === 'text' && layer.text.includes(facts))
}

function arrange(key: string, design: Design): Built {
  const [first, ...others] = design.pictures
  if (isBanner(design.stage)) {
    return banner(design, design.ground ?? groundFor(design, 'accent', 'secondary', 'dominant'))
  }
  if (!first) return (TYPE_STRUCTURES[key] ?? TYPE_STRUCTURES['type-poster']!)(design)
  const ofPictures = PICTURE_STRUCTURES[key]
  if (ofPictures && others.length <= 3) return ofPictures(design, [first, ...others])
  const ofSets = SET_STRUCTURES[key] ?? SET_STRUCTURES[others.length > 2 ? 'grid-set' : 'duo']!
  return ofSets(design, design.pictures)
}

/** What a post can do without when there is no room for it. */
const OPTIONAL = [['line'], ['label'], ['sticker', 'sticker-text'], ['cta']]

/** A long headline on a small canvas leaves no room for everything. */
function withoutMisfits(built: Built, { stage, tokens }: Design): Built {
  const colors = [...tokens].map(([role, hex]) => ({ role, hex }))
  const { format } = stage
  const layout = alignAuthoredSocialTemplate(sanitizeSocialTemplate({ ...built, format }, '', false), null)
  const faults = lintSocialTemplate(layout, colors).filter(({ level }) => level !== 'note')
  const misfits = OPTIONAL.filter((ids) =>
    ids.some((id) => faults.some(({ layerId, message }) => layerId === id || message.includes(`"${id}"`))),
  ).flat()
  return { ...built, layers: built.layers.filter(({ id }) => !misfits.includes(id)) }
}
