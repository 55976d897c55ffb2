/*
 * On Linux without LUNET_PRIVATE_SESSION, builds the studio and hands the same command to a
 * private session; in every other case it does the check in this process. The layout is drawn for
 * a sample brand with fixed colours, fonts and logo, so a result depends on the layout and its
 * pictures alone. Brand and pictures are stored first, because the creation refers to them by id
 * and file name. What comes back from storing is then linted and exported.
 */
import { copyFileSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { exportSocialCreation } from '#main/social/writing/post-exports.ts'
import { insertWrittenSocialCreation } from '#main/social/writing/written-posts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { parseRecordOrNull, trimmedText } from '#shared/records.ts'
import { DEFAULT_SOCIAL_FORMAT } from '#shared/social/social-formats.ts'
import { describeSocialLint, lintSocialTemplate } from '#shared/social/social-lint.ts'
import { startPostRenderer } from '../tests/end-to-end/support/post-renderer.ts'
import { buildStudio } from './build.ts'
import { runInPrivateSession } from './private-session.ts'

/**
 * The brand and the lint both get these, so a layout is judged by the colours that it is drawn in.
 */
const COLORS = [
  { hex: '#14532d', name: 'Fern', role: 'dominant' },
  { hex: '#f5f0e6', name: 'Flour', role: 'secondary' },
  { hex: '#d9572b', name: 'Ember', role: 'accent' },
  { hex: '#33475b', name: 'Slate', role: 'supporting' },
] as const
const FONTS = {
  family: 'Lora',
  category: 'serif',
  source: 'google',
  reason: '',
  selected: true,
  body: { family: 'Poppins', category: 'sans-serif', source: 'google' },
} as const
const LOGO =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 80"><path d="M40 0L80 80H0Z M100 20h100v16H100z M100 50h70v16h-70z"/></svg>'

// Takes a layout as a model or an assistant writes it, tells what the studio changes and finds, and draws it beside the
// file: node scripts/check-layout.ts LAYOUT.json [PICTURE ...]
if (process.env['LUNET_PRIVATE_SESSION'] || process.platform !== 'linux') {
  const [file, ...pictures] = process.argv.slice(2)
  if (!file) throw new Error('Name the file with the layout.')
  await checkLayout(file, pictures)
} else {
  buildStudio()
  // Leaves out only the path of Node itself: the script's own path and its arguments go along.
  process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1))
}

async function checkLayout(file: string, pictures: readonly string[]): Promise<void> {
  const template = parseRecordOrNull(readFileSync(file, 'utf8'))
  if (!template) throw new Error('The file holds no layout.')
  // A layout that names no format is still checked, in the default one.
  const format = trimmedText(template['format']) ?? DEFAULT_SOCIAL_FORMAT
  const studio = await startPostRenderer()
  const brand = await addBrand()
  const { creation, layout, notes } = await insertWrittenSocialCreation({
    brandId: brand.id,
    folderId: null,
    format,
    template,
    brief: '',
    postType: null,
    fileNames: await Promise.all(pictures.map(addFile)),
    writtenBy: 'file',
  })
  // Lints the layout that came back from storing, not the template in the file, so the findings
  // are about what the studio made of it.
  for (const line of [...notes, ...describeSocialLint(lintSocialTemplate(layout, COLORS))]) console.log(line)
  for (const { path } of await exportSocialCreation(creation.id)) {
    // `post.json` gives `post.png`; a name with another ending keeps it, as in `post.txt.png`.
    copyFileSync(path, `${file.replace(/\.json$/, '')}.png`)
  }
  await studio.close()
}

async function addBrand(): Promise<Brand> {
  // Written before the brand is created, which refers to the logo by this name.
  await writeGeneratedMediaFile('mark.svg', Buffer.from(LOGO))
  const { id } = createBrand({ name: 'Rye & Ember', logoSvgFileName: 'mark.svg' })
  // The spread makes a plain array of the readonly tuple.
  const brand = updateBrand(id, { colors: [...COLORS], fonts: [FONTS] })
  if (!brand) throw new Error('The brand was not stored.')
  return brand
}

async function addFile(path: string): Promise<string> {
  const file = await writeGeneratedMediaFile(basename(path), readFileSync(path))
  // One picture that can't be stored ends the whole check, before any creation is made.
  if (!file.ok) throw new Error(file.error)
  return file.fileName
}
