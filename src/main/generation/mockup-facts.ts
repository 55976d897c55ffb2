/*
 * Asks a model what one reference image shows, then settles how that image would best appear as a
 * mockup. `describeImage` sends a strict schema, and `readFacts` turns the reply into a full set
 * of facts. `classifyMockup` puts those facts, with the picture if there is one, to `decide` and
 * hands the answers to `resolveMockupDecision`. The facts must come first: they are the material
 * of the questions and also the fallback when no answer arrives.
 */
import { decide, tobrinImageAsset } from '#main/spending/models/decisions.ts'
import {
  buildMockupQuestions,
  MOCKUP_SOURCES,
  MOCKUP_TEXT_AMOUNTS,
  type MockupDecision,
  type MockupFacts,
  resolveMockupDecision,
  SOURCE_CRITERIA,
} from '#shared/generation/mockup-plan.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { analyzerCall, brandsOf, type MockupAnalysis } from './mockup-analyzer.ts'

/** Every word of a dense page is copied out, and models think out of the same budget: what it cuts short is paid for. */
const FACTS_MAX_TOKENS = 4_000
/**
 * Passed with each ask, so a failed try with the picture and the one without it can take 10 + 10
 * seconds in turn.
 */
const MOCKUP_DECISION_TIMEOUT_MS = 10_000

const FACTS_SYSTEM = `You describe ONE image for a mockup planner. State facts only, in English; do not propose scenes, do not praise.
- subject: what the image is and what it shows.
- visibleText: every readable word exactly as written, parts separated by " | ". Note very small text in brackets, as in "[small ingredients list]". "" when nothing can be read.
- style: medium, era and look.
- palette: the main colours in plain words.
- background: "plain", "transparent", "scene" or "none", plus a few words on it.
- orientation: "portrait", "landscape" or "square", plus the rough ratio of width to height.
- intendedUse: what the design looks made for, or "" when it does not tell.
- physical: true when the image shows a physical, three-dimensional item photographed or rendered (a product, a garment, a device); false for flat artwork, graphics, logos and screens.
- sourceGuess: the closest of these:
${MOCKUP_SOURCES.map((source) => `  ${source} (${SOURCE_CRITERIA[source].replace(/\.$/, '')})`).join('\n')}
- textAmount: "none"; "headline" for a big word, logo lettering or a short headline; "lines" for several readable lines; "dense" for small print, body copy or interface labels.
Return only the JSON object.`

/**
 * Keyed by `keyof MockupFacts`, so a fact added to the type doesn't compile until it has a schema
 * entry here.
 */
const FACT_TYPES: Record<keyof MockupFacts, object> = {
  subject: { type: 'string' },
  visibleText: { type: 'string' },
  style: { type: 'string' },
  palette: { type: 'string' },
  background: { type: 'string' },
  orientation: { type: 'string' },
  intendedUse: { type: 'string' },
  physical: { type: 'boolean' },
  sourceGuess: { type: 'string', enum: MOCKUP_SOURCES },
  textAmount: { type: 'string', enum: MOCKUP_TEXT_AMOUNTS },
}

/**
 * `required` is taken from the same table, because a strict schema must list its properties as
 * required and forbid others.
 */
const FACTS_SCHEMA = {
  type: 'object',
  properties: FACT_TYPES,
  required: Object.keys(FACT_TYPES),
  additionalProperties: false,
}

export async function describeImage(analysis: MockupAnalysis): Promise<MockupFacts> {
  const reply = await analyzerCall(analysis, {
    label: 'facts',
    system: FACTS_SYSTEM,
    user: 'Describe the attached image.',
    responseFormat: {
      type: 'json_schema',
      jsonSchema: { name: 'mockup_facts', strict: true, schema: FACTS_SCHEMA },
    },
    maxTokens: FACTS_MAX_TOKENS,
  })
  return readFacts(reply)
}

export function readFacts(reply: unknown): MockupFacts {
  // A reply that is no record becomes `{}`, so the facts come out with blank texts and `physical`
  // false instead of failing the analysis.
  const facts = isRecord(reply) ? reply : {}
  const text = (name: keyof MockupFacts) => textOrEmpty(facts[name]).trim()
  // `physical` needs a real `true`: the string "true" or a missing field gives false.
  // `sourceGuess` and `textAmount` pass on as plain text and aren't compared with their lists
  // here.
  return {
    subject: text('subject'),
    visibleText: text('visibleText'),
    style: text('style'),
    palette: text('palette'),
    background: text('background'),
    orientation: text('orientation'),
    intendedUse: text('intendedUse'),
    physical: facts['physical'] === true,
    sourceGuess: text('sourceGuess'),
    textAmount: text('textAmount'),
  }
}

/** What the image is and where it would show best. Without an answer the facts alone decide. */
export async function classifyMockup(analysis: MockupAnalysis, facts: MockupFacts): Promise<MockupDecision> {
  // These three stay out of the state that `decide` gets and go to `resolveMockupDecision`
  // instead.
  const { sourceGuess, physical, textAmount, ...image } = facts
  const ask = (picture: Awaited<ReturnType<typeof tobrinImageAsset>>) =>
    decide({
      state: { image: picture ? { ...image, picture: picture.ref } : image },
      questions: buildMockupQuestions(),
      ...(picture && { assets: { [picture.ref]: picture.asset } }),
      taskLabel: picture ? 'Mockup plan (image)' : 'Mockup plan',
      source: 'ui',
      prompt: `Mockup plan: ${facts.subject.slice(0, 120)}`,
      brandIds: brandsOf(analysis),
      timeoutMs: MOCKUP_DECISION_TIMEOUT_MS,
    })

  const asset = await tobrinImageAsset(analysis.fileName)
  let decision = await ask(asset)
  // A second ask makes sense just when the first carried a picture; without one, the same request
  // would go out again.
  if (!decision.ok && asset) {
    console.warn(`[mockup-plan] ${decision.error}; asking without the image`)
    decision = await ask(null)
  }
  if (!decision.ok) console.warn(`[mockup-plan] ${decision.error}; using the vision fallback`)
  return resolveMockupDecision(decision.ok ? decision.answers : null, { sourceGuess, physical, textAmount })
}
