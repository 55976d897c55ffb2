/*
 * Packs a finished brand with its media files, and its posts if asked, into a zip, and turns such
 * a zip into a new brand. On the way out, a snapshot yields the file names, the names yield the
 * files, and names without a file are cut from the manifest. On the way in, the whole archive is
 * read and checked first; only then do the brand and, after it, its posts go in under new file
 * names. Collecting, renaming and dropping names all run through the same walk over the brand's
 * fields.
 */
import {
  type BrandSnapshot,
  getBrandSnapshot,
  insertBrandFromSnapshot,
} from '#main/brands/brand-snapshots.ts'
import { BRAND_NOT_FOUND, requireBrand } from '#main/brands/brand-store.ts'
import { insertLegacyPostCreation } from '#main/social/legacy-posts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'
import { slugify } from '#shared/slugify.ts'
import { remapSocialTemplateFiles, socialTemplateFileNames } from '#shared/social/social-pictures.ts'
import { socialRadiusToShorterSide } from '#shared/social/social-radius.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { MAX_PACK_FILES, readPackArchive, zipPack } from './pack-archive.ts'
import { importPack, type Rename } from './pack-import.ts'
import {
  type PackBuildResult,
  type PackImportResult,
  type PackManifest,
  readPackManifest,
} from './pack-manifest.ts'
import {
  collectPackMedia,
  mediaKey,
  type PackFiles,
  validatePackFiles,
  validatePackMedia,
} from './pack-media.ts'
import {
  type PortableSocial,
  portableSocialFileNames,
  remapPortableSocial,
  validatePortableSocial,
  validatePortableSocialMedia,
} from './portable-social.ts'
import { buildBrandSocial, insertPortableSocial } from './social-transfer.ts'
import { packFailure } from './unfit-post.ts'

export const BRAND_PACK_FORMAT = 'corvane.brand-pack'
/** From the third on, every file has its size and its digest. */
export const BRAND_PACK_VERSION = 3
/** From here on, posts measure their corners by the shorter side. */
const BRAND_PACK_RADIUS_UNIT_VERSION = 2
/** Of a pack without a section for posts. */
const MAX_BRAND_FILES = 80
/**
 * Its mere presence in the manifest counts: readBrandPack then allows MAX_PACK_FILES instead of
 * MAX_BRAND_FILES.
 */
const NO_POSTS: PortableSocial = { posts: [], folders: [], customFormats: [] }

/** `mayBeLarge` gives a brand with many files an empty section for posts: packs with one have room for them. */
export async function buildBrandPack(
  id: string,
  appVersion: string,
  { includePosts = false, mayBeLarge = false }: { includePosts?: boolean; mayBeLarge?: boolean } = {},
): Promise<PackBuildResult<{ skippedPosts: string[] }>> {
  // Whatever throws in here reaches the caller as the result of packFailure, not as a rejection.
  try {
    const snapshot = getBrandSnapshot(id)
    if (!snapshot) throw new Error(BRAND_NOT_FOUND)
    if (snapshot.status !== 'done') {
      throw failure('errors.pack.brandUnfinished')
    }
    // Null means that the manifest gets no section for posts at all, which differs from a section
    // without posts.
    const { social: posts, skippedPosts } = includePosts
      ? buildBrandSocial(id)
      : { social: null, skippedPosts: [] }
    const names = [...brandMediaNames(snapshot), ...(posts ? portableSocialFileNames(posts) : [])]
    const { files, payload, missing } = await collectPackMedia(names)
    // Only files that were really collected count. Without posts, 80 files fit; with 81 the pack
    // either gets the empty section or is refused here, since the import would hold it to 80.
    const needsRoom = !posts && files.length > MAX_BRAND_FILES
    if (needsRoom && !mayBeLarge) throw failure('errors.pack.tooManyFiles')
    const social = needsRoom ? NO_POSTS : posts
    // Names in `missing` are taken out of brand and posts alike, because the import refuses a
    // brand that names a file the pack lacks. A null `social` spreads to nothing, so the key
    // itself is absent.
    const manifest: PackManifest & { brand: object; social?: PortableSocial } = {
      format: BRAND_PACK_FORMAT,
      version: BRAND_PACK_VERSION,
      appVersion,
      exportedAt: Date.now(),
      brand: withoutMissingFiles(snapshot, missing),
      files,
      ...(social && {
        social: remapPortableSocial(social, (name) => (missing.has(name) ? undefined : name)),
      }),
    }
    return {
      ok: true,
      data: zipPack(manifest, payload),
      fileName: `${slugify(snapshot.name)}-brand.zip`,
      missingFiles: [...missing],
      skippedPosts,
    }
  } catch (error) {
    return packFailure(error, 'Could not build the brand pack.')
  }
}

/** With all its posts and files. */
export function importBrandPack(archive: Buffer): Promise<PackImportResult<{ brand: Brand }>> {
  // All waiting happens in `read`. `insert` is synchronous, so nothing else runs between the brand
  // and its posts.
  return importPack({
    read: () => readBrandPack(archive),
    insert: (arriving, newName) => ({ brand: insertBrand(arriving, newName) }),
    fallbackError: 'Could not import the brand pack.',
  })
}

interface ArrivingBrand {
  /**
   * Checked only for being a record with a name and for having its files in the pack. Other fields
   * may hold any value.
   */
  snapshot: Record<string, unknown>
  /** Of packs from when posts were a part of their brand. */
  legacyPosts: SocialTemplate[]
  social: PortableSocial | null
}

