/*
 * Turns an order for mood board pictures into jobs that are ready to draw. A plan of slots comes
 * first, then the creative platform, then a direction from the desks that passes the prompt gate,
 * and last a model and aspect for each direction. The steps share one plan object, which is
 * changed along the way, and each step builds on the one before, so their order matters. Nothing
 * is drawn here.
 */
import { randomUUID } from 'node:crypto'
import { patientTransaction } from '#main/core/database/database.ts'
import { sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import { type BrandMedium, brandMedium } from '#shared/brands/brand-medium.ts'
import type { BoardPlan } from '#shared/brands/brand-plan.ts'
import type { ProductShot } from '#shared/brands/brands.ts'
import { planBoard } from '../board-planning.ts'
import { moodboardBrandStyleLayer } from '../brand-essence.ts'
import { requireBrand } from '../brand-store.ts'
import { setBrandBoardPlan } from '../brand-writers.ts'
import { buildUserPrompt, inspirationAttachments, withPresentReferences } from './brand-brief.ts'
import {
  allowedAspects,
  batchModels,
  type BrandImageModel,
  drawnBy,
  type PanelJob,
  slotAspect,
} from './brand-image-models.ts'
import { type BoardDirection, writeCreativePlatform } from './creative-platform.ts'
import { runDepartments } from './desks.ts'
import type { DepartmentDirection, DirectionRun } from './direction-run.ts'
import { buildPatternJobs, packshotObjects } from './packshots.ts'
import { gatePrompts } from './prompt-gate.ts'

export interface BatchOptions {
  brandId: string
  purpose: BoardPlan['purpose']
  slotCount: number
  request: string | null
  styleLayer: string
}

/**
 * Besides the jobs it carries the direction and the plan they came from. The jobs needn't match
 * the directions one to one: a direction without a model has no job, and a build adds pattern jobs
 * at the end.
 */
export interface PlannedBatch extends BoardDirection {
  plan: BoardPlan
  jobs: PanelJob[]
  directions: DepartmentDirection[]
  /** Goes with every picture of the batch. */
  renderingStyleLayer: string
}

/** From a plan to pictures that only need to be drawn. */
export async function writePlannedBatch(options: BatchOptions): Promise<PlannedBatch> {
  const { brandId, purpose, slotCount, request, styleLayer } = options
  const { plan, shots, facts } = await planBoard(brandId, purpose, slotCount, { request })
  // Only a build replaces the stored plan; other purposes work from theirs without saving it.
  if (purpose === 'build') await patientTransaction(() => setBrandBoardPlan(brandId, plan))
  // The brand is read after planning, and references whose files are gone are dropped before the
  // prompt and the attachments are made from it.
  const brief = await withPresentReferences(requireBrand(brandId))

  const medium = brandMedium(brief)
  const boardDirection = await writeCreativePlatform({
    brand: brief,
    plan,
    brandData: buildUserPrompt(brief, sanitizeBrandColors(brief.colors), true),
    styleLayer,
    medium,
    attachments: inspirationAttachments(brief),
    reuse: purpose !== 'build',
  })
  // The new direction overrides the stored one, so the style layer below is made from what was
  // just written. From there on that layer replaces the one in the options, which served only the
  // creative platform.
  const brand = { ...brief, ...boardDirection }
  const renderingStyleLayer = await moodboardBrandStyleLayer(brand)
  const run: DirectionRun = {
    brand,
    plan,
    facts,
    medium,
    ...boardDirection,
    styleLayer: renderingStyleLayer,
    shots,
    request: purpose === 'request' ? request : null,
  }
  const written = await gatePrompts(run, await runDepartments(run))
  // The desks and the gate have left their marks on its slots.
  if (purpose === 'build') await patientTransaction(() => setBrandBoardPlan(brandId, plan))

  // The logo file is checked as well, since withPresentReferences clears its name when the picture
  // is gone.
  const directions = plan.wantsLogo && brand.logoFileName ? written.map(withWantedLogo) : written
  const jobs = buildPanelJobs(directions, medium, shots)
  if (purpose === 'build') {
    const objects = packshotObjects(plan.patternObjects, plan.classification?.world)
    jobs.push(...(await buildPatternJobs(brand, objects)))
  }
  return { ...boardDirection, plan, jobs, directions, renderingStyleLayer }
}

/** The user asked for the logo: it goes wherever it may. */
function withWantedLogo(direction: DepartmentDirection): DepartmentDirection {
  // Copies the direction instead of changing it; a slot that forbids the logo keeps the desk's own
  // choice.
  return direction.slot.useLogoAllowed ? { ...direction, useLogo: true } : direction
}

export function buildPanelJobs(
  directions: readonly DepartmentDirection[],
  medium: BrandMedium,
  shots: readonly ProductShot[],
): PanelJob[] {
  const models = batchModels(medium.mode, directions.length)
  const allowed = allowedAspects(models)
  return directions.flatMap((direction, index) => {
    // Models are paired with directions by position. With six directions and five models, the
    // sixth direction yields no job.
    const model = models[index]
    return model ? [panelJob(direction, model, allowed, shots)] : []
  })
}

function panelJob(
  { slot, title, prompt, type, useLogo, kind, product }: DepartmentDirection,
  model: BrandImageModel,
  allowed: readonly string[],
  shots: readonly ProductShot[],
): PanelJob {
  // Products are counted from 1: product 1 takes shots[0], while 0 or a number past the end finds
  // no shot, and the job then has no productFileName.
  const shot = shots[product - 1]
  return {
    ...drawnBy(model, slotAspect(slot.slot, allowed)),
    id: randomUUID(),
    title,
    prompt,
    kind,
    useLogo,
    hero: slot.hero,
    department: slot.department,
    type,
    slot: slot.slot,
    ...(shot && { productFileName: shot.fileName }),
  }
}
