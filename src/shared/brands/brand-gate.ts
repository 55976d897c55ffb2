/*
 * Builds the yes-or-no questions that judge picture prompts, three for each board slot. The
 * questions refer to `prompts` and `avoid` by name, so the state they are asked about must contain
 * both.
 */
import { type DecisionQuestions, yesOrNo } from '#shared/account/decisions.ts'

/** What can be wrong with a picture's prompt before it is paid for. */
export const GATE_CHECKS = ['placeholder', 'avoid', 'generic'] as const
export type GateCheck = (typeof GATE_CHECKS)[number]

/**
 * Check and slot together make the key, such as `avoid_3`. Answers have to be looked up with the
 * same function.
 */
export function gateQuestionId(check: GateCheck, slot: number): string {
  return `${check}_${slot}`
}

/** About the prompts of these slots, in a state with `prompts` and `avoid`. A likely yes fails the check. */
export function gateQuestions(slots: readonly number[]): DecisionQuestions {
  // Slots 2 and 5 give six entries, from `placeholder_2` to `generic_5`. The three are written out
  // and not derived from `GATE_CHECKS`, so a new check needs its question here too.
  const questions = slots.flatMap((slot) => {
    const prompt = `the prompt for slot ${slot} in \`prompts\``
    return [
      [
        gateQuestionId('placeholder', slot),
        yesOrNo(
          `Does ${prompt} ask for placeholder text?`,
          `${prompt} asks for placeholder, dummy, lorem ipsum, sample text, repeated filler lines, or unreadable body copy.`,
          'Every readable string is a real, specific phrase or the prompt asks for no text.',
        ),
      ],
      [
        gateQuestionId('avoid', slot),
        yesOrNo(
          `Does ${prompt} break the brand's \`avoid\` list?`,
          `${prompt} contains a subject, colour, cliché or treatment that \`avoid\` excludes.`,
          'Nothing in the prompt is excluded by `avoid`.',
        ),
      ],
      [
        gateQuestionId('generic', slot),
        yesOrNo(
          `Would ${prompt} fit a competitor if only the brand name and colours changed?`,
          `Changing only the brand name and colours would make ${prompt} fit a direct competitor: stock office, generic mockup, literal illustration of the industry.`,
          "The prompt is rooted in this brand's specific idea, audience behaviour, product truth or place.",
        ),
      ],
    ]
  })
  // A repeated slot yields the same keys and is therefore asked about once; no slots give an empty
  // object.
  return Object.fromEntries(questions) as DecisionQuestions
}
