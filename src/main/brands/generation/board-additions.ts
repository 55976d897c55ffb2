import type { Brand } from '#shared/brands/brands.ts'
import { addingToBoard, boardBeingReplaced, type BrandTask, launchBrandGeneration } from './brand-tasks.ts'

/** Pictures that come while a new board is being planned would go down with the old one. */
export function assertBoardStays(brandId: string): void {
  if (boardBeingReplaced(brandId)) throw new Error('Wait for the new board to appear.')
}

/** Adds pictures to the board in the background, whatever else is being drawn for the brand. */
export function launchBoardAddition(brandId: string, task: BrandTask): Brand | null {
  return launchBrandGeneration(brandId, {
    ...task,
    run: addingToBoard(brandId, task.run),
    allowConcurrent: true,
  })
}
