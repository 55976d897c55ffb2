import { errorMessage } from '#main/core/channel-errors.ts'
import { type Brand, BUSY_STATUSES } from '#shared/brands/brands.ts'
import { finalizeBrandStatus, setBrandStatus } from '../brand-status.ts'
import { getBrand } from '../brand-store.ts'

export const GENERATION_RUNNING = 'Brand generation is already in progress.'

/** How many tasks run for a brand, and how many of them only add pictures to its board. */
const activeBrandGenerations = new Map<string, number>()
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
  void runTask(id, task)
  return getBrand(id)
}

async function runTask(id: string, { run, logScope, fallbackError }: BrandTask): Promise<void> {
  change(activeBrandGenerations, id, 1)
  try {
    await run()
  } catch (error) {
    const message = errorMessage(error, fallbackError, logScope)
    console.error(logScope, id, message)
    failLaunchedBrandGeneration(id, message)
  } finally {
    change(activeBrandGenerations, id, -1)
  }
  settleLeftBrand(id)
}

/** Tasks that finish at the same moment, such as when all wait for one answer, each take the other for the last one. */
function settleLeftBrand(id: string): void {
  const brand = getBrand(id)
  const isLeft = brand && count(activeBrandGenerations, id) === 0 && BUSY_STATUSES.includes(brand.status)
  if (isLeft) finalizeBrandStatus(id)
}

export function isBrandGenerationActive(id: string): boolean {
  return count(activeBrandGenerations, id) > 0 || activeBrandLogoGenerations.has(id)
}

export function assertNoBrandGeneration(id: string): void {
  if (isBrandGenerationActive(id)) throw new Error(GENERATION_RUNNING)
}

/** A new board is on its way: pictures that were added now would be lost. */
export function boardBeingReplaced(id: string): boolean {
  const replacing = count(activeBrandGenerations, id) > count(addingBrandGenerations, id)
  return replacing && getBrand(id)?.status !== 'images_pending'
}

/** Marks a task as one that only adds pictures to the board. */
export function addingToBoard(id: string, task: () => Promise<void>): () => Promise<void> {
  return async () => {
    change(addingBrandGenerations, id, 1)
    try {
      await task()
    } finally {
      change(addingBrandGenerations, id, -1)
    }
  }
}

/** For the end of a task: only the last one settles the brand. */
export function finalizeLaunchedBrandStatus(id: string): void {
  if (isLastTask(id)) finalizeBrandStatus(id)
}

export function failLaunchedBrandGeneration(id: string, message: string): void {
  if (isLastTask(id)) return setBrandStatus(id, 'error', message)
  console.error('[brand-generate:concurrent]', id, message)
  const drawing = getBrand(id)?.moodImages?.some((image) => image.status === 'processing')
  setBrandStatus(id, drawing ? 'images_pending' : 'generating')
}

function isLastTask(id: string): boolean {
  return count(activeBrandGenerations, id) <= 1
}

function count(tasks: ReadonlyMap<string, number>, id: string): number {
  return tasks.get(id) ?? 0
}

function change(tasks: Map<string, number>, id: string, by: 1 | -1): void {
  const left = count(tasks, id) + by
  if (left > 0) tasks.set(id, left)
  else tasks.delete(id)
}
