import { socialLayerContrast } from '#shared/social/social-contrast.ts'
import type { SocialLayer, SocialTemplate, SocialTextLayer } from '#shared/social/social-template.ts'
import type { KnownPost } from './known-post.ts'
import { readCopy } from './known-post.ts'
import type { Built, Copy } from './parts.ts'
import { buildStructure } from './structures.ts'
import { isBanner } from './stage.ts'
import { readableOn, type Tokens } from './tokens.ts'
import { structureOf } from './vibes.ts'

/** What a layout is built on. One that somebody else has designed gets the structure that suits its pictures. */
export function currentStructure({ vibe, layers }: SocialTemplate): string {
  const pictures = layers.filter(({ type }) => type === 'image').length
  return structureOf(vibe) ?? ['type-poster', 'hard-split', 'duo'][pictures] ?? 'grid-set'
}

/** Places a post anew: with its own layers, words and colours, in the geometry that its structure has here. */
export function layOutAnew(
  post: KnownPost,
  layout: SocialTemplate,
  { structure = currentStructure(layout), copy = readCopy(layout) }: { structure?: string; copy?: Copy } = {},
): Built {
  const shown = layout.layers.flatMap((layer) => (layer.type === 'image' && !layer.hidden ? layer.slot : []))
  const pictures = post.pictures.filter(({ slot }) => shown.includes(slot))
  const design = { ...post.designFor(copy), pictures, ground: layout.background }
  const built = buildStructure(structure, design)
  // A banner is no small poster: it keeps the words and the ground, and nothing else.
  const startsAfresh = isBanner(design.stage) || structureOf(layout.vibe) !== structure
  if (startsAfresh) return built
  const own = new Map(layout.layers.map((layer) => [layer.id, layer]))
  const layers = built.layers.filter(({ id }) => own.has(id)).map((layer) => placed(own.get(layer.id), layer))
  const ids = new Set(built.layers.map(({ id }) => id))
  // What people have added stays where they have put it.
  const extra = layout.layers.filter(({ id }) => !ids.has(id) && !OWN_IDS.test(id))
  const background = layout.background
  const placedLayers = readable(
    { ...layout, ...built, background, layers, format: design.stage.format },
    design.tokens,
  )
  return { ...built, background, layers: [...placedLayers, ...extra] }
}

/** The ids that the designer gives. */
const OWN_IDS =
  /^(?:picture\d+|headline|hero|line|label|cta|name|logo|sticker|sticker-text|veil|axis|disc|halo|echo|twin|floor|plane|card|perforation|form|bar|rule\d|pattern|field)$/

function placed(own: SocialLayer | undefined, layer: SocialLayer): SocialLayer {
  if (!own || own.type !== layer.type) return layer
  const { frame, shadow } = layer
  const moved = { ...own, frame, ...(shadow && { shadow }) }
  if (moved.type !== 'text' || layer.type !== 'text') return moved
  const { size, leading, align } = layer
  // Small copy can be shorter here.
  const text = own.id === 'line' ? layer.text : moved.text
  return { ...moved, text, size, leading, ...(align && { align }) }
}

/** Words and marks follow their ground. */
export function readable(layout: SocialTemplate, tokens: Tokens): SocialLayer[] {
  const colors = [...tokens].map(([role, hex]) => ({ role, hex }))
  return layout.layers.map((layer) => {
    if (layer.type !== 'text' && layer.type !== 'logo') return layer
    const probe: SocialTextLayer =
      layer.type === 'text'
        ? layer
        : { ...layer, type: 'text', role: 'body', text: 'm', font: 'body', size: 0.04, leading: 1 }
    const { level, behind } = socialLayerContrast(layout, probe, colors)
    return level === 'low' && behind ? { ...layer, color: readableOn(tokens, behind) } : layer
  })
}
