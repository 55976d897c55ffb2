import { computed, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { bridge } from '#interface/bridge.ts'
import type { LivingCanvas } from '../living-canvas.ts'

/** Stays as it is while the user walks through it, though each change moves a document to the top of the list. */
const browsed = shallowRef<number[]>([])

/** The documents before and after this one. Null at the ends. */
export function useNeighbours({ id, flushSave }: Pick<LivingCanvas, 'id' | 'flushSave'>) {
  const router = useRouter()
  const place = computed(() => browsed.value.indexOf(id))
  const neighbour = (step: number) =>
    computed(() => (place.value === -1 ? null : (browsed.value[place.value + step] ?? null)))

  void list()

  async function list(): Promise<void> {
    // Without a list there are no neighbours, and the document can be worked on all the same.
    const answer = await bridge.listOrchestrations().catch(() => null)
    if (!answer?.ok) return
    const listed = answer.orchestrations.map((document) => document.id)
    const kept = browsed.value.filter((known) => listed.includes(known))
    browsed.value = kept.includes(id) ? kept : listed
  }

  async function goTo(document: number | null): Promise<void> {
    await flushSave()
    if (document !== null) await router.push(`/orchestrate/${document}`)
  }

  return { previous: neighbour(-1), next: neighbour(1), goTo }
}
