/*
 * Plans the packshots that show a brand's patterns on objects, and writes their prompts. Each
 * pattern of the shot plan is paired with an object, gets a reference file and becomes a job; the
 * jobs are returned, not sent. A job keeps the ids of its pattern and object, from which the
 * reference can be drawn again later if its file is missing or was never made.
 */
import { randomUUID } from 'node:crypto'
import { mediaFileExists } from '#main/media/media-folder.ts'
import { brandPaper } from '#shared/brands/brand-colors.ts'
import { namingLanguage } from '#shared/brands/brand-text.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import {
  fallbackPatternObjects,
  patternObject,
  type PatternObject,
} from '#shared/brands/patterns/pattern-objects.ts'
import { type BrandPattern, PATTERN_MM_PER_UNIT } from '#shared/brands/patterns/pattern-recipes.ts'
import { getBrand } from '../brand-store.ts'
import { brandImageModels, drawnBy, type PanelJob } from './brand-image-models.ts'
import { patternReferenceFile } from './pattern-references.ts'
import { patternShotPlan } from './pattern-versions.ts'

/** Two different objects that shall carry the brand's patterns. */
export function packshotObjects(
  chosen: readonly string[] | null | undefined,
  world: string | null | undefined,
): [PatternObject, PatternObject] {
  const fallback = fallbackPatternObjects(world)
  const known = (chosen ?? []).map((id) => patternObject(id)).filter((object) => object !== null)
  const [first = fallback[0]] = known
  // Both the chosen objects and the fallbacks are searched for one that differs from the first.
  // With B chosen and A, B as fallbacks, the pair is B, A; with A chosen twice, it is A, B.
  const second = [...known, ...fallback].find((object) => object !== first)
  return [first, second ?? fallback[1]]
}

/** None when the brand kept no pattern. */
export async function buildPatternJobs(brand: Brand, objects: readonly PatternObject[]): Promise<PanelJob[]> {
  return Promise.all(
    patternShotPlan(brand).flatMap((pattern, index) => {
      // With two objects, a third pattern (index 2) finds none of its own and takes the first
      // again. An empty list of objects yields no jobs.
      const object = objects[index] ?? objects[0]
      return object ? [preparePackshot(brand, pattern, object)] : []
    }),
  )
}

async function preparePackshot(
  brand: Brand,
  pattern: BrandPattern,
  object: PatternObject,
): Promise<PanelJob> {
  // The failure is caught for each packshot, because a single rejection would make Promise.all
  // reject the whole set of jobs.
  const reference = await patternReferenceFile(pattern, object).catch((error: unknown) => {
    // It is tried again when the picture's turn comes.
    console.error('[brand-patterns] reference:', error)
    return null
  })
  const [model] = brandImageModels()
  const useLogo = brand.logoFileName !== null
  // The fields below win over fields of the same name from here. At the end, spreading a null
  // reference adds nothing, so such a job simply lacks the file name. The same logo flag steers
  // the prompt and is kept on the job, which keeps the two in step.
  return {
    ...drawnBy(model, '1:1'),
    id: randomUUID(),
    title: `${pattern.name} · ${object.name[namingLanguage(brand.language)]}`,
    prompt: packshotPrompt(brand, pattern, object, useLogo),
    kind: 'applied',
    useLogo,
    purpose: 'pattern',
    patternId: pattern.id,
    objectId: object.id,
    ...(reference && { patternReferenceFileName: reference }),
  }
}

export function packshotPrompt(
  brand: Pick<Brand, 'colors'>,
  { recipe }: Pick<BrandPattern, 'recipe'>,
  { description, shot, surface }: PatternObject,
  withLogo: boolean,
): string {
  // Rounds to whole millimetres first, then divides, which leaves one decimal: 23.4 mm becomes 23
  // and reads as 2.3 cm. The surface, held in millimetres, is rounded to whole centimetres
  // instead, so 297 reads as 30.
  const motifCm = Math.round(recipe.size * PATTERN_MM_PER_UNIT) / 10
  return [
    `A minimal studio packshot in the style of a clean product mock-up: ${description}; ${shot}.`,
    `The object carries the brand's own repeat pattern from the pattern reference at its real scale: the printed surface is about ${Math.round(surface.w / 10)} × ${Math.round(surface.h / 10)} cm and each motif about ${motifCm} cm, so the repeat shows as often as it would in print.`,
    `What is described is the one subject, in as many pieces and in the position that the description gives it, before a seamless backdrop in a calm tone close to ${brandPaper(brand.colors ?? [])}, in soft diffused light with a gentle shadow: nothing else beside it, no hands, no people, no added text, whatever the brand style below says about light and people.`,
    withLogo
      ? "The brand's logo appears once and small, where a real product would carry it: on a label, a tag, a lid or in a corner."
      : 'There is no logo and no lettering anywhere.',
    "The pattern in use is the subject: crisp, readable and filling the object's surface.",
  ].join(' ')
}

/** The file with the packshot's pattern, drawn again when it is gone. Null when the brand no longer has the pattern. */
export async function ensurePatternReference(brandId: string, image: MoodImage): Promise<string | null> {
  const { patternReferenceFileName, patternId, objectId } = image
  // A stored name alone is not enough, since the file behind it may be gone.
  if (patternReferenceFileName && (await mediaFileExists(patternReferenceFileName))) {
    return patternReferenceFileName
  }
  const brand = getBrand(brandId)
  const pattern = brand?.patterns.find(({ id }) => id === patternId)
  if (!pattern) return null
  const [fallback] = fallbackPatternObjects(brand?.boardPlan?.classification?.world)
  return patternReferenceFile(pattern, patternObject(objectId) ?? fallback)
}
