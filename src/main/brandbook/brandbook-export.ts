/*
 * Saves the brandbook as a PDF printed from the app window, or as a zip with that PDF, the chosen
 * pictures and the logo files. The path is asked for first, then the page is printed, and the file
 * is written last, so a cancelled dialog costs no printing. Pictures that can't be read are
 * missing from the zip without failing the export.
 */
import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { zipSync, type Zippable } from 'fflate'
import type { BrandbookExport } from '#bridge/brandbook.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { printPage } from '#desktop/page-output.ts'
import { findAppWindow } from '#desktop/windows.ts'
import { fileStem } from '#main/brands/file-stem.ts'
import { CANCELED } from '#main/core/channel-errors.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { askForExportPath } from '#main/media/export-path.ts'
import { requireMediaFile } from '#main/media/media-files.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { listBrandbookImages } from './brandbook-pages.ts'

/** In pixels of a page. */
const PAGE_SIZE = { width: 1280, height: 960 }
const DEFLATED = { level: 6 } as const
/** Pictures are compressed already. */
const STORED = { level: 0 } as const

/** The window must show the book laid out for paper, with everything on it loaded. */
export async function exportBrandbook(
  brand: Brand,
  { format, imageFileNames }: Pick<BrandbookExport, 'format' | 'imageFileNames'>,
): Promise<IpcResult<{ exportedPath: string }>> {
  const stem = `${fileStem(brand.name)} brandbook`
  const path = await askForExportPath(`${stem}.${format}`, [
    { name: format.toUpperCase(), extensions: [format] },
  ])
  if (!path) return CANCELED
  // Looked up after the dialog, since the window may have closed while it was open.
  const window = findAppWindow()
  if (!window) throw new Error('The window is closed.')
  const pdf = await printPage(window, PAGE_SIZE)
  await writeFileAtomic(path, format === 'pdf' ? pdf : await zipBook(brand, { stem, pdf, imageFileNames }))
  return { ok: true, exportedPath: path }
}

async function zipBook(
  brand: Brand,
  { stem, pdf, imageFileNames }: { stem: string; pdf: Buffer; imageFileNames: readonly string[] },
): Promise<Uint8Array> {
  const files: Zippable = { [`${stem}.pdf`]: [pdf, DEFLATED] }
  // Names outside the brand's own list are dropped, and so are repeats. The order asked for stays.
  const ownImages = new Set(listBrandbookImages(brand))
  const wanted = [...new Set(imageFileNames)].filter((name) => ownImages.has(name))
  for (const name of wanted) {
    const data = await readImage(name)
    // The PDF is already in the list, so the first picture gets 01. An unreadable one leaves no
    // gap: of three with the second missing, the others become 01 and 02. The logos must come
    // after this loop, or they would be counted as well.
    const number = String(Object.keys(files).length).padStart(2, '0')
    if (data) files[`images/${number}${extensionOf(name)}`] = [data, STORED]
  }
  // Paths are keys here, so the two files labelled `logo` are kept apart by their extensions.
  for (const [label, name] of logoFiles(brand)) {
    const data = await readImage(name)
    if (data) files[`logo/${label}${extensionOf(name)}`] = [data, DEFLATED]
  }
  return zipSync(files)
}

function logoFiles({ logoFileName, logoSvgFileName, logoVariants }: Brand): [label: string, name: string][] {
  const { negative, mono, colored = [] } = logoVariants
  const files: [string, string | null | undefined][] = [
    ['logo', logoSvgFileName],
    ['logo', logoFileName],
    ['logo-negative', negative],
    ['logo-mono', mono],
    ...colored.map((name, index): [string, string] => [`logo-variant-${index + 1}`, name]),
  ]
  // Filtering comes after numbering, so a variant keeps its number when one before it is empty:
  // the third stays `logo-variant-3`.
  return files.filter((file): file is [string, string] => Boolean(file[1]))
}

/** What can't be read is left out. */
async function readImage(name: string): Promise<Buffer | null> {
  return requireMediaFile(name)
    .then((path) => readFile(path))
    .catch(() => null)
}

function extensionOf(name: string): string {
  return extname(name).toLowerCase()
}
