export type PoseMode = 'person' | 'hand'

/** What a posed figure gives to a run. */
export interface PoseCapture {
  /** A picture of the figure in the media folder. */
  fileName: string | null
  mode: PoseMode
  /** The pose in English words. */
  description: string
  /** Why its picture could not be stored, for the user. */
  failure?: string
}

interface PoseTexts {
  heading: string
  figure: string
  drawing: string
  /** The colours are those of the figure in the picture. */
  legend: string
}

const POSE_TEXTS: Record<PoseMode, PoseTexts> = {
  person: {
    heading: 'POSE',
    figure: 'the grey mannequin',
    drawing:
      'Render the subject entirely from the prompt above, with its own body, clothing, skin, materials and surroundings.',
    legend:
      'The mannequin is grey with faint green arms, blue legs and a pink shell across the back of the torso and head; those markings are labels on the reference and stay out of the finished image.',
  },
  hand: {
    heading: 'HAND POSE',
    figure: 'the grey mannequin hand',
    drawing:
      'Render a real human hand with natural skin, visible knuckles, fingernails and tapered fingertips, matching whatever person and setting the prompt describes.',
    legend:
      'The mannequin is grey with a faint tint on each digit so the fingers can be told apart, and pink across the back of the hand; those markings are labels on the reference and stay out of the finished image.',
  },
}

/** What a pose adds to a prompt. `referenceIndex` is the number of its picture among the references, from 1. */
export function posePromptBlock(pose: {
  mode: PoseMode
  referenceIndex: number | null
  description: string
}): string {
  const { heading, figure, drawing, legend } = POSE_TEXTS[pose.mode]
  const source = pose.referenceIndex === null ? '' : ` — input reference ${pose.referenceIndex}, ${figure}`
  return [
    `${heading}${source}. Place the subject in exactly this pose.`,
    pose.description,
    `${drawing} ${legend}`,
  ].join('\n')
}
