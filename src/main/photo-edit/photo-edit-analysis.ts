/*
 * Asks a text model that can see images to put an edit into words before the picture model gets
 * it. analyzePhotoEdit cuts a close-up for each region group, sends these with the photo, the map
 * and the references, and parses the JSON answer. analysisRequest refers to the images by number,
 * so its counting and the order of the attachments have to match. Failures end in null rather than
 * an exception, since the edit can go on without a brief.
 */
import sharp from 'sharp'
import { encodeModelImage } from '#main/media/model-references.ts'
import { runBrandTextCompletion } from '#main/spending/models/brand-text-completion.ts'
import {
  PHOTO_EDIT_MAX_PIXELS,
  PHOTO_EDIT_TASK_KEY,
  type PhotoEditBox,
  type PhotoEditFrame,
  type PhotoEditGroup,
  photoEditGroups,
  photoEditReferences,
  type PhotoEditRegion,
} from '#shared/photo-edit/photo-edit.ts'
import { isRecord, parseRecordOrNull, trimmedText } from '#shared/records.ts'
import { type GroundColor, GROUNDS } from './photo-edit-media.ts'
import {
  canvasDescription,
  colorName,
  type PhotoEditAnalysis,
  referenceInstructions,
  regionLabel,
} from './photo-edit-prompt.ts'

/**
 * The longer side in pixels. Small regions are enlarged to it.
 */
export const CLOSE_UP_SIZE = 1024
/** On each side, as a share of the marks. */
export const CLOSE_UP_PADDING = 0.5
/**
 * Boxes are given in shares of the image, from 0 to 1, so this one covers all of it.
 */
export const FULL_FRAME: PhotoEditBox = { x: 0, y: 0, w: 1, h: 1 }
export const ANALYSIS_MAX_TOKENS = 4000
export const ANALYSIS_TIMEOUT_MS = 120_000

/** Null when no model could help: the edit goes on with the user's own words. */
export async function analyzePhotoEdit(
  base: Buffer,
  map: Buffer,
  width: number,
  height: number,
  regions: readonly PhotoEditRegion[],
  references: readonly { buffer: Buffer }[],
  frame: PhotoEditFrame | null,
  ground: GroundColor | null = null,
): Promise<PhotoEditAnalysis | null> {
  try {
    // Inside the try as well, so a close-up that cannot be cut costs the analysis and not the
    // edit.
    const closeUps = await Promise.all(
      photoEditGroups(regions).map((group) => closeUp(map, width, height, group, regions)),
    )
    // The request text counts by this order: photo, map, references, close-ups. Promise.all keeps
    // it when the images are encoded.
    const images = [base, map, ...references.map(({ buffer }) => buffer), ...closeUps]
    const { content } = await runBrandTextCompletion({
      system: SYSTEM,
      user: analysisRequest(regions, frame, ground),
      attachments: await Promise.all(images.map(attachment)),
      responseFormat: { type: 'json_schema', jsonSchema: ground ? CUT_OUT_ANSWER_FORM : ANSWER_FORM },
      maxTokens: ANALYSIS_MAX_TOKENS,
      timeoutMs: ANALYSIS_TIMEOUT_MS,
      preferWeb: false,
      tier: 'tier_fast',
      source: 'ui',
      taskKey: PHOTO_EDIT_TASK_KEY,
      taskLabel: 'Photo edit analysis',
      forImage: true,
      logPrompt: ['Photo edit analysis:', ...regionLines(regions)].join('\n'),
    })
    // This gives null too when the answer lacks its basic shape.
    return parseAnalysis(content)
  } catch (error) {
    console.error('[photo-edit] analysis failed', error instanceof Error ? error.message : error)
    return null
  }
}

/** Large photos are sent as image models get them: providers refuse tens of megabytes. */
async function attachment(image: Buffer) {
  return { kind: 'image-buffer' as const, ...(await encodeModelImage(image, 'png')) }
}

