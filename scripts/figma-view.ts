// Shows what a .fig file, or the HTML of a clipboard, holds for Figma: node scripts/figma-view.ts FILE PICTURE.png
// Each layer of the page gets a picture. --touched draws vectors as they look once somebody has changed them.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { findBrowser } from '#desktop/browser-path.ts'
import { drawArchive } from './figma-viewer/draw.ts'
import { archiveFaults } from './figma-viewer/faults.ts'
import { readArchive } from './figma-viewer/read-archive.ts'

const [file, picture] = process.argv.slice(2).filter((argument) => !argument.startsWith('--'))
if (!file || !picture) throw new Error('Name a file to read and a picture to write.')
const archive = readArchive(readFileSync(file))
const faults = await archiveFaults(archive)
for (const fault of faults) console.error(`FAULT ${fault}`)
process.exitCode = faults.length > 0 ? 1 : 0

const browser = picture.endsWith('.svg')
  ? null
  : await chromium.launch({ executablePath: findBrowser() ?? '', args: ['--no-sandbox'] })
const folder = mkdtempSync(join(tmpdir(), 'figma-view-'))
const drawn = drawArchive(archive, { touched: process.argv.includes('--touched') })
for (const [index, { name, width, height, svg }] of drawn.entries()) {
  const path = index === 0 ? picture : picture.replace(/\.\w+$/, `-${index}$&`)
  if (browser) {
    const page = await browser.newPage({ viewport: { width: Math.ceil(width), height: Math.ceil(height) } })
    // As one message to the browser, large photos would end it.
    const drawing = join(folder, 'drawing.html')
    writeFileSync(drawing, `<meta charset="utf-8"><style>body{margin:0}svg{display:block}</style>${svg}`)
    await page.goto(pathToFileURL(drawing).href, { timeout: 0 })
    await page.screenshot({ path, timeout: 0 })
    await page.close()
  } else writeFileSync(path, svg)
  console.log(`${path}: "${name}", ${width} × ${height}`)
}
await browser?.close()
rmSync(folder, { recursive: true })
console.log(`version ${archive.version}, ${archive.nodes.length} nodes, ${archive.blobs.length} blobs`)
