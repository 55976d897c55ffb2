import { forgetOrder, rememberOrder } from '#main/spending/account/recent-orders.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { orderFailure } from '../brand-board.ts'
import {
  addingToBoard,
  boardBeingReplaced,
  type BrandTask,
  finalizeLaunchedBrandStatus,
  launchBrandGeneration,
} from './brand-tasks.ts'

/** Pictures that come while a new board is being planned would go down with the old one. */
export function assertBoardStays(brandId: string): void {
  if (boardBeingReplaced(brandId)) throw failure('errors.board.waitForNew')
}

interface BoardAddition extends Pick<BrandTask, 'logScope' | 'fallbackError'> {
  fingerprint: string
  /** Answers the pictures that were to be drawn. */
  draw: () => Promise<readonly MoodImage[]>
}

/** Adds pictures to the board in the background, whatever else is being drawn for the brand. */
export function launchBoardAddition(
  brandId: string,
  { fingerprint, draw, ...task }: BoardAddition,
): Brand | null {
  // The same order once more is a double click, unless it has failed.
  rememberOrder(fingerprint, [])
  const run = async () => {
    try {
      const error = orderFailure(brandId, await draw())
      if (error) forgetOrder(fingerprint)
      finalizeLaunchedBrandStatus(brandId, error)
    } catch (error) {
      forgetOrder(fingerprint)
      throw error
    }
  }
  return launchBrandGeneration(brandId, { ...task, run: addingToBoard(brandId, run), allowConcurrent: true })
}
