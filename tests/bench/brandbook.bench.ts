/*
 * Measures the export of a brandbook as PDF against printing the same pages with nothing else in
 * the document. A brand with logo, patterns and pictures is stored, its book is opened in the
 * studio, and a first export, which isn't timed, yields a copy of the printed markup. Each round
 * then times one export and one print of that copy, and puts the studio back for the next. The
 * quickest of each series are compared.
 */
import assert from 'node:assert/strict'
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { printPage } from '#desktop/page-output.ts'
import { RECORDING } from '#desktop/testing.ts'
import type { DesktopWindow } from '#desktop/windows.ts'
import { BOOK_SAMPLES } from '#interface/dev/sample-books.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { createBrandPattern, selectBrandPatterns } from '#main/brands/generation/pattern-versions.ts'
import { saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { moodImage } from '../support/brands.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { report, timed } from './limits.ts'

const ROUNDS = 8
/** As many as fill a book of 30 pages. */
const PICTURES = 41
const PAGE_SIZE = { width: 1280, height: 960 }

const { dataFolder, open, close } = await prepareStudio()
const [{ brand, logoSvg }] = BOOK_SAMPLES
const logo = await saveBrandLogoUpload('logo.svg', Buffer.from(logoSvg ?? ''))
// Besides stopping the bench, this narrows the type, so that the file names can be read below.
if (!logo.ok) assert.fail(logo.error)
const pictures = await fillSampleLibrary(PICTURES)
const { id } = createBrand(brand)
updateBrand(id, {
  colors: brand.colors,
  fonts: brand.fonts,
  brandSummary: brand.brandSummary,
  logoFileName: logo.fileName,
  logoSvgFileName: logo.logoSvgFileName,
  moodImages: pictures.map((fileName, index) => moodImage(`${index}`, { fileName })),
})
selectBrandPatterns(
  id,
  brand.patterns.slice(0, 2).map(({ recipe, name }) => createBrandPattern(id, recipe, name).id),
)
setBrandStatus(id, 'done')

/** In the page. */
declare global {
  /** The book as it was last laid out for paper. */
  var printedBook: Element
  // The studio's own nodes, kept while the book stands alone. Putting the same nodes back keeps
  // their listeners and state, which a copy would lose.
  var wholeStudio: ChildNode[]
}

const studio = await open()
const { page } = studio
const browser = await page.context().newCDPSession(page)
/**
 * Holds nothing but the session, so the print below works only as long as printPage asks the
 * window for no more than that.
 */
const bareWindow = { session: () => browser } as unknown as DesktopWindow
await page.getByRole('link', { name: 'Brands', exact: true }).waitFor()
await page.evaluate((brandId) => (location.hash = `#/brands/${brandId}?brandbook=1`), id)
await page.getByRole('button', { name: 'Prepare materials' }).click()
const sheets = page.locator('[role=dialog] .bb-sheet')
await sheets.first().waitFor()
const pages = await sheets.count()

// The observer has to be in place before the first export, because the printed book is in the
// document only during an export.
await page.evaluate(keepWhatIsPrinted)
await exportBook('first.pdf')
/**
 * The exports and the prints take turns within a round, so a slow spell of the machine weighs on
 * both series.
 */
const times: [exports: number[], prints: number[]] = [[], []]
for (let round = 0; round < ROUNDS; round += 1) {
  times[0].push(await exportBook(`${round}.pdf`))
  await page.evaluate(showPrintedBookAlone)
  times[1].push(await timed(() => printPage(bareWindow, PAGE_SIZE)))
  // The next export needs the dialog and its button, so the studio returns and its last sheet is
  // awaited first.
  await page.evaluate(bringStudioBack)
  await sheets.last().waitFor()
}
await close()
report(
  `a brandbook of ${pages} pages as PDF, from the chosen name to the file, against printing its pages alone`,
  Math.min(...times[0]) / Math.min(...times[1]),
  1.5,
)

/** The milliseconds between the dialog's answer and the finished file. */
async function exportBook(fileName: string): Promise<number> {
  const path = join(dataFolder, fileName)
  // The answer has to be ready before the click that opens the dialog.
  studio.answerDialogs(path)
  await page.getByRole('button', { name: 'Download PDF' }).click()
  await page.getByText(path).first().waitFor()
  // The dialog is recorded when it is answered, and the file gets its name last.
  const { mtimeMs: chosenAt } = statSync(join(dataFolder, 'recording', RECORDING.dialogs))
  // A rename moves the change time but not the modification time, so only the former covers the
  // last step.
  return statSync(path).ctimeMs - chosenAt
}

/**
 * Runs in the page and is sent there as text, so it can use nothing from this module. Each batch
 * of changes replaces the copy while the book is in the document, so the last state wins; once the
 * book is gone, the observer stops and later exports cost nothing extra.
 */
function keepWhatIsPrinted(): void {
  new MutationObserver((_changes, observer) => {
    const book = document.querySelector('.bb-print-root')
    if (book) globalThis.printedBook = book.cloneNode(true) as Element
    else if (globalThis.printedBook) observer.disconnect()
  }).observe(document.body, { childList: true, subtree: true, attributes: true })
}

async function showPrintedBookAlone(): Promise<void> {
  // A copy of the list, since childNodes is live and would follow the replacement below.
  globalThis.wholeStudio = [...document.body.childNodes]
  document.body.replaceChildren(globalThis.printedBook)
  document.documentElement.classList.add('bb-printing')
  // Decoding is awaited so that the print isn't charged for loading pictures, and a picture that
  // fails to decode rejects here.
  await Promise.all(Array.from(document.images, (image) => image.decode()))
  // A frame's callback runs before that frame is painted, so the second one shows that the first
  // has been through.
  for (let frame = 0; frame < 2; frame += 1) await new Promise(requestAnimationFrame)
}

function bringStudioBack(): void {
  document.documentElement.classList.remove('bb-printing')
  document.body.replaceChildren(...globalThis.wholeStudio)
}
