import { shallowRef } from 'vue'

/** Screen readers hear each when it comes; nobody looks them up. */
const KEPT = 3

export const announcements = shallowRef<{ id: number; text: string }[]>([])
let lastId = 0

/** Tells those who don't see it that something has happened by itself. A notice (`useNotify`) tells them anyway. */
export function announce(text: string): void {
  announcements.value = [...announcements.value, { id: (lastId += 1), text }].slice(-KEPT)
}
