import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import {
  SOCIAL_POOL_MAX,
  type SocialImageLayer,
  type SocialPoint,
  type SocialTemplate,
  type SocialTextLayer,
} from './social-template.ts'

export function socialImageLayers({ layers }: Pick<SocialTemplate, 'layers'>): SocialImageLayer[] {
  return layers.filter((layer) => layer.type === 'image')
}

export function socialTextLayers({ layers }: Pick<SocialTemplate, 'layers'>): SocialTextLayer[] {
  return layers.filter((layer) => layer.type === 'text')
}

/** Slots beyond the pool start again at its beginning. Null where no picture is, or none yet. */
export function socialSlotFile(pool: readonly string[], slot: number): string | null {
  return pool[slot % pool.length] || null
}

/** A picture that a person pinned to the layer goes before that of its slot. */
export function socialImageFileName(
  { fileName, slot }: Pick<SocialImageLayer, 'fileName' | 'slot'>,
  slotFileName: (slot: number) => string | null | undefined,
): string | null {
  return fileName ?? slotFileName(slot) ?? null
}

/** Which point of the picture stays in view. */
export function socialImageFocus({ focus }: Pick<SocialImageLayer, 'focus'>): SocialPoint {
  return { x: focus?.x ?? 0.5, y: focus?.y ?? 0.5 }
}

export function socialImageZoom({ zoom }: Pick<SocialImageLayer, 'zoom'>): number {
  return zoom && Number.isFinite(zoom) && zoom > 0 ? zoom : 1
}

/** The layout's own pictures, and behind them what the fallback has for the slots after these. */
export function socialTemplatePool(
  { pool = [] }: Pick<SocialTemplate, 'pool'>,
  fallback: readonly string[],
): string[] {
  return [...pool, ...fallback.slice(pool.length)]
}

/** The pictures of its board that a brand's posts may borrow: the clean ones, when there are any. */
export function usableBrandImages(brand: Pick<Brand, 'moodImages'> | null | undefined): MoodImage[] {
  const usable = (brand?.moodImages ?? []).filter(
    ({ status, fileName, disliked }) => status === 'completed' && fileName && !disliked,
  )
  const clean = usable.filter(({ kind }) => kind === 'clean')
  return clean.length > 0 ? clean : usable
}

export function socialBrandImagePool(brand: Pick<Brand, 'moodImages'> | null | undefined): string[] {
  return usableBrandImages(brand).flatMap(({ fileName }) => fileName ?? [])
}

/** The layout for another pool: it keeps the pictures that it shows with its own. */
export function keepSocialPictures(
  template: SocialTemplate,
  own: readonly string[],
  next: readonly string[],
): SocialTemplate {
  const layers = template.layers.map((layer) => {
    if (layer.type !== 'image' || layer.fileName) return layer
    const fileName = socialSlotFile(own, layer.slot)
    return fileName && fileName !== socialSlotFile(next, layer.slot) ? { ...layer, fileName } : layer
  })
  return { ...template, layers }
}

/** Every media file that the layouts name, as often as they name it. */
export function socialTemplateFileNames(templates: readonly SocialTemplate[]): string[] {
  return templates.flatMap((template) => [
    ...(template.pool ?? []).filter(Boolean),
    ...socialImageLayers(template).flatMap(({ fileName }) => fileName ?? []),
  ])
}

/** For layouts whose files got other names. A picture without a new name is gone, and its place in the pool too. */
export function remapSocialTemplateFiles(
  templates: readonly SocialTemplate[],
  newName: (name: string) => string | null | undefined,
): SocialTemplate[] {
  return templates.map((template) => ({
    ...renamePinnedPictures(template, newName),
    ...(template.pool && { pool: template.pool.flatMap((name) => newName(name) || []) }),
  }))
}

export function renamePinnedPictures(
  template: SocialTemplate,
  newName: (name: string) => string | null | undefined,
): SocialTemplate {
  const layers = template.layers.map((layer) => {
    // A coloured version of the logo is known by its file.
    if (layer.type === 'logo' && layer.variant?.endsWith('.svg')) {
      return { ...layer, variant: newName(layer.variant) || layer.variant }
    }
    if (layer.type !== 'image' || !layer.fileName) return layer
    const { fileName, ...unpinned } = layer
    const renamed = newName(fileName)
    return renamed ? { ...layer, fileName: renamed } : unpinned
  })
  return { ...template, layers }
}

/**
 * Models know pictures by their slot alone. Before one sees the layout, each pinned picture moves into the pool, and
 * every layer keeps the picture that it shows.
 */
export function materializeSocialTemplatePins(
  template: SocialTemplate,
  fallbackPool: readonly string[] = [],
): SocialTemplate {
  const shown = socialTemplatePool(template, fallbackPool)
  const pool = [...shown]
  const claimed = new Map<number, string>()
  const layers = template.layers.map((layer) => {
    if (layer.type !== 'image') return layer
    const { fileName: _pin, ...unpinned } = layer
    const file = socialImageFileName(layer, (slot) => socialSlotFile(shown, slot))
    if (!file) return unpinned
    const slot = freeSlot(layer.slot, file)
    if (slot === null) return unpinned
    while (pool.length < slot) pool.push(pool.at(-1) ?? file)
    pool[slot] = file
    claimed.set(slot, file)
    return { ...unpinned, slot }
  })
  return { ...template, layers, ...(pool.length > 0 && { pool: pool.slice(0, SOCIAL_POOL_MAX) }) }

  /** The wanted slot, or a new one when another picture has taken it; null when the pool is full. */
  function freeSlot(wanted: number, file: string): number | null {
    if ((claimed.get(wanted) ?? file) === file) return wanted
    return pool.length < SOCIAL_POOL_MAX ? pool.length : null
  }
}
