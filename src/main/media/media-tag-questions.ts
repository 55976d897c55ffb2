/*
 * Builds the set of questions that sorts a picture by what it shows and how it was made. Each
 * subject gets its own yes-or-no question, so one picture can have several subjects or none, while
 * the medium is a single choice among four. The wording sits in two constants below the function,
 * which reads them when it is called; a call before the module has finished loading would throw.
 */
import { type DecisionQuestion, type YesNoQuestion, yesOrNo } from '#shared/account/decisions.ts'
import type { MediaMedium, MediaSubject } from '#shared/media/media-tags.ts'

/** What the decision model is asked about a picture, which the request's state calls `image`. */
export function mediaTagQuestions(): Record<MediaSubject | 'medium', DecisionQuestion> {
  // The answers' keys are the subject names plus `medium`, so no subject may ever be called
  // `medium`: the later key would replace its question.
  return {
    ...SUBJECT_QUESTIONS,
    medium: { type: 'choice', instructions: 'How was `image` made?', criteria: MEDIUM_CRITERIA },
  }
}

/**
 * After each question come the case for yes and the case for no. Subjects overlap on purpose of
 * the wording: a man and a woman together meet `man` and `woman`, but not `group`, which starts at
 * three people.
 */
const SUBJECT_QUESTIONS: Record<MediaSubject, YesNoQuestion> = {
  man: yesOrNo(
    'Is there a man or a boy in `image`?',
    'A man or a boy is visible, whole or in part (face, hands, figure), photographed or drawn.',
    'No man or boy is visible.',
  ),
  woman: yesOrNo(
    'Is there a woman or a girl in `image`?',
    'A woman or a girl is visible, whole or in part (face, hands, figure), photographed or drawn.',
    'No woman or girl is visible.',
  ),
  group: yesOrNo(
    'Does `image` show a group of people?',
    'Three or more people are visible together.',
    'Nobody, one person or two people are visible.',
  ),
  animal: yesOrNo(
    'Is there an animal in `image`?',
    'An animal is visible, photographed or drawn.',
    'No animal is visible.',
  ),
  object: yesOrNo(
    'Is an object the main subject of `image`?',
    'A product, item, device, garment or package is what the picture is about.',
    'The picture is about people, a place, food, text or nothing concrete.',
  ),
  food: yesOrNo(
    'Does `image` show food or drink?',
    'Food or a drink is clearly visible.',
    'No food or drink is visible.',
  ),
  place: yesOrNo(
    'Is a place the subject of `image`?',
    'A landscape, interior, street, building or city is what the picture shows.',
    'The place is only a plain backdrop or there is none.',
  ),
  text: yesOrNo(
    'Is text an important part of `image`?',
    'Readable words, lettering or a logotype are a main part of the picture.',
    'There is no text, or only small incidental text.',
  ),
  abstract: yesOrNo(
    'Is `image` abstract?',
    'It is a pattern, texture, shapes or a gradient with no recognisable subject.',
    'It shows recognisable people, things or places.',
  ),
}

/**
 * The descriptions have to exclude each other, as just one can be chosen. A realistic render goes
 * to `photo`.
 */
const MEDIUM_CRITERIA: Record<MediaMedium, string> = {
  photo: 'A photograph, or an image that looks photographed.',
  illustration: 'A drawing, painting or illustration with a hand-made or drawn look.',
  render_3d:
    'An obvious 3D render: smooth plastic or clay-like shapes, toy-like figures, glossy 3D icons. Anything that could pass for a photograph is a photo.',
  graphic: 'Flat graphic design: a logo, typography, a layout, a poster, an icon or an interface.',
}
