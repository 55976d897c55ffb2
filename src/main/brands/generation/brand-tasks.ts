import { workErrorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { type Brand, type BrandStatus, isBrandBusy } from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { failureSentence } from '#shared/failures.ts'
import { setBrandStatus, settleBrand } from '../brand-status.ts'
import { getBrand } from '../brand-store.ts'

export const GENERATION_RUNNING = failureSentence('errors.brand.busy')

interface RunningWork {
  tasks: Set<BrandTask>
  /** What the brand was when the first of them was ordered. */
  before: BrandStatus
}

const activeBrandGenerations = new Map<string, RunningWork>()

/** How many of the tasks only add pictures to the brand's board. */
const addingBrandGenerations = new Map<string, number>()

/** Brands with a logo candidate being drawn outside their build. */
export const activeBrandLogoGenerations = new Set<string>()

export interface BrandTask {
  run: () => Promise<void>
  /** Names the task in the console. */
  logScope: string
  fallbackError: string
  /** For tasks that only add pictures to a board: they may run beside others. */
  allowConcurrent?: boolean
  /** For the steps of a build: once it is stopped, nobody waits for them any more. */
  endsWithBuild?: boolean
  /** What a retry orders again when the task throws. */
  order?: FailedOrder | null
}

/** Starts the work and answers the brand at once; null when there is none. How the work ends shows in its status. */
export function launchBrandGeneration(id: string, task: BrandTask): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  const adds = task.allowConcurrent ?? false
  if (!adds) assertNoBrandGeneration(id)
  setBrandStatus(id, adds && brand.status === 'images_pending' ? 'images_pending' : 'generating')
  void runTask(id, brand.status, task)
  return getBrand(id)
}

async function runTask(id: string, before: BrandStatus, task: BrandTask): Promise<void> {
  const { run, logScope, fallbackError, order = null } = task
  const work = activeBrandGenerations.get(id) ?? { tasks: new Set(), before }
  activeBrandGenerations.set(id, work)
  work.tasks.add(task)
  let isLast = false
  try {
    await run()
  } catch (error) {
    const message = workErrorMessage(error, fallbackError, logScope)
    console.error(logScope, id, message)
    if (work.tasks.has(task)) await patientTransaction(() => failLaunchedBrandGeneration(id, message, order))
  } finally {
    isLast = endTask(id, work, task)
  }
  if (isLast) await patientTransaction(() => settleLeftBrand(id))
}

/** Answers whether nothing else is left. A build that was stopped has left the brand to what came after it. */
function endTask(id: string, work: RunningWork, task: BrandTask): boolean {
  const isLast = work.tasks.delete(task) && work.tasks.size === 0
  if (isLast) activeBrandGenerations.delete(id)
  return isLast
}

/** The steps of a stopped build hold nothing up, however long their models take. Other work on the brand does. */
export function leaveStoppedBuild(id: string): void {
  const work = activeBrandGenerations.get(id)
  for (const task of work?.tasks ?? []) if (work && task.endsWithBuild) endTask(id, work, task)
}

/** Tasks that finish at the same moment, such as when all wait for one answer, each take the other for the last one. */
function settleLeftBrand(id: string): void {
  const brand = getBrand(id)
  if (brand && isBrandBusy(brand)) settleBrand(id, { error: null })
}

export function isBrandGenerationActive(id: string): boolean {
  return activeBrandGenerations.has(id) || activeBrandLogoGenerations.has(id)
}

export function assertNoBrandGeneration(id: string): void {
  if (isBrandGenerationActive(id)) throw new Error(GENERATION_RUNNING)
}

/** A new board is on its way: pictures that were added now would be lost. */
export function boardBeingReplaced(id: string): boolean {
  const replacing = (activeBrandGenerations.get(id)?.tasks.size ?? 0) > (addingBrandGenerations.get(id) ?? 0)
  return replacing && getBrand(id)?.status !== 'images_pending'
}

/** Marks a task as one that only adds pictures to the board. */
export function addingToBoard(id: string, task: () => Promise<void>): () => Promise<void> {
  return async () => {
    countAdding(id, 1)
    try {
      await task()
    } finally {
      countAdding(id, -1)
    }
  }
}

function countAdding(id: string, by: 1 | -1): void {
  const left = (addingBrandGenerations.get(id) ?? 0) + by
  if (left > 0) addingBrandGenerations.set(id, left)
  else addingBrandGenerations.delete(id)
}

/**
 * For the end of a task: only the last one settles the brand. `error` says why none of the pictures came that the task
 * had ordered, `order` what a retry orders again.
 */
export function finalizeLaunchedBrandStatus(
  id: string,
  error: string | null = null,
  order: FailedOrder | null = null,
): void {
  settleBrand(id, { error, order, othersRun: !isLastTask(activeBrandGenerations.get(id)) })
}

function failLaunchedBrandGeneration(id: string, message: string, order: FailedOrder | null): void {
  const work = activeBrandGenerations.get(id)
  const othersRun = !isLastTask(work)
  if (othersRun) console.error('[brand-generate:concurrent]', id, message)
  settleBrand(id, { error: message, order, before: work?.before, othersRun })
}

function isLastTask(work: RunningWork | undefined): boolean {
  return (work?.tasks.size ?? 0) <= 1
}
