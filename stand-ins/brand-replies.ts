/**
 * Answers a request for a brand's look with a fixed workshop brand as JSON. The texts and fonts
 * stay the same, and the palette changes with what the request already mentions, so that a further
 * round brings new colours.
 */
export function replyAsBrandStrategist(user: string): string {
  // Takes the first palette of which no colour occurs in the request, compared with exact case.
  // When each has been mentioned, it starts again with the first. Position ties a colour to its
  // name and role.
  const palette = PALETTES.find((hexes) => !hexes.some((hex) => user.includes(hex))) ?? PALETTES[0]
  const roles = ['dominant', 'secondary', 'accent', 'supporting']
  const names = ['Flour Dust', 'Wet Slate', 'First Ember', 'Oven Soot']
  const font = (family: string, category: string) => ({
    family,
    category,
    reason: 'Its plain, sturdy letters suit a trade that is done by hand.',
  })
  return JSON.stringify({
    language: 'English',
    brandContext: 'A small workshop that makes everyday goods by hand for people who live nearby.',
    colors: roles.map((role, index) => ({ hex: palette[index], name: names[index], role })),
    description:
      'Close photographs in low side light with long soft shadows. The dominant color lies on large plain surfaces, the accent on one small thing in use. Hands are at work, unhurried.',
    brandSummary:
      'The workshop makes everyday goods by hand. It serves its neighbours and promises things that last. Quiet colors and low light let the work speak.',
    fonts: [font('Work Sans', 'sans-serif'), font('Lora', 'serif'), font('Syne', 'display')],
  })
}

/** One for each round of a guided build. */
const PALETTES = [
  ['#f3ebdd', '#33475b', '#d9572b', '#1f1b18'],
  ['#e4ede6', '#2f5d50', '#f0a202', '#20262b'],
  ['#f6e7e4', '#7a3e48', '#3a86c8', '#2b2024'],
  ['#eaeaf2', '#4b4e8f', '#e5b94e', '#1c1d2e'],
] as const
