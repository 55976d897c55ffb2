import { textStart } from '../../records.ts'
import { socialCanvasOf } from '../../social/social-canvas.ts'
import type { SocialLook } from '../../social/social-look.ts'
import type { SocialLayer, SocialTemplate } from '../../social/social-template.ts'
import type { FigmaBlendMode, FigmaEffect, FigmaMatrix, FigmaNodeChange } from '../message.ts'
import type { FigmaLaidOutText, FigmaTextLayout } from '../text-layout.ts'
import { colorOf, type FigmaImageRef } from './paints.ts'

export interface FigmaPost {
  template: SocialTemplate
  look: SocialLook
  /** Of the post, in pixels. */
  width: number
  /** Of its frame. */
  name: string
  /** By layer: its photo, or the picture that was drawn of a logo, a pattern or a shape. */
  images: ReadonlyMap<string, FigmaImageRef>
  /** By layer: the font size of a text that fits its width, in pixels. */
  measured: ReadonlyMap<string, { fontSize: number }>
  /** By layer: where the letters of a text stand. */
  text: ReadonlyMap<string, FigmaTextLayout>
  /** By layer: their outlines. */
  derived: ReadonlyMap<string, FigmaLaidOutText>
  /** Adds to the message's blobs and answers the number. */
  addBlob: (bytes: Uint8Array) => number
}

/** A layer with all that lies in it. */
export interface LayerNode {
  type: FigmaNodeChange['type']
  name: string
  w: number
  h: number
  transform: FigmaMatrix
  fields: Partial<FigmaNodeChange>
  /** From the lowest to the topmost. What is left out keeps its place free. */
  children?: (LayerNode | null)[]
}

export type Box = Pick<LayerNode, 'w' | 'h' | 'transform'>

export function canvasHeight({ template, width }: FigmaPost): number {
  return width * socialCanvasOf(template).ratio
}

/** With the looks that every kind of layer can have. */
export function drawnLayer(
  type: FigmaNodeChange['type'],
  layer: SocialLayer,
  { w, h, transform }: Box,
  post: FigmaPost,
  fields: Partial<FigmaNodeChange>,
): LayerNode {
  return { type, name: layerName(layer), w, h, transform, fields: { ...appearance(layer, post), ...fields } }
}

function appearance(layer: SocialLayer, { look, width }: FigmaPost): Partial<FigmaNodeChange> {
  const { hidden, opacity = 1, blend, blur, shadow } = layer
  const shared = { visible: true, blendMode: 'NORMAL' } as const
  const effects: FigmaEffect[] = []
  // What a style sheet calls a blur is the deviation. Figma's radius is twice as much.
  if (blur) effects.push({ type: 'FOREGROUND_BLUR', radius: 2 * blur * width, visible: true })
  if (shadow) {
    effects.push({
      ...shared,
      type: 'DROP_SHADOW',
      color: colorOf(shadow.color, look),
      offset: { x: (shadow.x ?? 0) * width, y: (shadow.y ?? 0) * width },
      radius: 2 * shadow.blur * width,
      spread: 0,
      showShadowBehindNode: false,
    })
  }
  return {
    visible: !hidden,
    opacity,
    blendMode: blend ? BLEND_MODES[blend] : 'NORMAL',
    ...(effects.length > 0 && { effects }),
  }
}

const BLEND_MODES: Record<NonNullable<SocialLayer['blend']>, FigmaBlendMode> = {
  multiply: 'MULTIPLY',
  screen: 'SCREEN',
  overlay: 'OVERLAY',
  lighten: 'LIGHTEN',
  darken: 'DARKEN',
  'soft-light': 'SOFT_LIGHT',
}

export function layerName(layer: SocialLayer): string {
  switch (layer.type) {
    case 'text': {
      const role = layer.role.charAt(0).toUpperCase() + layer.role.slice(1)
      const [line = ''] = layer.text.trim().split('\n')
      return line.trim() ? `${role}: ${textStart(line.trim(), 60)}` : role
    }
    case 'shape':
      return `Shape: ${layer.shape}`
    case 'pattern':
      return `Pattern: ${layer.pattern}`
    case 'image':
      return 'Image'
    case 'logo':
      return 'Logo'
  }
}
