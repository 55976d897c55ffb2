/*
 * Writes the JSON that a language model would return for an art direction and for a desk of image
 * prompts. Both replies read the prompts they are given: patterns find the slots, types and medium
 * in the text, and phrases are picked from the lists at the end with a chance seeded from the
 * user's text. The patterns depend on the exact wording of those prompts, so a change there must
 * be followed here.
 */
import { type Seeded, seeded } from './seeded.ts'

export function replyAsArtDirector(user: string, system: string): string {
  const chance = seeded(user)
  // The illustration part is null only if the system prompt holds `"illustrationSystem":null`
  // literally, with no space after the colon.
  return JSON.stringify({
    creativePlatform: {
      centralIdea: `The work is shown a moment before it is finished: ${chance.pick(DETAILS)} stands for all that is still to come.`,
      signatureDevice:
        'Every frame is cut by one straight edge of shadow, and the subject reaches a little way across it.',
      photographicSignature: `${chance.pick(LIGHTS)} Deep shadows with open detail, fine grain, frames taken from close by.`,
      colorLogic:
        'The dominant colour owns one large surface of each frame, the secondary answers it in cloth or paper, and the accent appears once, no larger than a hand.',
      typographyRole: 'One word or the name, set small and hard against an edge; most frames stay silent.',
      humanEnergy: 'unhurried attention',
    },
    illustrationSystem: system.includes('"illustrationSystem":null')
      ? null
      : {
          formLogic: 'Figures and things are built from arcs and one straight side, without small detail.',
          lineLogic: 'One even line for what moves, no line around what rests.',
          colorLogic: 'Fills in the dominant and secondary colour, the accent for one thing only.',
          textureLogic: 'Flat fills with exact edges.',
          spatialLogic: 'Two planes without perspective, a third of the ground empty.',
          recurringAssets: 'A half circle, an open hand and a stack of three.',
          photoRelationship:
            'The line begins at an edge of the photographed thing and goes on where it ends.',
        },
  })
}

/** One prompt for each slot of the desk, on one of its own types. */
export function replyAsDesk(user: string, system: string): string {
  // Takes the lines from the heading up to the first blank line. If the heading or the blank line
  // is missing, the list is empty and the defaults below step in.
  const list = /TYPES \(choose one per slot\):\n(.*?)\n\n/s.exec(system)?.[1] ?? ''
  // A line `- still-life: Fruit on a table` gives the type `still-life` and the idea `Fruit on a
  // table`.
  const types = [...list.matchAll(/^- ([\w-]+): (.+)$/gm)]
  // Slot numbers keep the order of the text, which need not start at 1 or be without gaps.
  const slots = [...user.matchAll(/^- slot (\d+) · /gm)].map(([, slot]) => Number(slot))
  const renderMode = /MEDIUM: PHOTO-LED HYBRID/.test(system) ? 'hybrid' : 'photo'
  const prompts = slots.map((slot, index) => {
    // Slot and index both grow, so consecutive slots move two types on: with five types, slots 1,
    // 2 and 3 take types 1, 3 and 0. Without types the remainder is NaN, the lookup finds nothing,
    // and `custom` with the quiet scene is used.
    const [, type = 'custom', idea = 'A quiet scene.'] = types[(slot + index) % types.length] ?? []
    // The slot is part of the seed, so slots of one request do not share a seed.
    const chance = seeded(`${slot} ${user}`)
    // The title follows from slot and text length alone: slot 1 with a text of 100 characters
    // gives 101 % 12 = 5, `Edge of Noon`. Up to twelve consecutive slots get different titles.
    return {
      slot,
      type,
      title: TITLES[(slot + user.length) % TITLES.length],
      prompt: describe(idea, chance),
      renderMode,
      useLogo: true,
      product: 0,
    }
  })
  // A text without slot lines gives an empty `prompts` list.
  return JSON.stringify({ prompts })
}

/**
 * The type's own idea leads; the sentences after it are the same for all types apart from the
 * picked phrases.
 */
function describe(idea: string, chance: Seeded): string {
  return [
    idea,
    `${chance.pick(LIGHTS)} It leaves one straight edge of shadow across the frame, and the subject reaches a little way over it.`,
    `In the foreground lies ${chance.pick(DETAILS)}, out of focus and close enough to touch.`,
    `The camera stands ${chance.pick(PLACES)}, so that about a third of the frame stays calm.`,
    'The dominant colour fills one large surface behind the subject, wood and skin keep their own tones, and the accent appears only once, no larger than a hand.',
    `The mood is ${chance.pick(MOODS)}, as if somebody had just looked up from their work and would go back to it in a moment.`,
  ].join(' ')
}

const TITLES = [
  'Before the Bell',
  'One More Turn',
  'Left to Dry',
  'The Other Half',
  'Still Warm',
  'Edge of Noon',
  'Nobody Waits',
  'Second Shift',
  'By the Door',
  'What Is Left',
  'Almost There',
  'In Good Hands',
]

/**
 * Whole sentences with their full stop, because both replies continue with a new sentence right
 * after them.
 */
const LIGHTS = [
  'Low sun comes in from the left, hard and warm.',
  'Grey daylight falls from a tall window on the right.',
  'A single lamp lights the scene from above and slightly behind.',
  'Late light comes through a half-open door at the back.',
]

/**
 * Singular phrases without a full stop: they are set in front of `stands for` and after `lies`.
 */
const DETAILS = [
  'a folded cloth with one loose thread',
  'a pencil worn down to half its length',
  'an open box with its lid leaning against it',
  'a glass with a finger of water left in it',
  'a coil of string next to a pair of scissors',
]

/**
 * Each one completes `The camera stands`, with a comma following.
 */
const PLACES = [
  'at eye level, two steps away',
  'low, just above the table',
  'straight above the scene',
  'in the doorway, half a room away',
]

const MOODS = ['calm and expectant', 'quietly proud', 'warm and a little untidy', 'alert and cheerful']