/** From the map, so that its outlines and numbers show. */
export async function closeUp(
  map: Buffer,
  width: number,
  height: number,
  { indexes, invert }: Pick<PhotoEditGroup, 'indexes' | 'invert'>,
  regions: readonly PhotoEditRegion[],
): Promise<Buffer> {
  // An inverted group edits what lies outside its outlines, so its close-up is the whole map.
  // Otherwise at least one index has to point to a region: without boxes Math.min gives Infinity
  // and there is no area to cut.
  const boxes = invert ? [FULL_FRAME] : indexes.flatMap((index) => regions[index] ?? [])
  // From here to the height: the smallest box that holds all outlines of the group.
  const x = Math.min(...boxes.map((box) => box.x))
  const y = Math.min(...boxes.map((box) => box.y))
  const [w, h] = [
    Math.max(...boxes.map((box) => box.x + box.w)) - x,
    Math.max(...boxes.map((box) => box.y + box.h)) - y,
  ]
  // The padding goes on both sides and is cut off at the edges of the image. With a width of 800,
  // x = 0.5 and w = 0.25, left is (0.5 - 0.125) * 800 = 300 and right is (0.5 + 0.375) * 800 =
  // 700. Rounding goes outward, so that no part of a mark is lost.
  const left = Math.max(0, Math.floor((x - w * CLOSE_UP_PADDING) * width))
  const top = Math.max(0, Math.floor((y - h * CLOSE_UP_PADDING) * height))
  const right = Math.min(width, Math.ceil((x + w * (1 + CLOSE_UP_PADDING)) * width))
  const bottom = Math.min(height, Math.ceil((y + h * (1 + CLOSE_UP_PADDING)) * height))
  // The width and height passed in must be the map's own, as extract refuses an area that reaches
  // outside the image.
  return sharp(map, { limitInputPixels: PHOTO_EDIT_MAX_PIXELS })
    .extract({ left, top, width: right - left, height: bottom - top })
    .resize({ width: CLOSE_UP_SIZE, height: CLOSE_UP_SIZE, fit: 'inside' })
    .png()
    .toBuffer()
}

export function analysisRequest(
  regions: readonly PhotoEditRegion[],
  frame: PhotoEditFrame | null,
  ground: GroundColor | null = null,
): string {
  const lines = regionLines(regions)
  // Parts that don't apply are spread in as empty arrays, so they leave no blank lines in the
  // text.
  return [
    'Image 1 is the original. Image 2 is the same image with the numbered outlines.',
    ...(frame ? [canvasRequest(frame)] : []),
    ...(ground ? [groundRequest(ground)] : []),
    ...referenceInstructions(regions),
    ...(lines.length > 0
      ? ['Regions:', ...lines]
      : [
          frame
            ? 'There are no regions; describe the image and its edges.'
            : 'There are no regions; describe only the image.',
        ]),
  ].join('\n')
}

function canvasRequest(frame: PhotoEditFrame): string {
  const wish = frame.instruction ? ` The user wants the new space to show: "${frame.instruction}".` : ''
  // "current" and "target" take on another sense here, because a region over the grey has no
  // picture of its own yet to describe.
  return `${canvasDescription(frame)} For a region over the grey canvas, "current" is the scene around it that must carry on into it, and "target" is what that part of the extended scene shows.${wish}`
}

/**
 * The colour that the model names replaces the provisional one under the subject when the two
 * differ.
 */
function groundRequest(ground: GroundColor): string {
  return `The subject is cut out. The plain ${ground} around it is empty space and no part of the image: describe it nowhere. In "ground", name the colour that occurs least in the subject and in everything that the edits ask for, backgrounds and references included.`
}

function regionLines(regions: readonly PhotoEditRegion[]): string[] {
  // Images count from 1, and the photo and the map take the first two places. Two references are
  // then images 3 and 4, and the first close-up is 3 + 2 = 5.
  const firstCloseUp = 3 + photoEditReferences(regions).length
  // Goes through the groups in the same order in which their close-ups are cut, so the index leads
  // to the right image.
  return photoEditGroups(regions).map((group, index) => {
    const { indexes, instruction, invert } = group
    const outlines = `${indexes.length} ${indexes.length === 1 ? 'outline' : 'outlines'}`
    const inverted = invert ? ', inverted: the edit covers everything outside it' : ''
    return `${regionLabel(group)} (${colorName(group)}, ${outlines}${inverted}), close-up is image ${firstCloseUp + index}. User feedback: "${instruction}"`
  })
}

