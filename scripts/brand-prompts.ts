import { migrateMediaTags } from '#main/media/media-tags.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { migrateBrandStores } from '../tests/support/brands.ts'
import { openBridge } from '../tests/support/bridge.ts'
import { openSpendingStudio } from '../tests/support/spending.ts'
import { printQuestions } from './model-questions.ts'
import { runInPrivateSession } from './private-session.ts'
import { brandAtRest, buildSampleBrand } from './sample-brand.ts'

const WISH = 'Our loaf on the counter of a café, early in the morning'
const INSTRUCTION = 'Warmer colours, and a rounder logo'

// Builds a brand against the stand-ins, adds pictures to it, refines it, and prints every prompt that the models get:
// node scripts/brand-prompts.ts [ILLUSTRATION-LEVEL] > prompts.txt
if (process.env['LUNET_PRIVATE_SESSION'] || process.platform !== 'linux') {
  await printPrompts(Number(process.argv[2] ?? 0))
} else {
  process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1))
}

async function printPrompts(illustrationLevel: number): Promise<void> {
  const { openRouter, close } = await openSpendingStudio()
  migrateBrandStores()
  migrateMediaTags()
  await addOpenRouterKey(STAND_IN_KEY)
  const { id } = await buildSampleBrand('en', illustrationLevel)
  await changeBrand(id)
  printQuestions(openRouter.requests)
  await close()
  // What the brand still had under way would try to store its outcome for ever.
  process.exit()
}

async function changeBrand(id: string): Promise<void> {
  const { bridge } = openBridge()
  for (const wish of [null, WISH]) {
    await bridge.generateMoreBrand(id, wish)
    await brandAtRest(id)
  }
  await bridge.refineBrand(id, INSTRUCTION)
}
