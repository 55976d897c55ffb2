/** The bands of a colour grade, in the order of their hues. */
export const GRADE_BANDS = ['red', 'orange', 'yellow', 'green', 'aqua', 'blue', 'purple', 'magenta'] as const
/** Pixels without a clear colour, light and dark. */
export const GRADE_NEUTRALS = ['white', 'black'] as const

export type GradeBand = (typeof GRADE_BANDS)[number]
export type GradeNeutral = (typeof GRADE_NEUTRALS)[number]

/** The OKLab hue at the middle of each band, in degrees. */
export const GRADE_BAND_HUES = [29, 60, 105, 142, 195, 255, 295, 330] as const
/** From this OKLab chroma on a pixel has a clear colour. */
export const COLORFUL_CHROMA = 0.03

/** Of a wish, and of each earlier one that is remembered. */
export const GRADE_PROMPT_LIMIT = 400
/** Earlier wishes that go along with a new one. */
export const GRADE_HISTORY_LIMIT = 4
