import { setBrandPatternMode } from '#main/brands/brand-patterns.ts'
import { createBrand, requireBrand } from '#main/brands/brand-store.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { addOpenRouterKey } from '#main/core/account/openrouter-keys.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { textOrEmpty } from '#shared/records.ts'
import type { ReceivedRequest } from '#stand-ins/stand-in.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { drawAnswer } from '#stand-ins/pictures.ts'
import { openBridge } from '../tests/support/bridge.ts'
import { migrateBrandStores } from '../tests/support/brands.ts'
import { readChatRequest } from '../tests/support/chat-requests.ts'
import { openSpendingStudio } from '../tests/support/spending.ts'
import { until } from '../tests/support/until.ts'
import { runInPrivateSession } from './private-session.ts'

const BRIEF = {
  name: 'Rye & Ember',
  industry: 'Bakery',
  targetAudience: 'Neighbours who care what they eat',
  avoidList: 'wheat ears, chef hats',
  companyDescription: `Rye & Ember is a bakery on the ground floor of an old tram depot. Two sisters bake sourdough
bread in a wood-fired oven that they built themselves, and sell it over the counter from six in the morning until it is
gone. There are five loaves, and each is named after a tram line that once ended here. Whoever comes late gets yesterday's
bread for half the price, and a story with it. On Saturdays people bring their own dough and bake it in the last heat of
the oven. The bakery delivers by cargo bicycle to a dozen cafés nearby, in boxes that come back.`,
}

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
  await buildBrand(illustrationLevel)
  for (const request of openRouter.requests) if (request.method === 'POST') console.log(describe(request))
  await close()
}

async function buildBrand(illustrationLevel: number): Promise<void> {
  const { bridge } = openBridge()
  const referenceFileNames = await addPhotos('wall', 'stool', 'linen')
  const productFileNames = await addPhotos('loaf')
  const { id } = createBrand({ ...BRIEF, illustrationLevel, referenceFileNames, productFileNames })
  setBrandPatternMode(id, 'suggest')
  const rest = async () => {
    await until(() => !isBrandGenerationActive(id))
    return requireBrand(id)
  }
  await bridge.analyseBrandInspiration({ id, locale: 'en' })
  await until(() => requireBrand(id).inspiration?.status === 'review')
  await bridge.acceptBrandInspiration({ id, text: requireBrand(id).inspiration?.text ?? '' })
  await bridge.generateBrand(id)
  await rest()
  await bridge.acceptBrandPalette(id)
  const { buildState } = await rest()
  await bridge.selectBrandLogoCandidate({ id, candidateId: buildState?.logoCandidates[0]?.id })
  await bridge.acceptBrandLogo(id)
  const { patterns } = await rest()
  await bridge.acceptBrandPatterns(
    id,
    patterns.slice(0, 2).map((pattern) => pattern.id),
  )
  await rest()
  for (const wish of [null, WISH]) {
    await bridge.generateMoreBrand(id, wish)
    await rest()
  }
  await bridge.refineBrand(id, INSTRUCTION)
}

async function addPhotos(...names: string[]): Promise<string[]> {
  const files = names.map(async (name) => {
    const { b64_json: picture } = await drawAnswer({ model: 'camera', prompt: name, output_format: 'jpeg' })
    const file = await writeGeneratedMediaFile(`${name}.jpg`, Buffer.from(picture, 'base64'))
    return file.ok ? file.fileName : []
  })
  return (await Promise.all(files)).flat()
}

/** What a model reads: the rules and the brief of a chat, the prompt of a picture, the facts of a decision. */
function describe(request: ReceivedRequest): string {
  const { model, messages, prompt, state } = request.json as Record<string, unknown>
  const heading = `\n######## ${textOrEmpty(model)}`
  if (!messages) return [heading, textOrEmpty(prompt) || JSON.stringify(state, null, 2)].join('\n')
  const { system, user, images } = readChatRequest(request)
  return [heading, system, `\n######## The brief, with ${images.length} images`, user].join('\n')
}