/**
 * Null means that the answer is unusable as a whole: no JSON record, no style or no list of
 * regions. A single region without a whole number or a target is dropped, and the others are kept.
 */
export function parseAnalysis(answer: string): PhotoEditAnalysis | null {
  const { style, extension, ground, regions } = parseRecordOrNull(answer) ?? {}
  if (typeof style !== 'string' || !Array.isArray(regions)) return null
  // The model counts regions from 1 while groups are indexed from 0, so region 2 becomes group 1.
  // Other texts that are missing become empty strings.
  return {
    style: style.trim(),
    extension: trimmedText(extension) ?? '',
    ground: groundColor(ground),
    regions: regions.filter(isRecord).flatMap(({ region, current, problem, target }) =>
      Number.isInteger(region) && trimmedText(target)
        ? [
            {
              group: Number(region) - 1,
              current: trimmedText(current) ?? '',
              problem: trimmedText(problem) ?? '',
              target: trimmedText(target) ?? '',
            },
          ]
        : [],
    ),
  }
}

/** Not every model keeps to the words that it may choose from. */
function groundColor(answer: unknown): GroundColor | null {
  // Turns "Gray" into "grey", the spelling that GROUNDS uses.
  const name = trimmedText(answer)?.toLowerCase().replace('gray', 'grey')
  // A colour outside the list counts as no answer.
  return GROUND_COLORS.find((color) => color === name) ?? null
}

/**
 * The quoted field names are those of the answer form below, so the two have to change together.
 */
const SYSTEM = [
  'You brief an image-editing model. You receive a photo, the same photo with numbered coloured outlines (boxes or freehand shapes) and a close-up of each numbered region.',
  "References, when there are any, show the content that is to be placed in their region, adapted to the photo's perspective, scale, lighting and style. The user's text refines how it is placed.",
  'An inverted region is turned inside out: its edit covers everything outside the outline and what the outline holds stays. Describe it from the outside in.',
  'For every region, read the user\'s feedback as the goal and write three things. "current": what is inside the outline now, concretely. "problem": what is wrong with it in relation to the feedback. "target": a precise, physically and anatomically plausible description of the region after the edit, naming what must stay.',
  'In "style", describe the image itself in one or two sentences: medium, rendering style, palette and texture.',
  'When the photo lies on a larger canvas with flat grey space around it, write "extension": for each edge that borders the grey, say what crosses it, where along the edge and at what angle, how it must carry on into the new space, and the direction and softness of the light. Otherwise leave "extension" empty.',
  'Write plain English without hedging. Ask for no edits that the user did not ask for.',
].join('\n\n')

const TEXT = { type: 'string' }
/**
 * Taken from GROUNDS, so that the choices in the schema and the check in groundColor stay the same
 * list.
 */
const GROUND_COLORS = Object.keys(GROUNDS) as GroundColor[]

/**
 * The extension is required even without a larger canvas; the system text asks for an empty one
 * then.
 */
const ANSWER_FORM = {
  name: 'photo_edit_analysis',
  strict: true,
  schema: {
    type: 'object',
    additionalProperties: false,
    required: ['style', 'extension', 'regions'],
    properties: {
      style: TEXT,
      extension: TEXT,
      regions: {
        type: 'array',
        items: {
          type: 'object',
          additionalProperties: false,
          required: ['region', 'current', 'problem', 'target'],
          properties: {
            region: { type: 'integer', description: 'The number shown on the map, from 1.' },
            current: TEXT,
            problem: TEXT,
            target: TEXT,
          },
        },
      },
    },
  },
}

/**
 * The same form with a ground colour added, for subjects that are cut out. The inner objects are
 * spread one by one because a spread is shallow: a bare new schema would lose the other fields.
 */
const CUT_OUT_ANSWER_FORM = {
  ...ANSWER_FORM,
  schema: {
    ...ANSWER_FORM.schema,
    required: [...ANSWER_FORM.schema.required, 'ground'],
    properties: { ...ANSWER_FORM.schema.properties, ground: { type: 'string', enum: GROUND_COLORS } },
  },
}
