/*
 * Looks up an archetype's name or tagline, or gives '' without a message.
 */
import { messageExists, translate } from '#interface/messages.ts'

export function archetypeText(archetype: string, text: 'name' | 'tagline'): string {
  const key = `brands.archetype.names.${archetype}.${text}`
  return messageExists(key) ? translate(key) : ''
}
