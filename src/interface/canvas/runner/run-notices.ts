import { shallowRef, watch } from 'vue'

const latest = shallowRef<{ title: string; cause: unknown } | null>(null)

/** For what concerns no single node. */
export function tellRunNotice(title: string, cause: unknown): void {
  latest.value = { title, cause }
}

/** The page shows it. Call this while it is set up. */
export function onRunNotice(show: (title: string, cause: unknown) => void): void {
  watch(latest, (notice) => notice && show(notice.title, notice.cause))
}
