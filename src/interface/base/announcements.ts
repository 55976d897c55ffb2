import { shallowRef } from 'vue'

/** Screen readers hear each when it comes; nobody looks them up. */
const KEPT = 3

export const announcements = shallowRef<{ id: string; text: string }[]>([])

/**
 * Tells those who don't see it that something has happened by itself. A notice (`useNotify`) tells them anyway. With an
 * `id` it is told once, however many screens have waited for it.
 */
export function announce(text: string, id: string = crypto.randomUUID()): void {
  if (announcements.value.some((told) => told.id === id)) return
  announcements.value = [...announcements.value, { id, text }].slice(-KEPT)
}
