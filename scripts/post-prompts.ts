import type { SocialPostAnswer } from '#bridge/social.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { planBrandOpeningPosts } from '#main/social/writing/opening-post.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { startRenderPage } from '../tests/end-to-end/support/post-renderer.ts'
import { openBridge } from '../tests/support/bridge.ts'
import { openSpendingStudio } from '../tests/support/spending.ts'
import { until } from '../tests/support/until.ts'
import { buildStudio } from './build.ts'
import { printQuestions } from './model-questions.ts'
import { runInPrivateSession } from './private-session.ts'
import { buildSampleBrand } from './sample-brand.ts'

/**
 * Both languages need the same two fields, as `writePosts` takes its parameter type from `en`.
 */
const WISHES = {
  en: {
    brief: 'Line 9, our darkest loaf, is back on Friday. "Back on track"',
    instruction: 'A bigger headline',
  },
  pl: {
    brief: 'Linia 9, nasz najciemniejszy chleb, wraca w piątek. „Znów na trasie”',
    instruction: 'Większy nagłówek',
  },
}

// Writes a post for a sample brand against the stand-ins, adapts and changes it, and prints all that models are told:
// node scripts/post-prompts.ts [en|pl] [ILLUSTRATION-LEVEL] > prompts.txt
if (process.env['LUNET_PRIVATE_SESSION'] || process.platform !== 'linux') {
  // Any language but `pl` falls back to English, and a missing level to 0.
  await printPrompts(process.argv[2] === 'pl' ? 'pl' : 'en', Number(process.argv[3] ?? 0))
} else {
  buildStudio()
  // The session sets `LUNET_PRIVATE_SESSION`, so the second run takes the branch above. The
  // arguments from index 1 on are the script's path and its own options.
  process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1))
}

async function printPrompts(language: keyof typeof WISHES, illustrationLevel: number): Promise<void> {
  const studio = await openSpendingStudio()
  runMigrations(migrateStores)
  await addOpenRouterKey(STAND_IN_KEY)
  const closeRenderPage = await startRenderPage()
  const { id } = await buildSampleBrand(language, illustrationLevel)
  studio.openRouter.requests.length = 0
  await writePosts(id, WISHES[language])
  printQuestions(studio.openRouter.requests)
  await closeRenderPage()
  await studio.close()
}

/** A post for the feed with a picture of its own, then the smallest banner and a format of the user's own. */
async function writePosts(brandId: string, { brief, instruction }: (typeof WISHES)['en']): Promise<void> {
  const { bridge } = openBridge()
  await planBrandOpeningPosts(brandId, 1)
  const added = await bridge.socialAddCustomFormat({ name: 'Shop window', width: 1000, height: 700 })
  const window = added.ok ? (added.config.custom[0]?.id ?? '') : ''
  // The first format matters: `atRest` judges by its layout whether the work is done.
  const formats = ['portrait', 'ad-320x50', window]
  const id = await atRest(
    bridge.socialCreate({ brandId, formats, brief, generateImage: true, imageCount: 2 }),
  )
  // Approving and refining build on the step before, so each waits for the creation to come to
  // rest.
  await atRest(bridge.socialApprove(id))
  await atRest(bridge.socialRefine({ id, format: 'portrait', instruction }))

  async function atRest(started: Promise<SocialPostAnswer>): Promise<string> {
    const answer = await started
    // A refused step ends the script here, before any waiting.
    if (!answer.ok) throw new Error(answer.error)
    const { creation } = answer
    await until(async () => {
      const now = await bridge.socialGetCreation(creation.id)
      const {
        run,
        layouts,
        formats: [first = ''],
      } = now.ok ? now.creation : creation
      if (run?.error) throw new Error(run.error)
      // The end of the run isn't enough: the first format's layout may still have slots to be
      // filled. If the creation couldn't be read, the state from the answer is judged instead.
      return !run && !layouts[first]?.pendingSlots
    })
    return creation.id
  }
}
