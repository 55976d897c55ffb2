import { constants } from 'node:fs'
import { open, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, isAbsolute, join, resolve } from 'node:path'
import { saveLogoVariantFile, saveUserLogoUpload } from '#main/media/brand-logos.ts'
import { orFailure, type Failure } from '#main/media/failure.ts'
import { isDecodableImage } from '#main/media/image-transforms.ts'
import { readMediaFileBytes } from '#main/media/media-files.ts'
import { mediaFileExists } from '#main/media/media-folder.ts'
import { saveReferenceUpload } from '#main/media/uploads.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import { type Fields, str3 } from './answers.ts'

/** `logoSvgFileName` is the drawing behind a logo; null for every other file. */
export type AgentFile = { ok: true; fileName: string; logoSvgFileName: string | null } | Failure

export type AttachmentKind = 'logo' | 'reference' | 'product'
export type LogoVariantKind = 'negative' | 'mono'

const BRAND_UPLOAD_EXTENSIONS = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'svg']
const BRAND_UPLOAD_MAX_BYTES = 25_000_000

/** Takes an image that an assistant names, from the library or from anywhere on the computer. */
export async function importReferenceImage(
  value: unknown,
): Promise<{ ok: true; fileName: string } | Failure> {
  const named = trimmedText(value)
  if (!named) return failure('Each image is a file name from the app or an absolute path.')
  const file = isPath(named) ? { path: named } : { fileName: named }
  return saveBrandAttachment(file, 'reference')
}

/** Makes a file of the media folder out of one that an assistant names. */
export async function saveBrandAttachment(
  item: unknown,
  kind: AttachmentKind,
  variant: LogoVariantKind | null = null,
): Promise<AgentFile> {
  const fields: Fields = isRecord(item) ? item : {}
  const fileName = str3(fields, 'fileName')
  const path = withoutTilde(str3(fields, 'path'))
  const isLogo = kind === 'logo'
  const named = path || fileName
  if (!isLogo && isSvgName(named)) return refuseSvg(named)
  if (!path) return isLogo ? libraryLogo(fileName, variant) : libraryImage(fileName)
  const file = await readAgentFile(path)
  if (!file.ok) return file
  if (isLogo) return saveLogo(file.path, file.data, variant)
  // A link may have led to it.
  if (isSvgName(file.path)) return refuseSvg(file.path)
  const saved = await saveReferenceUpload(basename(file.path), file.data)
  // Several may have been named.
  return saved.ok ? { ...saved, logoSvgFileName: null } : failure(`"${file.path}": ${saved.error}`)
}

async function libraryImage(fileName: string): Promise<AgentFile> {
  if (!fileName) return failure('Each file needs a path or a fileName.')
  if (await mediaFileExists(fileName)) return { ok: true, fileName, logoSvgFileName: null }
  return failure(`"${fileName}" is not in the app's media folder.`)
}

async function libraryLogo(fileName: string, variant: LogoVariantKind | null): Promise<AgentFile> {
  const found = await libraryImage(fileName)
  if (!found.ok) return found
  const file = await readMediaFileBytes(fileName)
  return file.ok
    ? saveLogo(fileName, file.data, variant)
    : failure(`"${fileName}" is not a valid media file.`)
}

async function saveLogo(name: string, data: Buffer, variant: LogoVariantKind | null): Promise<AgentFile> {
  if (!variant) return saveUserLogoUpload(basename(name), data)
  const saved = await saveLogoVariantFile(basename(name), data)
  return saved.ok ? { ...saved, logoSvgFileName: saved.fileName } : saved
}

/**
 * The path may come from a web page that the assistant has read. What is checked is therefore the file that was
 * opened, not the one that a moment later stands under the same name.
 */
function readAgentFile(given: string): Promise<{ ok: true; path: string; data: Buffer } | Failure> {
  return orFailure(async () => {
    const path = await realpath(resolve(given)).catch(() => null)
    if (path === null) return failure(`No readable file at "${given}".`)
    if (!BRAND_UPLOAD_EXTENSIONS.some((extension) => path.toLowerCase().endsWith(`.${extension}`))) {
      return failure(`"${path}" is not a png/jpg/webp/gif/svg.`)
    }
    const data = await readOrdinaryFile(path)
    if (!(await isDecodableImage(data))) return failure(`"${path}" is not a readable image.`)
    return { ok: true, path, data }
  })
}

async function readOrdinaryFile(path: string): Promise<Buffer> {
  // Opening a pipe would otherwise wait for somebody who writes into it.
  const flags = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0)
  const file = await open(path, flags).catch(() => null)
  try {
    const status = await file?.stat()
    if (!file || !status?.isFile()) throw new Error(`No readable file at "${path}".`)
    if (status.size > BRAND_UPLOAD_MAX_BYTES) {
      throw new Error(`"${path}" is ${(status.size / 1_000_000).toFixed(1)}MB — over the 25MB limit.`)
    }
    return await file.readFile()
  } finally {
    await file?.close()
  }
}

function isPath(named: string): boolean {
  return isAbsolute(named) || named.startsWith('~')
}

function withoutTilde(path: string): string {
  return path === '~' || path.startsWith('~/') ? join(homedir(), path.slice(1)) : path
}

function isSvgName(name: string): boolean {
  return /\.svg$/i.test(name)
}

function refuseSvg(name: string): Failure {
  return failure(`"${name}" is an svg; a reference must be a png/jpg/webp/gif.`)
}

function failure(error: string): Failure {
  return { ok: false, error }
}
