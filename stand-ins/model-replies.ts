/*
 * Answers chat requests with ready-made or computed text. The system messages are joined into one
 * text, and the first entry of TASK_REPLIES whose pattern fits it gets the user text, the system
 * text and the image URLs. Some replies are built here, the others come from imported functions. A
 * request without system text skips the table and gets a short sentence instead. Instructions that
 * fit no entry raise an error, so a reworded prompt shows up at once.
 */
import { replyAsArtDirector } from './brand-models/art-director.ts'
import { replyAsDesk } from './brand-models/desk.ts'
import { replyAsBookDesigner, replyAsBookWriter } from './brand-models/book-writer.ts'
import { replyAsPatternDesigner } from './brand-models/pattern-designer.ts'
import { replyAsProductPhotographer } from './brand-models/products.ts'
import { replyAsBrandDirector } from './brand-models/refiner.ts'
import { replyAsBrandStrategist, replyWithEssence } from './brand-models/strategist.ts'
import { replyAsInspirationReader } from './brand-models/inspiration-reader.ts'
import { replyAsCastingDirector, replyAsStyleAnalyst } from './creator-models.ts'
import { replyAsColourist } from './colourist.ts'
import { groundFor } from './cut-out-edits.ts'
import { replyAsLogoDesigner } from './marks.ts'
import { replyAsPostAdapter } from './post-models/adapter.ts'
import { replyAsPostDesigner } from './post-models/designer.ts'
import { replyWithOpeningPosts } from './post-models/opening-posts.ts'
import { replyAsPicturePlanner } from './post-models/picture-planner.ts'
import { replyAsPostRefiner } from './post-models/refiner.ts'
import { replyAsPostReviewer } from './post-models/reviewer.ts'
import { seeded } from './seeded.ts'

/**
 * The content is either plain text or a list of parts. Both forms have to be handled, as textOf
 * and imagesOf do. The chat route casts the received JSON to this type, so nothing has checked the
 * shape before it gets here.
 */
export interface ChatRequest {
  model: string
  messages: {
    role: string
    content: string | { type: string; text?: string; image_url?: { url: string } }[]
  }[]
}

