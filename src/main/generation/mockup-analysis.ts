/*
 * Turns one image into mockup suggestions through a chain of steps that each build on the earlier
 * results: facts about the image, a decision, a plan of slots, drafted scenes and finally the
 * gated ones. The plan sets the number and order of the options. `brandWorld` supplies the brand
 * for writing and gating, `brandSet` a shorter text for the general prompt; both are empty when
 * there is no brand.
 */
import type { MockupSuggestions } from '#bridge/mockup.ts'
import { clipText } from '#shared/brands/brand-text.ts'
import {
  assembleMockupPrompt,
  mockupCustomBase,
  mockupFidelity,
  type MockupSlot,
  planMockup,
} from '#shared/generation/mockup-plan.ts'
import { textStart } from '#shared/records.ts'
import { creativeStores, joinSentences, joinTexts } from './creative-stores.ts'
import type { MockupAnalysis } from './mockup-analyzer.ts'
import { classifyMockup, describeImage } from './mockup-facts.ts'
import { gateScenes } from './mockup-gate.ts'
import { writeScenes } from './mockup-scenes.ts'

const BRAND_SET_MAX_CHARS = 400
const BRAND_ESSENCE_MAX_CHARS = 900

/** Three mockup scenes for an image, ready to be drawn with the image as their reference. */
export async function analyzeMockup(analysis: MockupAnalysis): Promise<MockupSuggestions> {
  const facts = await describeImage(analysis)
  const decision = await classifyMockup(analysis, facts)
  const plan = planMockup(decision)
  const world = brandWorld(analysis.brandId)
  const drafts = await writeScenes(analysis, facts, decision, plan, world)
  const scenes = await gateScenes(analysis, facts, decision, plan, world, drafts)
  return {
    source: decision.source,
    textRisk: decision.textRisk,
    fidelity: mockupFidelity(decision),
    generalPrompt: mockupCustomBase(plan, brandSet(analysis.brandId)),
    options: plan.map((slot, index) => {
      // Scenes are matched to slots by position alone, so `gateScenes` has to answer them in the
      // order of the plan. A missing scene leaves its option in place with an empty title.
      const { title = '', prompt = '' } = scenes[index] ?? {}
      return {
        id: optionId(slot),
        slot: slot.kind,
        title,
        prompt: assembleMockupPrompt(prompt, mockupFidelity(decision, slot.kind)),
        aspectRatio: slot.aspectRatio,
      }
    }),
  }
}

/**
 * A kind `a_b` with the carrier `c` gives `a-b-c`. Ids are distinct as long as no two slots of a
 * plan share both.
 */
function optionId({ kind, carrier }: MockupSlot): string {
  return `${kind}-${carrier}`.replaceAll('_', '-')
}

/** The brand in a few words, for scenes that the user describes. */
export function brandSet(brandId: string | null): string {
  const brand = brandId ? creativeStores().getBrand(brandId) : null
  if (!brand) return ''
  // `||` and not `??`, so that a blank signature also falls back to the industry and the imagery
  // note.
  const signature = brand.creativePlatform?.photographicSignature.trim()
  return clipText(signature || joinSentences([brand.industry, brand.imageryNote]), BRAND_SET_MAX_CHARS)
}

/** The brand as the scene writer gets it. */
export function brandWorld(brandId: string | null): string {
  const brand = brandId ? creativeStores().getBrand(brandId) : null
  if (!brand || !brandId) return ''
  const { name, industry, creativePlatform: platform, avoidList } = brand
  // A creative platform replaces the essence altogether: the essence isn't read even if the
  // platform's three fields are empty.
  const look = platform
    ? [
        platform.centralIdea && `Idea: ${platform.centralIdea}`,
        platform.photographicSignature && `Photographic signature: ${platform.photographicSignature}`,
        platform.colorLogic && `Colour logic: ${platform.colorLogic}`,
      ]
    : [
        textStart(
          creativeStores().getBrandEssence(brandId) ||
            joinTexts([brand.companyDescription, brand.imageryNote], ' '),
          BRAND_ESSENCE_MAX_CHARS,
        ),
      ]
  const avoid = avoidList.trim()
  // Parts without text drop out and leave no blank lines. A brand `X` in `tea` begins with `Brand:
  // X (tea).`, and without an industry with `Brand: X.`
  return [`Brand: ${name}${industry && ` (${industry})`}.`, ...look, avoid && `Avoid: ${avoid}`]
    .filter(Boolean)
    .join('\n')
}
