import {
  type BrandSnapshot,
  getBrandSnapshot,
  insertBrandFromSnapshot,
} from '#main/brands/brand-snapshots.ts'
import { BRAND_NOT_FOUND } from '#main/brands/brand-store.ts'
import { inTransaction } from '#main/core/database/database.ts'
import { errorMessage } from '#main/shell/channel-errors.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import { MAX_PACK_FILES, readPackArchive, zipPack } from './pack-archive.ts'
import {
  type PackBuildResult,
  type PackImportResult,
  type PackManifest,
  readPackManifest,
} from './pack-manifest.ts'
import {
  cleanupPackMedia,
  collectPackMedia,
  mediaKey,
  packImports,
  type PackFiles,
  planPackMedia,
  slugify,
  validatePackFiles,
  validatePackMedia,
  writePackMedia,
} from './pack-media.ts'

export const BRAND_PACK_FORMAT = 'corvane.brand-pack'
/** From the third on, every file has its size and its digest. */
export const BRAND_PACK_VERSION = 3
/** Of a brand without its social posts. */
const MAX_BRAND_FILES = 80

export async function buildBrandPack(id: string, appVersion: string): Promise<PackBuildResult> {
  try {
    const snapshot = getBrandSnapshot(id)
    if (!snapshot) throw new Error(BRAND_NOT_FOUND)
    if (snapshot.status !== 'done') {
      throw new Error('Only a finished brand can be exported. Wait for generation to complete.')
    }
    const { files, payload, missing } = await collectPackMedia(brandMediaNames(snapshot))
    if (files.length > MAX_BRAND_FILES) throw new Error('The pack contains too many files.')
    const manifest: PackManifest & { brand: object } = {
      format: BRAND_PACK_FORMAT,
      version: BRAND_PACK_VERSION,
      appVersion,
      exportedAt: Date.now(),
      brand: withoutMissingFiles(snapshot, missing),
      files,
    }
    return {
      ok: true,
      data: zipPack(manifest, payload),
      fileName: `${slugify(snapshot.name)}-brand.zip`,
      missingFiles: [...missing],
    }
  } catch (error) {
    return { ok: false, error: errorMessage(error, 'Could not build the brand pack.') }
  }
}

/** All of it or nothing: neither the brand nor a single file stays when something fails. */
export function importBrandPack(archive: Buffer): Promise<PackImportResult<{ brand: Brand }>> {
  return packImports.run(() => importBrand(archive))
}

async function importBrand(archive: Buffer): Promise<PackImportResult<{ brand: Brand }>> {
  const writtenFiles: string[] = []
  try {
    const { snapshot, files } = await readBrandPack(archive)
    const plan = await planPackMedia(brandMediaNames(snapshot), files)
    await writePackMedia(plan, writtenFiles)
    const arriving = renameBrandFiles(snapshot, (name) => plan.remap.get(name))
    const brand = inTransaction(() => insertBrandFromSnapshot(arriving, { nameSuffix: '(imported)' }))
    return { ok: true, brand, writtenFiles }
  } catch (error) {
    await cleanupPackMedia(writtenFiles)
    return { ok: false, error: errorMessage(error, 'Could not import the brand pack.') }
  }
}

/** Checks the whole pack before anything of it is used. */
async function readBrandPack(
  archive: Buffer,
): Promise<{ snapshot: Record<string, unknown>; files: PackFiles }> {
  const entries = await readPackArchive(archive)
  const manifest = readPackManifest(entries, { format: BRAND_PACK_FORMAT, kind: 'brand' })
  const { version, brand: snapshot } = manifest
  if (!Number.isInteger(version) || Number(version) < 1 || Number(version) > BRAND_PACK_VERSION) {
    throw new Error('This pack was made by a newer version of the app.')
  }
  if (!isRecord(snapshot) || !trimmedText(snapshot['name'])) {
    throw new Error('The pack does not contain a brand.')
  }
  // Social posts may travel with their brand. They have no place here yet, but their pictures are in the list.
  const maxFiles = Object.hasOwn(manifest, 'social') ? MAX_PACK_FILES : MAX_BRAND_FILES
  const files = validatePackFiles(manifest['files'], entries, maxFiles, version === BRAND_PACK_VERSION)
  const absent = brandMediaNames(snapshot).filter((name) => !files.has(name))
  if (absent.length > 0) throw new Error(`The pack is incomplete — missing ${absent.join(', ')}.`)
  await validatePackMedia(files)
  return { snapshot, files }
}

/** Names without a new one are lost, and with them whatever is nothing without its file. */
type Rename = (name: string) => string | undefined

/** The media files of a brand, once each. */
export function brandMediaNames(brand: object): string[] {
  const names = new Set<string>()
  renameBrandFiles(brand, (name) => {
    names.add(name)
    return name
  })
  return [...names]
}

/** The one place that knows where a travelling brand names files. It may hold anything there. */
function renameBrandFiles(brand: object, newName: Rename): Record<string, unknown> {
  const given: Record<string, unknown> = { ...brand }
  const rename = (value: unknown): string | null => {
    const name = mediaKey(value)
    return (name && newName(name)) || null
  }
  return {
    ...given,
    logoFileName: rename(given['logoFileName']),
    logoSvgFileName: rename(given['logoSvgFileName']),
    logoVariants: renameLogoVariants(given['logoVariants'], rename),
    referenceFileNames: list(given['referenceFileNames'])
      .map(rename)
      .filter((name) => name !== null),
    productShots: list(given['productShots'])
      .filter(isRecord)
      .map((shot) => ({ ...shot, fileName: rename(shot['fileName']) }))
      .filter(({ fileName }) => fileName !== null),
    moodImages: list(given['moodImages'])
      .filter(isRecord)
      .map((image) => ({
        ...image,
        fileName: rename(image['fileName']),
        productFileName: rename(image['productFileName']) ?? undefined,
        patternReferenceFileName: rename(image['patternReferenceFileName']) ?? undefined,
      })),
  }
}

function renameLogoVariants(variants: unknown, rename: (value: unknown) => string | null): object {
  const { negative, mono, colored, names } = isRecord(variants) ? variants : {}
  const labels = isRecord(names) ? names : {}
  const kept = { negative: rename(negative), mono: rename(mono) }
  const files = list(colored).flatMap((file) => {
    const name = rename(file)
    return name ? [{ name, label: labels[mediaKey(file)] }] : []
  })
  return {
    ...kept,
    colored: files.map(({ name }) => name),
    names: Object.fromEntries(files.map(({ name, label }) => [name, label])),
  }
}

/** What the brand still says about files that are gone. A picture of its board keeps its place. */
export function withoutMissingFiles(snapshot: BrandSnapshot, missing: ReadonlySet<string>): object {
  if (missing.size === 0) return snapshot
  const moodImages = snapshot.moodImages?.map((image) =>
    missing.has(mediaKey(image.fileName))
      ? { ...image, status: 'failed', error: 'Image file was missing at export.' }
      : image,
  )
  return renameBrandFiles({ ...snapshot, moodImages }, (name) => (missing.has(name) ? undefined : name))
}

function list(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}