/** What a task's reply looks like where a general one wouldn't do: the first entry that fits the system text. */
export const TASK_REPLIES: {
  /**
   * Without the `m` flag, `^` fits only the very start of the joined system text, so text put
   * ahead of the instructions stops such an entry from matching. Don't add the `g` flag: `test`
   * would then remember its position between calls, and the same instructions would match one time
   * and fail the next.
   */
  system: RegExp
  reply: (user: string, system: string, images: readonly string[]) => string
}[] = [
  {
    system: /image-generation request before it goes to the image model/,
    reply: () =>
      '- Scene: soft evening light from the left\n- Ref 1: take the subject; leave out its background',
  },
  {
    system: /^You are the creative director on this image/,
    // One closing full stop is dropped so that the sentence can run on: "A red fox." becomes "A
    // red fox, caught in the first light of the day."
    reply: (user) =>
      JSON.stringify({
        summary: `${user.trim().replace(/\.$/, '')}, caught in the first light of the day.`,
        fields: [
          { label: 'SETTING', value: 'a quiet room with one tall window on the left' },
          { label: 'LIGHT', value: 'low sun through the window, long shadows to the right' },
          { label: 'FRAMING', value: 'eye level, the subject sharp, the wall behind it soft' },
        ],
      }),
  },
  { system: /^You name image-generation workflows/, reply: nameCanvas },
  {
    system: /^You describe ONE image for a mockup planner/,
    reply: () =>
      JSON.stringify({
        subject: 'A flat illustration with one large shape in the middle',
        visibleText: '',
        style: 'contemporary screen print',
        palette: 'two bright colours on a pale ground',
        background: 'none',
        orientation: 'portrait, about 4:5',
        intendedUse: 'an art print',
        physical: false,
        sourceGuess: 'artwork',
        textAmount: 'none',
      }),
  },
  {
    system: /^You are a mockup photographer and set designer/,
    reply: (user, system) => {
      // Reads lines such as "- slot 4 · print · on a tote bag · …", which give slot 4 and the
      // carrier "a tote bag". The second field must be a single word. Lines of another form are
      // skipped, and with no slot line at all the answer is an empty list of options.
      const slots = [...user.matchAll(/^- slot (\d+) · \w+ · on ([^·]+) ·/gm)]
      const options = slots.map(([, slot, carrier]) => {
        // The remainder keeps the index inside the list, which is why the `!` holds: with three
        // places, slot 4 gets index 1, the brick houses. Slots 1 and 4 thus share a place, and a
        // slot keeps its place from one request to the next.
        const [place, inEnglish, inPolish] = MOCKUP_PLACES[Number(slot) % MOCKUP_PLACES.length]!
        return {
          slot: Number(slot),
          title: system.includes('Polish') ? inPolish : inEnglish,
          prompt: `The reference artwork as ${carrier} fills most of the frame. It stands ${place}. Low sun falls from the side, warm and hard. Seen at eye level through a normal lens.`,
        }
      })
      return JSON.stringify({ options })
    },
  },
  { system: /^You brief an image-editing model\./, reply: replyWithRegions },
  { system: /^You prepare a single photographic character/, reply: replyAsCastingDirector },
  {
    system: /^You are a senior art director and visual style analyst/,
    reply: replyAsStyleAnalyst,
  },
  { system: /^You are a senior colourist/, reply: replyAsColourist },
  { system: /^You are a senior brand strategist\. You write the copy/, reply: replyAsBookWriter },
  { system: /^You are a senior editorial designer\. You edit one page/, reply: replyAsBookDesigner },
  { system: /^You are a senior brand director\. You refine/, reply: replyAsBrandDirector },
  { system: /^You are a senior brand director\. You receive/, reply: replyWithEssence },
  { system: /^You are a product photographer and art director/, reply: replyAsProductPhotographer },
  {
    system: /^You are a senior brand identity designer\. The owner of a brand has asked for a repeat pattern/,
    reply: replyAsPatternDesigner,
  },
  { system: /^You are a brand designer\. You receive a brand's brief/, reply: replyAsLogoDesigner },
  {
    system: /^You are the art director of a brand studio and define one reusable creative platform/,
    reply: replyAsArtDirector,
  },
  {
    system: /^You are a senior art director\. The attached images/,
    reply: replyAsInspirationReader,
  },
  { system: /^You are the .+ desk of a brand studio\./, reply: replyAsDesk },
  {
    system: /^You are a brand strategist and color theorist/,
    reply: replyAsBrandStrategist,
  },
  { system: /^You are an art director\. You are given one brand/, reply: replyAsPostDesigner },
  { system: /^You are an art director\. Your social post/, reply: replyAsPostAdapter },
  {
    system: /^You are the art director of this post/,
    // Two tasks open with the same sentence, so the pattern can't tell them apart. The words
    // REVIEW PROTOCOL further on in the system text decide between them.
    reply: (user, system) =>
      system.includes('REVIEW PROTOCOL') ? replyAsPostReviewer(user) : replyAsPostRefiner(user),
  },
  { system: /^You are an art director\. Neither the post nor its picture/, reply: replyAsPicturePlanner },
  { system: /^You are the social media director/, reply: replyWithOpeningPosts },
]

/**
 * Declared below the table that uses it. That works because the table reads it only inside a
 * reply, which runs after the module has loaded; reading it while the table is built would throw.
 */
const MOCKUP_PLACES = [
  ['on an oak table by the window', 'A morning by the window', 'Poranek przy oknie'],
  ['in a street with old brick houses', 'Between old brick houses', 'Wśród starych kamienic'],
  ['on a stone quay by the sea', 'On the quay, before the boats leave', 'Na nabrzeżu, zanim wypłyną łodzie'],
] as const

/** "a red fox asleep in snow": "Red Fox Asleep". */
function nameCanvas(prompt: string): string {
  // `\p{L}` with the `u` flag keeps Polish letters inside their words, where `\w` would split at
  // them. A prompt without letters or digits gives null, hence the empty list. In the example
  // above, "a" and "in" are filtered out and "snow" falls to the limit of three. A prompt of
  // nothing but small words gives an empty name.
  const words = prompt.match(/[\p{L}\d]+/gu) ?? []
  const telling = words.filter((word) => !/^(an?|the|of|in|on|at|with|for|and|w|z|na|i|do)$/i.test(word))
  return telling
    .slice(0, 3)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
}

/** What stands in each numbered region of a photo. */
function replyWithRegions(user: string): string {
  // A region has to stand on one line, such as `R2 (blue) User feedback: "make it red"`, with the
  // closing quote at its end. Only one digit is read, so "R10 (" doesn't match. Quotes inside the
  // feedback are kept, since the match runs to the last quote of the line.
  const regions = [...user.matchAll(/^R(\d) \(.*User feedback: "(.*)"$/gm)]
  // The key `ground` appears only when the user text contains that word in double quotes, because
  // spreading `false` adds nothing. `extension`, by contrast, is there either way and is empty
  // when no canvas has to be filled.
  return JSON.stringify({
    style: 'A calm photograph in soft daylight with muted colours and fine grain.',
    extension: user.includes('empty canvas')
      ? 'The horizon crosses the left and right edges at half height and runs on level; soft light from the upper left.'
      : '',
    ...(user.includes('"ground"') && {
      ground: groundFor(regions.map(([, , feedback]) => feedback).join(' ')),
    }),
    regions: regions.map(([, region, feedback]) => ({
      region: Number(region),
      current: 'A plain part of the scene, evenly lit.',
      problem: `It does not yet show what was asked for: ${feedback}`,
      target: `${feedback} The ground and the shadows around it stay as they are.`,
    })),
  })
}

/** A question without instructions gets a sentence; instructions that no task knows are a mistake in the stand-in. */
export function replyToChat(request: ChatRequest): string {
  const system = textOf(request, 'system')
  const user = textOf(request, 'user')
  // Takes the last line of the user text and adds one of SENTENCES. If that line is empty, the
  // outer trim removes the space that would be left in front.
  if (!system) return `${user.split('\n').at(-1)?.trim() ?? ''} ${seeded(user).pick(SENTENCES)}`.trim()
  const task = TASK_REPLIES.find((entry) => entry.system.test(system))
  // The chat route asks for the reply before it bills, so a call that ends here costs nothing. The
  // message quotes just the first 200 characters, enough to recognise the prompt.
  if (!task) throw new Error(`No entry of TASK_REPLIES knows these instructions: ${system.slice(0, 200)}`)
  return task.reply(user, system, imagesOf(request))
}

/**
 * Joins all messages of one role in their order. A part without text, such as a picture, leaves an
 * empty line. If the role doesn't occur, the result is an empty string, which replyToChat takes as
 * "no instructions".
 */
function textOf(request: ChatRequest, role: string): string {
  const contents = request.messages.filter((message) => message.role === role).map(({ content }) => content)
  return contents
    .map((content) =>
      typeof content === 'string' ? content : content.map((part) => part.text ?? '').join('\n'),
    )
    .join('\n')
}

/**
 * Collects the URLs from messages of every role, in the order in which they were sent. Parts
 * without a picture yield an empty list, which `flatMap` drops, so the positions count pictures
 * and not parts.
 */
function imagesOf({ messages }: ChatRequest): string[] {
  return messages.flatMap(({ content }) =>
    typeof content === 'string' ? [] : content.flatMap((part) => part.image_url?.url ?? []),
  )
}

const SENTENCES = [
  'Soft morning light falls across the scene and leaves long, calm shadows.',
  'Warm natural materials, a generous margin and one clear focal point.',
  'Honest textures and muted colours let the subject speak for itself.',
  'A low viewpoint and shallow depth of field bring the viewer close.',
  'Small details reward a second look: a worn edge, a drop of water, a loose thread.',
]
