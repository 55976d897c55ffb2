/** What a reference image is there for. */
export type ReferenceRole = 'logo' | 'source' | 'character' | 'style' | 'pose'

/**
 * `one` or `several` is picked by the length of a run, while `sentence` follows either label, so
 * its wording has to fit both.
 */
interface RoleText {
  one: string
  several: string
  sentence: string
}

/** Models are told in English, whatever the interface speaks. */
const REFERENCE_ROLE_TEXTS: Record<ReferenceRole, RoleText> = {
  logo: {
    one: 'Brand logo',
    several: 'Brand logos',
    sentence:
      'the exact supplied mark. Reproduce it recognizable and undistorted, at a believable scale on a suitable surface or as a deliberate layout element. The plain canvas around the mark is there for visibility and is not part of it.',
  },
  source: {
    one: 'Source image',
    several: 'Source images',
    sentence:
      'user-chosen visual source material showing the person, product, artwork or style the prompt refers to. Take identity, likeness, materials, colour and styling from it as the prompt directs.',
  },
  character: {
    one: 'Character sheet',
    several: 'Character sheets',
    sentence:
      "face and body sheets of one recurring person. Keep that person's identity, age, skin and proportions. Render one scene, never the sheet layout.",
  },
  style: {
    one: 'Style sheet',
    several: 'Style sheets',
    sentence:
      'a 2x2 style sheet that carries the look only: medium, line, texture, lighting and colour. Never reproduce its quadrants, palette blocks, study objects or sample subject.',
  },
  pose: {
    one: 'Pose mannequin',
    several: 'Pose mannequins',
    sentence:
      'a grey articulated figure that carries body position and viewpoint only. Read the pose from it. The subject itself, along with its clothing, skin, materials and surroundings, comes from the prompt.',
  },
}
/**
 * Added to a source line only when a pose is among the roles, since the source sentence alone sets
 * no limit on body position.
 */
const SOURCE_BESIDE_POSE =
  'Body position, limb placement and camera angle come from the pose mannequin instead.'
const POSE_RULE =
  'Where the pose mannequin, the other references and the prompt text disagree about limb placement, which limb is which, or which way the subject faces, follow the pose mannequin.'

/** Tells the model what each reference is, by its number. One picture alone explains itself, unless it is a logo. */
export function referencePreamble(roles: readonly ReferenceRole[]): string {
  // An empty list gives an empty string rather than a heading with nothing under it. Two pictures
  // of one role do get the text.
  if (roles.length === 0 || (roles.length === 1 && roles[0] !== 'logo')) return ''
  const hasPose = roles.includes('pose')
  // For source, source, pose the runs are 1-2 and 3, which become "1-2. Source images: ..." and
  // "3. Pose mannequin: ...".
  const lines = runsOf(roles).map(({ role, first, last }) => {
    const { one, several, sentence } = REFERENCE_ROLE_TEXTS[role]
    const beside = role === 'source' && hasPose ? ` ${SOURCE_BESIDE_POSE}` : ''
    return `${first === last ? first : `${first}-${last}`}. ${first === last ? one : several}: ${sentence}${beside}`
  })
  // The pose rule comes last and once, however many mannequins there are. Without a pose the empty
  // spread leaves no blank line at the end.
  return [
    'INPUT REFERENCES, in the order they are attached:',
    ...lines,
    ...(hasPose ? [POSE_RULE] : []),
  ].join('\n')
}

/** Neighbours of the same role share a line. Positions count from 1. */
function runsOf(roles: readonly ReferenceRole[]): { role: ReferenceRole; first: number; last: number }[] {
  // Only direct neighbours merge: logo, pose, logo stays three runs, because a range such as 1-3
  // would wrongly take in the pose at 2.
  const runs: { role: ReferenceRole; first: number; last: number }[] = []
  for (const [index, role] of roles.entries()) {
    const run = runs.at(-1)
    // Extends the last run in place. On the first role there is no run yet, so the comparison
    // fails and a new one is pushed.
    if (run?.role === role) run.last = index + 1
    else runs.push({ role, first: index + 1, last: index + 1 })
  }
  return runs
}
