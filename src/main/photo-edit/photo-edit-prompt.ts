/*
 * Builds the English text that goes to the image model along with the pictures. `photoEditPrompt`
 * gathers paragraphs in a fixed order and drops those that don't apply; the other functions supply
 * single paragraphs or phrases. The zero-based group number ties everything together: an edit's
 * label, its colour, its reference pictures and what the analysis says about it are all found by
 * it. Nothing here keeps state.
 */
import {
  PHOTO_EDIT_COLORS,
  type PhotoEditFrame,
  type PhotoEditGroup,
  photoEditGroups,
  photoEditReferences,
  type PhotoEditRegion,
} from '#shared/photo-edit/photo-edit.ts'
import type { GroundColor } from './photo-edit-media.ts'

/** What a vision model sees in the marks. */
export interface PhotoEditAnalysis {
  style: string
  /** What crosses the edges to the empty canvas. */
  extension: string
  /** On which a cut-out is to be shown. Null for other photos, and when the model didn't say. */
  ground: GroundColor | null
  /**
   * `group` is the zero-based number, not the one in the label: an entry for R1 has `group` 0.
   */
  regions: { group: number; current: string; problem: string; target: string }[]
}

/** What the image model is told. */
export function photoEditPrompt(
  regions: readonly PhotoEditRegion[],
  analysis: PhotoEditAnalysis | null,
  frame: PhotoEditFrame | null,
  ground: GroundColor | null = null,
): string {
  const groups = photoEditGroups(regions)
  const hasGroups = groups.length > 0
  // Entries that don't apply are false, null or empty and are filtered out before joining. The
  // images are introduced first because later paragraphs refer to them by number.
  const paragraphs = [
    hasGroups
      ? 'Image 1 is the original to edit. Image 2 is the same image with numbered coloured outlines (boxes or freehand shapes) marking the regions to change.'
      : 'Image 1 is the original to edit. Image 2 is the same image.',
    frame && canvasInstruction(frame, analysis),
    ground && groundInstruction(ground),
    ...referenceInstructions(regions),
    analysis?.style && `About the image: ${analysis.style}`,
    hasGroups && ['Edits:', ...groups.map((group) => regionBlock(group, analysis))].join('\n\n'),
    frame ? KEEP_PHOTO : KEEP_SURROUNDINGS,
    groups.some(({ invert }) => invert) && KEEP_INVERTED,
    'Return the edited image without any outlines, numbers or markings.',
  ]
  return paragraphs.filter(Boolean).join('\n\n')
}

function groundInstruction(ground: GroundColor): string {
  return `The subject is cut out. The plain ${ground} around it is empty space, no part of the scene: it stays flat and exactly as it is, except where an edit asks for something there. A background that an edit asks for covers all of it.`
}

const KEEP_PHOTO =
  'Apart from the extension and the edits, keep the photo exactly as in image 1: same position, scale, lighting, colours, rendering style and texture.'

/**
 * Used only without a frame: asking for the same framing would contradict a request to extend the
 * canvas.
 */
const KEEP_SURROUNDINGS =
  'The area just around each outline may change only as far as it takes to blend the edit in: shadows, reflections, light spill and continuing edges. Everything else stays exactly as in image 1: same framing, composition, scale, lighting, colours, rendering style and texture.'

const KEEP_INVERTED =
  'An inverted outline works the other way round: what it holds must come through untouched, pixel for pixel, while its edit applies to the rest of the picture.'

/** One numbered edit. */
export function regionBlock(group: PhotoEditGroup, analysis: PhotoEditAnalysis | null): string {
  const { indexes, instruction, invert } = group
  // One index gives "outline", three give "outlines, all 3 of them", so that the model doesn't
  // stop after the first.
  const outlines = indexes.length === 1 ? 'outline' : `outlines, all ${indexes.length} of them`
  // Undefined without an analysis or when it has no entry for this group. The edit then rests on
  // the user's words alone.
  const seen = analysis?.regions.find((region) => region.group === group.group)
  return [
    `${regionLabel(group)} (${colorName(group)} ${outlines}${invert ? ', inverted' : ''})`,
    `- User feedback: "${instruction}"`,
    invert &&
      '- This edit runs everywhere outside the outline; what the outline holds stays exactly as in image 1.',
    seen?.current && `- Now: ${seen.current}`,
    seen?.problem && `- Problem: ${seen.problem}`,
    seen && `- Target: ${seen.target}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** The number on the map. */
export function regionLabel({ group }: Pick<PhotoEditGroup, 'group'>): string {
  // Group 0 becomes R1 and group 2 becomes R3.
  return `R${group + 1}`
}

export function colorName({ group }: Pick<PhotoEditGroup, 'group'>): string {
  return PHOTO_EDIT_COLORS[group]?.name ?? ''
}

/** Images 1 and 2 are the photo and its map. */
export function referenceInstructions(regions: readonly PhotoEditRegion[]): string[] {
  // References start at image 3, so their order here must match the order in which the pictures
  // are sent. One that serves groups 0 and 2 yields two sentences, for R1 and R3, with the same
  // image number.
  return photoEditReferences(regions).flatMap(({ groups }, index) =>
    groups.map(
      (group) =>
        `Image ${index + 3} is the reference for ${regionLabel({ group })}: place what it shows into that region, matching the photo's perspective, scale, lighting and style.`,
    ),
  )
}

export function canvasDescription(frame: PhotoEditFrame): string {
  // The wording relies on the grey that `photoEditCanvasUpload` puts under the empty canvas;
  // another colour there needs other words here.
  return `The photo has been placed on a larger canvas: the flat grey area (${emptySides(frame)}) is empty canvas, not part of the scene.`
}

export function emptySides({ x, y, w, h }: PhotoEditFrame): string {
  // The frame is in fractions of the canvas, and gaps of up to a thousandth don't count as empty.
  // With x 0, y 0.25, w 1 and h 0.75 only "top" is left.
  const sides = [y > 0.001 && 'top', y + h < 0.999 && 'bottom', x > 0.001 && 'left', x + w < 0.999 && 'right']
  return sides.filter(Boolean).join(', ')
}

export function canvasInstruction(frame: PhotoEditFrame, analysis: PhotoEditAnalysis | null): string {
  const { instruction } = frame
  // Joined with spaces into one paragraph, since `photoEditPrompt` separates its paragraphs with
  // blank lines.
  return [
    canvasDescription(frame),
    'Extend the scene into all of the empty canvas, so that the result reads as one continuous, larger photograph taken with the same camera: carry on the horizon, surfaces, light, shadows, perspective, depth of field, grain and every object that the edge of the photo cuts off.',
    "The photo's edges are fixed: every fold, line, shadow, highlight and object that touches an edge continues across it at exactly the same position, angle, brightness and sharpness.",
    instruction &&
      `What the new space should show: ${instruction}. Place it so it belongs in the scene, matching its perspective, scale and light.`,
    analysis?.extension && `At the edges: ${analysis.extension}`,
    'Leave no grey, no borders, no frames and no visible seam. Do not redraw, recolour, relight or recompose the photo itself: it stays where it is, at the same size, pixel for pixel.',
  ]
    .filter(Boolean)
    .join(' ')
}
