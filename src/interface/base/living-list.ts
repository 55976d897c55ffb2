import { computed, ref, shallowRef, watch } from 'vue'
import type { IpcFailure, IpcResult } from '#bridge/ipc-result.ts'

interface Item {
  id: string
  updatedAt: number
}

type Stop = (() => void) | undefined

interface Source<Kind extends Item, Answer extends object> {
  ask: () => Promise<IpcResult<Answer>>
  itemsIn: (answer: Answer) => Kind[]
  /** As the main process orders them. */
  order: (a: Kind, b: Kind) => number
  /** Subscribes to what the main process announces of single records. */
  listen: () => Stop[]
}

/**
 * All records of one kind, once for the whole window: every screen shows the same, and a visit begins with what is
 * known already. A list that can't be had leaves the earlier one, and an older record never replaces a newer one.
 */
export function livingList<Kind extends Item, Answer extends object>(source: Source<Kind, Answer>) {
  const items = shallowRef<Kind[]>([])
  const loading = ref(false)
  /** Whether any list has come yet. Until then, nobody can say that a record doesn't exist. */
  const hasArrived = ref(false)
  /** Until the first list has come, or has failed to. */
  const isAwaited = computed(() => loading.value && !hasArrived.value)
  /** Why the latest list couldn't be had. */
  const failure = shallowRef<IpcFailure | null>(null)
  /** What happened to single records while a list was on its way: it may have been read before. */
  const meanwhile = new Map<string, Kind | null>()

  let underway: Promise<void> | undefined

  /** Screens ask in several places at once: one answer does for all. */
  function refresh(): Promise<void> {
    underway ??= load().finally(() => (underway = undefined))
    return underway
  }

  async function load(): Promise<void> {
    loading.value = true
    meanwhile.clear()
    try {
      const answer = await source.ask()
      if (answer.ok) replaceAll(source.itemsIn(answer))
      failure.value = answer.ok ? null : answer
    } catch (cause) {
      failure.value = { ok: false, error: cause instanceof Error ? cause.message : String(cause) }
    } finally {
      loading.value = false
    }
  }

  function replaceAll(listed: Kind[]): void {
    items.value = listed
    hasArrived.value = true
    for (const [id, item] of meanwhile) {
      if (item) put(item)
      else drop(id)
    }
  }

  function put(item: Kind): void {
    const held = items.value.find(({ id }) => id === item.id)
    if (held && held.updatedAt > item.updatedAt) return
    meanwhile.set(item.id, item)
    // One record would look like a whole list. What couldn't be had may begin with it.
    if (!hasArrived.value && !failure.value) return
    items.value = [item, ...items.value.filter((other) => other !== held)].toSorted(source.order)
  }

  function drop(id: string): void {
    meanwhile.set(id, null)
    items.value = items.value.filter((item) => item.id !== id)
  }

  let users = 0
  let subscriptions: Stop[] = []

  /** Reads the list when it comes to be needed, and keeps it current as long as it is. For a component's setup. */
  function keepCurrent(isNeeded: () => boolean = () => true): void {
    watch(
      isNeeded,
      (isOn, _before, onCleanup) => {
        if (!isOn) return
        if (users === 0) subscriptions = source.listen()
        users += 1
        void refresh()
        onCleanup(() => {
          users -= 1
          if (users === 0) for (const stop of subscriptions) stop?.()
        })
      },
      { immediate: true },
    )
  }

  return { items, loading, hasArrived, isAwaited, failure, refresh, put, drop, keepCurrent }
}
