// For whoever has Figma: node scripts/figma-samples.ts FOLDER
// Writes post.html, whose button copies a post to paste there, and brand.fig to open there.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { pastedHtml } from '../tests/end-to-end/support/pasted-html.ts'
import { prepareStudio } from '../tests/end-to-end/support/prepared-studio.ts'
import { buildStudio } from './build.ts'
import { makeDemoWork } from './demo-work.ts'
import { runInPrivateSession } from './private-session.ts'
import { ensureSystemPackages } from './system-packages.ts'

/**
 * copyPost and exportBrand look for the brand by this text, so it has to match the name that the
 * studio shows.
 */
const BRAND = 'Rye & Ember'
const folder = process.argv[2]
if (!folder) throw new Error('Name a folder to write to.')

// On Linux without LUNET_PRIVATE_SESSION the script hands itself over to runInPrivateSession and
// takes its exit code from there. The slice keeps the script's path and FOLDER, so the second run
// gets the same folder.
if (process.env['LUNET_PRIVATE_SESSION'] || process.platform !== 'linux') {
  buildStudio()
  mkdirSync(folder, { recursive: true })
  await writeSamples(resolve(folder))
} else {
  ensureSystemPackages('toTry')
  process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1))
}

async function writeSamples(to: string): Promise<void> {
  // Stands before the try: the finally block needs something to close, and then closes it even if
  // a click or a wait below fails.
  const prepared = await prepareStudio()
  try {
    console.log('Making a brand and its posts …')
    await makeDemoWork()
    const studio = await prepared.open()
    writeFileSync(join(to, 'post.html'), copyPage(await copyPost(studio.page)))
    // The answer has to be in place before exportBrand clicks the menu item that asks where to
    // save.
    studio.answerDialogs(join(to, 'brand.fig'))
    await exportBrand(studio.page)
    console.log(`Open ${join(to, 'post.html')} in a browser, and ${join(to, 'brand.fig')} in Figma.`)
  } finally {
    await prepared.close()
  }
}

/** What the studio puts on the clipboard. */
async function copyPost(page: Page): Promise<string> {
  await page.getByRole('link', { name: 'Ad creatives' }).click()
  await page.getByRole('button', { name: BRAND }).first().click()
  // nth counts from zero, so this is the second row.
  await page.getByRole('row').nth(1).click()
  await page.getByRole('button', { name: 'Copy to Figma' }).click()
  // The message tells that the copy is done. Reading the clipboard sooner could find it still
  // without the post.
  await page.getByText('Copied. Paste it in Figma with Ctrl+V.', { exact: true }).waitFor()
  const html = await pastedHtml(page)
  await page.keyboard.press('Escape')
  return html
}

async function exportBrand(page: Page): Promise<void> {
  // Without exact, Playwright would also accept longer names that contain this word.
  await page.getByRole('link', { name: 'Brands', exact: true }).click()
  await page.getByRole('article').filter({ hasText: BRAND }).getByRole('link').first().click()
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Export design system (.fig)' }).click()
  await page.getByText('Saved the .fig. Open it in Figma with Import.', { exact: true }).waitFor()
}

/** The clipboard's content can't travel as a file. This page puts it there again, on any computer. */
function copyPage(clipboard: string): string {
  // Nothing in the text may look like the end of the script.
  const text = JSON.stringify(clipboard).replaceAll('<', '\\u003c')
  // JSON text serves as a string literal in the script. The click's execCommand sets off a copy
  // event, and preventDefault keeps the browser from copying the selection in place of the post.
  return `<!doctype html>
<meta charset="utf-8">
<title>A post for Figma</title>
<button style="font: 1.5rem system-ui">Copy the post, then paste it in Figma</button>
<script>
const text = ${text}
document.querySelector('button').onclick = () => document.execCommand('copy')
document.oncopy = (event) => {
  event.preventDefault()
  event.clipboardData.setData('text/html', text)
}
</script>
`
}