function insertBrand({ snapshot, legacyPosts, social }: ArrivingBrand, newName: Rename): Brand {
  // The brand goes first: its posts need the new id, and the older ones its stored name too.
  const { id, name } = insertBrandFromSnapshot(renameBrandFiles(snapshot, newName), {
    nameSuffix: '(imported)',
  })
  // One base time for all: at 1000, three posts get 1000, 999 and 998, so the first stays the
  // newest.
  const now = Date.now()
  for (const [position, post] of remapSocialTemplateFiles(legacyPosts, newName).entries()) {
    // A step back for each, so that the list keeps its order.
    insertLegacyPostCreation({ id, name }, post, { time: now - position })
  }
  if (social) insertPortableSocial(remapPortableSocial(social, newName), { brandId: id })
  return requireBrand(id)
}

/** Checks the whole pack before anything of it is used. */
async function readBrandPack(
  archive: Buffer,
): Promise<ArrivingBrand & { files: PackFiles; /** Of all files that are needed. */ names: string[] }> {
  const entries = await readPackArchive(archive)
  const manifest = readPackManifest(entries, { format: BRAND_PACK_FORMAT, kind: 'brand' })
  const { version, brand: snapshot } = manifest
  // Comes before the rest is read, because the version decides below how files and older posts are
  // treated.
  if (!isBrandPackVersion(version)) throw failure('errors.pack.newer')
  if (!isRecord(snapshot) || !trimmedText(snapshot['name'])) {
    throw failure('errors.pack.noBrand')
  }
  // Goes by the key, not the value: a section that is null is still handed to the validation
  // instead of passing for a pack without posts.
  const social = Object.hasOwn(manifest, 'social') ? validatePortableSocial(manifest['social']) : null
  const maxFiles = social ? MAX_PACK_FILES : MAX_BRAND_FILES
  // The last argument is true for version 3 alone; older packs carry no size and digest to insist
  // on.
  const files = validatePackFiles(manifest['files'], entries, maxFiles, version === BRAND_PACK_VERSION)
  const brandNames = brandMediaNames(snapshot)
  const absent = brandNames.filter((name) => !files.has(name))
  if (absent.length > 0) throw failure('errors.pack.lacks', { names: absent.join(', ') })
  if (social) validatePortableSocialMedia(social, files)
  // Older posts are read more leniently than the brand: a file they name but the pack lacks
  // doesn't stop the import, its name is just left out of `names` below.
  const legacyPosts = readLegacyPosts(snapshot, version)
  await validatePackMedia(files)
  const names = [
    ...brandNames,
    ...socialTemplateFileNames(legacyPosts).filter((name) => files.has(name)),
    ...(social ? portableSocialFileNames(social) : []),
  ]
  return { snapshot, legacyPosts, social, files, names }
}

/**
 * Accepts the whole numbers 1 to 3. The text "3", 2.5 and a missing version all fail.
 */
function isBrandPackVersion(version: unknown): version is number {
  return Number.isInteger(version) && Number(version) >= 1 && Number(version) <= BRAND_PACK_VERSION
}

function readLegacyPosts(snapshot: Record<string, unknown>, version: number): SocialTemplate[] {
  return list(snapshot['socialTemplates'])
    .filter(isRecord)
    .map((post) => {
      // Only version 1 is converted. Where the conversion gives null, the post goes on to the
      // sanitizer as it came.
      const measured = version < BRAND_PACK_RADIUS_UNIT_VERSION ? socialRadiusToShorterSide(post) : null
      return sanitizeSocialTemplate(measured ?? post, textOrEmpty(snapshot['name']), false)
    })
}

/** The media files of a brand, once each. */
export function brandMediaNames(brand: object): string[] {
  const names = new Set<string>()
  // A renaming that changes nothing and whose result is dropped: only the names passing by are
  // wanted. A field added to renameBrandFiles is thereby also collected for export and checked on
  // import.
  renameBrandFiles(brand, (name) => {
    names.add(name)
    return name
  })
  return [...names]
}

/**
 * The one place that knows where a travelling brand names files. It may hold anything there. What is nothing without
 * its file is lost with the name.
 */
function renameBrandFiles(brand: object, newName: Rename): Record<string, unknown> {
  const given: Record<string, unknown> = { ...brand }
  // Gives null both for a value that holds no usable name and for a name that `newName` doesn't
  // know.
  const rename = (value: unknown): string | null => {
    const name = mediaKey(value)
    return (name && newName(name)) || null
  }
  // A lost file leaves a logo null, and takes a reference or a product shot out of its list. A
  // mood image stays, with a null file name. So references a.png and b.png become just a.png when
  // b.png is gone.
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
  // Labels are keyed by file name, so they must move along with it: red.png labelled "Red" and
  // renamed to x1.png ends as x1.png with "Red". A label whose file is lost goes too.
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
  // Must happen before the renaming below, which turns the missing names into null: afterwards
  // nothing would tell which pictures had lost their file.
  const moodImages = snapshot.moodImages?.map((image) =>
    missing.has(mediaKey(image.fileName))
      ? { ...image, status: 'failed', error: failureSentence('errors.pack.pictureGone') }
      : image,
  )
  return renameBrandFiles({ ...snapshot, moodImages }, (name) => (missing.has(name) ? undefined : name))
}

/**
 * Lets a field of the wrong kind pass as empty, so that an odd snapshot doesn't make the walk
 * throw.
 */
function list(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}
