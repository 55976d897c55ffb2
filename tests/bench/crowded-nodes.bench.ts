/*
 * Compares the work the page does to show light nodes with the work for plain ones. The two kinds
 * alternate in one page for twenty rounds, and their medians are divided.
 */
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { bundleForPage } from '../support/page-code.ts'
import { median, report } from './limits.ts'
import { pageWork } from './page-work.ts'

const ROUNDS = 20

const studio = await prepareStudio()
const { page } = await studio.open()
await page.evaluate(
  await bundleForPage('tests/interface/base/crowded-nodes-in-page.ts', 'crowdedNodes', { kit: true }),
)
const secondsWorked = await pageWork(page)

async function workToShow(kind: 'light' | 'plain'): Promise<number> {
  const before = await secondsWorked()
  await page.evaluate(`crowdedNodes.showNodes('${kind}')`)
  const after = await secondsWorked()
  // Comes after the second reading, so that taking the nodes down is not counted and the next
  // round starts without them.
  await page.evaluate('crowdedNodes.hideNodes()')
  return after - before
}

const light: number[] = []
const plain: number[] = []
for (let round = 0; round < ROUNDS; round += 1) {
  light.push(await workToShow('light'))
  plain.push(await workToShow('plain'))
}
await studio.close()
report(
  `100 nodes with ten tooltips, menus and hover cards each (${Math.round(median(light) * 1000)} ms) against plain buttons`,
  median(light) / median(plain),
  2.5,
)
