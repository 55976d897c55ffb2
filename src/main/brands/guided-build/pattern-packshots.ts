/*
 * Draws objects that carry a brand's patterns for its mood board. The exported function makes sure
 * that there is a pattern to show, then hands the drawing to launchBrandGeneration. The drawing
 * picks objects, turns them into jobs, puts these on the board, runs them and settles the brand's
 * status from how they went.
 */
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { orderFailure, prependBrandMoodImages } from '../brand-board.ts'
import { choosePatternObjects } from '../brand-classification.ts'
import { moodboardBrandStyleLayer } from '../brand-essence.ts'
import { getBrand } from '../brand-store.ts'
import { requireBrandKey } from '../generation/brand-balance.ts'
import { withPresentReferences } from '../generation/brand-brief.ts'
import { finalizeLaunchedBrandStatus, launchBrandGeneration } from '../generation/brand-tasks.ts'
import { runPanelJobs } from '../generation/image-panel.ts'
import { buildPatternJobs, packshotObjects } from '../generation/packshots.ts'
import { patternShotPlan } from '../generation/pattern-versions.ts'

/** Adds pictures of objects that carry the given patterns, or those that the brand has kept, to its board. */
export function generateBrandPatternShots(id: string, patternIds?: string[]): Brand | null {
  const stored = getBrand(id)
  if (!stored) return null
  // Given ids replace the selection in this copy only; the stored one stays as it is.
  const brand = patternIds ? { ...stored, patternSelection: patternIds } : stored
  const shown = patternShotPlan(brand)
  if (shown.length === 0) throw failure('errors.pattern.keepOne')
  // The order names a pattern once even if the plan lists it twice: a, a, b becomes a, b.
  return launchBrandGeneration(id, {
    run: () => drawPackshots(brand),
    logScope: '[brand-build:pattern-shots]',
    fallbackError: 'Pattern packshots failed.',
    order: { kind: 'packshots', patternIds: [...new Set(shown.map((pattern) => pattern.id))] },
  })
}

async function drawPackshots(brand: Brand): Promise<void> {
  requireBrandKey()
  const { boardPlan } = brand
  const planned = boardPlan?.patternObjects ?? []
  const chosen = planned.length > 0 ? planned : await choosePatternObjects(brand)
  const jobs = await buildPatternJobs(
    await withPresentReferences(brand),
    packshotObjects(chosen, boardPlan?.classification?.world),
  )
  if (jobs.length === 0) throw failure('errors.pattern.packshots')
  const styleLayer = await moodboardBrandStyleLayer(brand, { preferBrandStyle: true })
  // Comes after the steps that can still throw, so that a failure in one of them leaves no entries
  // of these jobs on the board.
  prependBrandMoodImages(brand.id, jobs)
  await runPanelJobs(brand, jobs, styleLayer)
  finalizeLaunchedBrandStatus(brand.id, orderFailure(brand.id, jobs))
}
