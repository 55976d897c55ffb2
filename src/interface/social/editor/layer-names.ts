import { translate } from '#interface/messages.ts'
import { socialImageLayers } from '#shared/social/social-pictures.ts'
import type { SocialColor, SocialLayer, SocialTemplate } from '#shared/social/social-template.ts'

/** A text is known by its first line, and one of several pictures by the number that models are told too. */
export function layerName(layer: SocialLayer, template: SocialTemplate): string {
  switch (layer.type) {
    case 'text':
      return layer.text.trim().split('\n')[0]?.trim() || translate('social.layers.text')
    case 'image': {
      const pictures = socialImageLayers(template)
      const number = pictures.length > 1 ? ` ${pictures.findIndex(({ id }) => id === layer.id) + 1}` : ''
      return `${translate('social.layers.image')}${number}`
    }
    case 'logo':
      return translate('social.element.logo')
    case 'pattern':
      return translate(`social.element.pattern.${layer.pattern}`)
    case 'shape':
      return translate(`social.element.shape.${layer.shape}`)
  }
}

export const LAYER_ICONS: Record<SocialLayer['type'], string> = {
  text: 'i-ph-text-t',
  image: 'i-ph-image',
  logo: 'i-ph-signature',
  pattern: 'i-ph-checkerboard',
  shape: 'i-ph-shapes',
}

/** The one colour that a layer is known by, and the layer in another one. Null when it has none, or several. */
export function layerColor(
  layer: SocialLayer,
): { color: SocialColor; withColor: (color: SocialColor) => SocialLayer } | null {
  if (layer.type === 'image') return null
  if (layer.type !== 'shape') {
    return { color: layer.color, withColor: (color) => ({ ...layer, color }) }
  }
  const { stroke, filled, gradient, fill } = layer
  if (filled === false && stroke) {
    return { color: stroke.color, withColor: (color) => ({ ...layer, stroke: { ...stroke, color } }) }
  }
  return gradient ? null : { color: fill, withColor: (color) => ({ ...layer, fill: color }) }
}
