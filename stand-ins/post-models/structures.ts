import { alignAuthoredSocialTemplate } from '#shared/social/social-alignment.ts'
import { lintSocialTemplate } from '#shared/social/social-lint.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { banner } from './banners.ts'
import { type Built, type Design, groundFor } from './parts.ts'
import { PICTURE_STRUCTURES } from './picture-structures.ts'
import { isBanner } from './stage.ts'
import { SET_STRUCTURES } from './set-structures.ts'
import { TYPE_STRUCTURES } from './type-structures.ts'

/** Builds a post on one of the arrangements that designers are offered. */
export function buildStructure(key: string, design: Design): Built {
  return withoutMisfits(arrange(key, design), design)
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
