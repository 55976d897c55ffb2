import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { orderFailure, prependBrandMoodImages } from '../brand-board.ts'
import { choosePatternObjects } from '../brand-classification.ts'
import { moodboardBrandStyleLayer } from '../brand-essence.ts'
import { getBrand } from '../brand-store.ts'
import { requireApiKey } from '../generation/brand-balance.ts'
import { withPresentReferences } from '../generation/brand-brief.ts'
import { finalizeLaunchedBrandStatus, launchBrandGeneration } from '../generation/brand-tasks.ts'
import { runPanelJobs } from '../generation/image-panel.ts'
import { buildPatternJobs, packshotObjects } from '../generation/packshots.ts'
import { patternShotPlan } from '../generation/pattern-versions.ts'

/** Adds pictures of objects that carry the brand's kept patterns to its board. */
export function generateBrandPatternShots(id: string): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  if (patternShotPlan(brand).length === 0) throw failure('errors.pattern.keepOne')
  return launchBrandGeneration(id, {
    run: () => drawPackshots(brand),
    logScope: '[brand-build:pattern-shots]',
    fallbackError: 'Pattern packshots failed.',
  })
}

async function drawPackshots(brand: Brand): Promise<void> {
  requireApiKey()
  const { boardPlan } = brand
  const planned = boardPlan?.patternObjects ?? []
  const chosen = planned.length > 0 ? planned : await choosePatternObjects(brand)
  const jobs = await buildPatternJobs(
    await withPresentReferences(brand),
    packshotObjects(chosen, boardPlan?.classification?.world),
  )
  if (jobs.length === 0) throw failure('errors.pattern.packshots')
  const styleLayer = await moodboardBrandStyleLayer(brand, { preferBrandStyle: true })
  prependBrandMoodImages(brand.id, jobs)
  await runPanelJobs(brand, jobs, styleLayer)
  finalizeLaunchedBrandStatus(brand.id, orderFailure(brand.id, jobs))
}
