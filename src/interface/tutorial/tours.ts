import { computed, reactive, type ComputedRef } from 'vue'
import { useRouter } from 'vue-router'
import { TUTORIALS, type TutorialId } from './tutorials.ts'
import { readSetting, readStored, store, writeSetting } from '#interface/base/kept-twice.ts'

interface Tour {
  /** Finished or skipped: it never starts by itself again. */
  complete: boolean
  hydrated: boolean
  /** The steps of the current run: those whose targets were there when it began. */
  steps: string[]
  /** -1 while it doesn't run. */
  index: number
  bootstrapped: boolean
}

const tours: Record<TutorialId, Tour> = reactive({
  generating: readTour('generating'),
  orchestration: readTour('orchestration'),
})
const hydrations: Partial<Record<TutorialId, Promise<void>>> = {}

/** A tour is running, or will begin on this screen as soon as it can. */
export function isTourDue(path: string): boolean {
  return Object.values(TUTORIALS).some(({ id, runsOn }) => {
    const { index, hydrated, complete } = tours[id]
    return index >= 0 || (runsOn(path) && !(hydrated && complete))
  })
}

/** How far a guided tour has come. Call it while a component is set up. */
export function useTutorial(id: TutorialId) {
  hydrations[id] ??= hydrate(id)
  const tutorial = TUTORIALS[id]
  const tour = tours[id]
  const router = useRouter()
  const isActive = computed(() => tour.index >= 0 && tour.index < tour.steps.length)
  const step: ComputedRef<string | null> = computed(() => tour.steps[tour.index] ?? null)

  function start(steps: string[]): void {
    if (steps.length === 0) return
    tour.steps = steps
    tour.index = 0
  }

  function stop(): void {
    tour.steps = []
    tour.index = -1
  }

  function next(): void {
    if (tour.index < tour.steps.length - 1) tour.index += 1
    else finish()
  }

  function back(): void {
    if (tour.index > 0) tour.index -= 1
  }

  function finish(): void {
    stop()
    void keep(id, true)
  }

  /** True once after each start or replay: whoever gets it opens a canvas for the tour. */
  function claimBootstrap(): boolean {
    if (tour.bootstrapped) return false
    tour.bootstrapped = true
    return true
  }

  async function replay(): Promise<void> {
    stop()
    tour.bootstrapped = false
    await keep(id, false)
    if (!tutorial.runsOn(router.currentRoute.value.path)) await router.push(tutorial.route)
  }

  return {
    tutorial,
    hydrated: computed(() => tour.hydrated),
    isComplete: computed(() => tour.complete),
    isActive,
    step,
    index: computed(() => tour.index),
    steps: computed(() => tour.steps),
    total: computed(() => tour.steps.length),
    start,
    claimBootstrap,
    next,
    back,
    skip: finish,
    finish,
    stop,
    replay,
  }
}

async function hydrate(id: TutorialId): Promise<void> {
  const completeInSettings = (await readSetting(settingKey(id))) === '1'
  if (completeInSettings && !tours[id].complete) {
    tours[id].complete = true
    store(storageKey(id), { complete: true })
  }
  tours[id].hydrated = true
}

async function keep(id: TutorialId, complete: boolean): Promise<void> {
  tours[id].complete = complete
  store(storageKey(id), { complete })
  await writeSetting(settingKey(id), complete ? '1' : '0')
}

function readTour(id: TutorialId): Tour {
  const complete = readStored(storageKey(id)).complete === true
  return { complete, hydrated: false, steps: [], index: -1, bootstrapped: false }
}

function storageKey(id: TutorialId): string {
  return `vellumtide.tutorial.${id}.v1`
}

function settingKey(id: TutorialId): string {
  return `tutorial.${id}.complete`
}
