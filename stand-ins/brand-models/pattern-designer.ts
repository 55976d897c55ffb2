/*
 * Turns a message into a JSON reply with a fixed verdict and three pattern proposals, taking
 * language and trade from the brand and the colours from the shades listed in that same message.
 */
import { readBrand } from './known-brand.ts'

/** Two quiet patterns in one tone, and a livelier one. */
export function replyAsPatternDesigner(user: string): string {
  const { language, trade } = readBrand(user)
  // Takes the first list line that carries the step: “- Blue 700 #1a2b3c” gives “#1a2b3c” for
  // tone(700), and a step that isn't listed gives a middle grey.
  const tone = (step: number) => new RegExp(`^- .*\\b${step} (#\\w{6})`, 'm').exec(user)?.[1] ?? '#808080'
  // The given recipe is spread last, so it beats the defaults: Slow Swell has its rotate of 30,
  // while the other two keep 0.
  const proposal = (name: { en: string; pl: string }, use: string, recipe: object) => ({
    name: name[language],
    why: {
      en: `It grows out of ${trade.forms[0]}, and stays calm enough to sit behind everything else.`,
      pl: `Wyrasta z tego, co jest tu pod ręką (${trade.trace.pl}), i zostaje spokojny w tle.`,
    }[language],
    use,
    recipe: { gap: 0.8, weight: 0.4, rotate: 0, organic: 0.3, random: false, ...recipe },
  })
  const dark = { background: tone(700), colors: [tone(600)] }
  const light = { background: tone(100), colors: [tone(300)] }
  return JSON.stringify({
    assessment: {
      verdict: 'yes',
      reason: {
        en: 'The packaging gives a pattern a place of its own.',
        pl: 'Opakowania dają wzorowi własne miejsce.',
      }[language],
    },
    proposals: [
      proposal({ en: 'Slow Swell', pl: 'Spokojna fala' }, 'packaging', {
        motif: 'lines',
        lineShape: 'wave',
        size: 48,
        rotate: 30,
        ...dark,
      }),
      proposal({ en: 'Even Rows', pl: 'Równe rzędy' }, 'print', {
        motif: 'dashes',
        layout: 'brick',
        size: 28,
        ...light,
      }),
      proposal({ en: 'Loose Chips', pl: 'Luźne okruchy' }, 'social', {
        motif: 'terrazzo',
        size: 36,
        ...light,
        colors: [tone(300), tone(500)],
      }),
    ],
  })
}
