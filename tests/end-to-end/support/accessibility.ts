import { readFileSync } from 'node:fs'
import type { AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'

const axe = readFileSync('node_modules/axe-core/axe.min.js', 'utf8')

/** What keeps people from reading or reaching something on the page as it stands. */
export async function accessibilityProblems(page: Page): Promise<string[]> {
  await page.evaluate(standStill)
  const { violations } = await page.evaluate<AxeResults>(`${axe}; axe.run()`)
  return (
    violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      // "Generate" is named "Submit".
      .filter(({ id }) => id !== 'label-content-name-mismatch')
      .map(({ help, nodes }) => `${help}: ${nodes.map(({ html }) => html).join(' ')}`)
  )
}

/** Runs in the page: what is still fading in has other colours. */
export async function standStill(): Promise<void> {
  const isMoving = () =>
    document.getAnimations().some(({ playState, effect, timeline }) => {
      const { endTime } = effect?.getComputedTiming() ?? {}
      // Others go by how far something is scrolled.
      return timeline === document.timeline && playState === 'running' && endTime !== Infinity
    })
  // A transition begins a frame after its element.
  for (let still = 0; still < 3; still = isMoving() ? 0 : still + 1) {
    await new Promise(requestAnimationFrame)
  }
}
