import { errorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { type Brand, type BrandStatus, BUSY_STATUSES } from '#shared/brands/brands.ts'
import { setBrandStatus, settleBrand } from '../brand-status.ts'
import { getBrand } from '../brand-store.ts'

export const GENERATION_RUNNING = 'Brand generation is already in progress.'

interface RunningWork {
  tasks: number
  /** What the brand was when the first of them was ordered. */
  before: BrandStatus
  /** Why nothing came of the task that ended last; null when it went well. */
  error: string | null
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
}

/** Starts the work and answers the brand at once; null when there is none. How the work ends shows in its status. */
export function launchBrandGeneration(id: string, task: BrandTask): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  const adds = task.allowConcurrent ?? false
  if (!adds) assertNoBrandGeneration(id)
  if (!(adds && brand.status === 'images_pending')) setBrandStatus(id, 'generating')
  void runTask(id, brand.status, task)
  return getBrand(id)
}

async function runTask(
  id: string,
  before: BrandStatus,
  { run, logScope, fallbackError }: BrandTask,
): Promise<void> {
  const work = activeBrandGenerations.get(id) ?? { tasks: 0, before, error: null }
  activeBrandGenerations.set(id, work)
  work.tasks += 1
  try {
    await run()
  } catch (error) {
    const message = errorMessage(error, fallbackError, logScope)
    console.error(logScope, id, message)
    await patientTransaction(() => failLaunchedBrandGeneration(id, message))
  } finally {
    work.tasks -= 1
    if (work.tasks === 0) activeBrandGenerations.delete(id)
  }
  if (work.tasks === 0) await patientTransaction(() => settleLeftBrand(id, work))
}

/** Tasks that finish at the same moment, such as when all wait for one answer, each take the other for the last one. */
function settleLeftBrand(id: string, { error }: RunningWork): void {
  const brand = getBrand(id)
  if (brand && BUSY_STATUSES.includes(brand.status)) settleBrand(id, { error })
}

export function isBrandGenerationActive(id: string): boolean {
  return activeBrandGenerations.has(id) || activeBrandLogoGenerations.has(id)
}

export function assertNoBrandGeneration(id: string): void {
  if (isBrandGenerationActive(id)) throw new Error(GENERATION_RUNNING)
}

/** A new board is on its way: pictures that were added now would be lost. */
export function boardBeingReplaced(id: string): boolean {
  const replacing = (activeBrandGenerations.get(id)?.tasks ?? 0) > (addingBrandGenerations.get(id) ?? 0)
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
 * had ordered.
 */
export function finalizeLaunchedBrandStatus(id: string, error: string | null = null): void {
  const work = activeBrandGenerations.get(id)
  if (work) work.error = error
  if (isLastTask(work)) settleBrand(id, { error })
}

export function failLaunchedBrandGeneration(id: string, message: string): void {
  const work = activeBrandGenerations.get(id)
  if (work) work.error = message
  const othersRun = !isLastTask(work)
  if (othersRun) console.error('[brand-generate:concurrent]', id, message)
  settleBrand(id, { error: message, before: work?.before, othersRun })
}

function isLastTask(work: RunningWork | undefined): boolean {
  return (work?.tasks ?? 0) <= 1
}
