/*
 * Keeps one walk through the feature tips per page, and one list of seen ids for all pages.
 * Opening puts a list of tips on show, stepping moves an index over it, and the tip this points at
 * counts as seen at once.
 */
import { computed, effectScope, ref, shallowRef, watch } from 'vue'
import {
  type FeatureTip,
  featureTipsFor,
  readSeenTips,
  type TipScope,
  writeSeenTips,
} from './feature-tips.ts'

type TipsState = ReturnType<typeof createState>

/** The ids of the tips that somebody has looked at here, for all pages together. */
const seen = shallowRef<readonly string[] | null>(null)
const states = new Map<TipScope, TipsState>()

/** Which tips are shown on a page. All who ask for the same one share it. */
export function featureTipsState(scope: TipScope): TipsState {
  seen.value ??= readSeenTips()
  // The detached scope keeps the computed values and the watcher alive when the component that
  // asked first is gone.
  const state = states.get(scope) ?? effectScope(true).run(() => createState(scope))!
  states.set(scope, state)
  return state
}

function createState(scope: TipScope) {
  const shown = shallowRef<readonly FeatureTip[]>([])
  const index = ref(0)
  const current = computed(() => shown.value[index.value])
  const unseen = () => featureTipsFor(scope).filter(({ id }) => !seen.value?.includes(id))

  watch(current, (tip) => tip && markSeen([tip]), { immediate: true, flush: 'sync' })

  function show(tips: readonly FeatureTip[]): void {
    // The index goes back first: the watcher runs synchronously, so a new list under an old index
    // of 2 would mark its third tip as seen.
    index.value = 0
    shown.value = tips
  }

  return {
    unseenCount: computed(() => unseen().length),
    isOpen: computed(() => shown.value.length > 0),
    current,
    index: computed(() => index.value),
    total: computed(() => shown.value.length),
    // The list is fixed on opening, so tips marked while stepping don't drop out of it.
    openUnseen: () => unseen().length > 0 && show(unseen()),
    openAll: () => show(featureTipsFor(scope)),
    close() {
      markSeen(shown.value)
      shown.value = []
    },
    next: () => void (index.value = Math.min(index.value + 1, Math.max(0, shown.value.length - 1))),
    back: () => void (index.value = Math.max(0, index.value - 1)),
  }
}

function markSeen(tips: readonly FeatureTip[]): void {
  const known = seen.value ?? []
  const added = tips.map(({ id }) => id).filter((id) => !known.includes(id))
  if (added.length === 0) return
  // A new array, because a shallow ref doesn't notice a push.
  seen.value = [...known, ...added]
  writeSeenTips(seen.value)
}
