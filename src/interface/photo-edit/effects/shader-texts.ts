import type { ShaderEffectId } from '#shared/photo-edit/shader-effects.ts'
import { messageExists, translate } from '#interface/messages.ts'

/** What an effect calls one of its controls, options or sections. */
export function shaderText(effect: ShaderEffectId, key: string): string {
  const message = `shaderNode.${effect}.${key}`
  return messageExists(message) ? translate(message) : key
}
