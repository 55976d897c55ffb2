/*
 * Attaches files to a brand on behalf of the assistant. The request is checked in full before
 * anything is stored, then the files are saved one after the other, and the names of those that
 * worked go into one patch of the brand. Saving takes time, so the patch is built from the brand
 * as it is afterwards, not as it was at the start. The answer tells apart what was attached, what
 * the brand didn't keep and what failed.
 */
import { computeBrandCompleteness } from '#main/brands/brand-completeness.ts'
import { updateBrand } from '#main/brands/brand-store.ts'
import { offerAttachedLogo } from '#main/brands/guided-build/logo-review.ts'
import { mediaFileSizes } from '#main/media/media-files.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { MAX_BRAND_REFERENCES } from '#shared/control/brand-discovery.ts'
import { isRecord } from '#shared/records.ts'
import { type AttachmentKind, type LogoVariantKind, saveBrandAttachment } from './agent-files.ts'
import { answeringBody, type Fields, orRefuse, Refusal, str3 } from './answers.ts'
import { requireBrand, requireBrandId } from './brand-routes.ts'
import { openBrandInApp } from './window-follows.ts'

const KINDS: readonly AttachmentKind[] = ['logo', 'reference', 'product']
const VARIANTS: readonly LogoVariantKind[] = ['negative', 'mono']
/** Models take large images slowly, and the user may want to know. */
const LARGE_FILE_BYTES = 5_000_000

interface SavedFile {
  fileName: string
  logoSvgFileName: string | null
}

/** Gives a brand its logo, a version of it, references or photos of products. */
export const routeBrandMedia = answeringBody(async (body) => {
  const { brand, kind, variant, files } = readRequest(body)
  const saved: SavedFile[] = []
  const failures: string[] = []
  // A file that fails doesn't stop the others: its error is collected and handed back beside the
  // names that were saved.
  for (const file of files) {
    const result = await saveBrandAttachment(file, kind, variant)
    if (result.ok) saved.push(result)
    else failures.push(result.error)
  }
  // Without a single saved file there is nothing to patch, so the collected errors become the
  // refusal.
  const [first] = saved
  if (!first) throw new Refusal(400, failures.join(' ') || 'Nothing could be saved.')
  // The user may have changed the brand while the files were stored.
  const current = requireBrand(brand.id)
  if (variant && current.logoSvgFileName !== brand.logoSvgFileName) {
    throw new Refusal(409, 'The logo changed while the file was saved. Attach the version again.')
  }
  const names = saved.map(({ fileName }) => fileName)
  const patch = brandPatch(current, kind, variant, first, names)
  const updated = await orRefuse('Failed to attach the files.', () => updateBrand(brand.id, patch))
  if (!updated) throw new Refusal(404, 'Brand not found.')
  // Only a new main logo that also has an SVG is offered for review. Versions of it and logos
  // without an SVG skip this.
  if (kind === 'logo' && !variant && first.logoSvgFileName) {
    offerAttachedLogo(brand.id, first.fileName, first.logoSvgFileName)
  }
  // The updated brand may hold fewer names than were sent, so what it really kept is compared with
  // what was saved. A logo takes a single file, which leaves nothing to drop.
  const dropped = kind === 'logo' ? [] : names.filter((name) => !namesIn(updated, kind).includes(name))
  openBrandInApp(brand.id, kind === 'reference' ? 'brief' : 'visual')
  return {
    brand: requireBrand(brand.id),
    attached: names.filter((name) => !dropped.includes(name)),
    dropped,
    failures,
    large: await largeFiles(names),
    completeness: computeBrandCompleteness(brand.id),
  }
})

function readRequest(body: Fields) {
  const id = requireBrandId(body)
  const kind = KINDS.find((known) => known === str3(body, 'kind'))
  if (!kind) throw new Refusal(400, "kind must be 'logo', 'reference' or 'product'.")
  const brand = requireBrand(id)
  // Entries that aren't objects are left out here, so a list of plain strings is refused as empty.
  const files = Array.isArray(body['files']) ? body['files'].filter(isRecord) : []
  if (files.length === 0) throw new Refusal(400, 'files must be a non-empty array of objects.')
  if (kind === 'logo' && files.length > 1) {
    throw new Refusal(400, 'A brand has one logo — pass a single file.')
  }
  const wanted = str3(body, 'variant')
  const variant = kind === 'logo' ? (VARIANTS.find((known) => known === wanted) ?? null) : null
  if (variant && !brand.logoSvgFileName) {
    throw new Refusal(400, 'Attach the logo itself before another version of it.')
  }
  // The limit counts the files of this one request, not those the brand already has.
  if (files.length > MAX_BRAND_REFERENCES) {
    throw new Refusal(400, `At most ${MAX_BRAND_REFERENCES} images at a time.`)
  }
  return { brand, kind, variant, files }
}

function brandPatch(
  brand: Brand,
  kind: AttachmentKind,
  variant: LogoVariantKind | null,
  first: SavedFile,
  names: string[],
) {
  // Spreading the current versions keeps the other one: adding 'mono' leaves 'negative' in place.
  if (variant) return { logoVariants: { ...brand.logoVariants, [variant]: first.fileName } }
  // Both names are set together, so a logo without an SVG also clears the SVG name of the logo
  // before it.
  if (kind === 'logo') return { logoFileName: first.fileName, logoSvgFileName: first.logoSvgFileName }
  // New names go behind the existing ones, because the patch replaces the whole list.
  const all = [...namesIn(brand, kind), ...names]
  return kind === 'product' ? { productFileNames: all } : { referenceFileNames: all }
}

function namesIn(brand: Brand, kind: 'product' | 'reference'): string[] {
  return kind === 'product' ? brand.productShots.map(({ fileName }) => fileName) : brand.referenceFileNames
}

async function largeFiles(names: string[]): Promise<{ fileName: string; megabytes: number }[]> {
  const sizes = await mediaFileSizes(names.filter((name) => !/\.svg$/i.test(name)))
  // Sizes are rounded to a tenth of a megabyte: 7,340,000 bytes give 73.4, rounded to 73, so 7.3.
  // A file of exactly 5,000,000 bytes isn't listed.
  return Object.entries(sizes)
    .filter(([, size]) => size > LARGE_FILE_BYTES)
    .map(([fileName, size]) => ({ fileName, megabytes: Math.round(size / 100_000) / 10 }))
}
