/*
 * Builds small SVG drawings as strings and pairs each wish with a picture before and after it is
 * carried out. Little functions return fragments without an outer svg element, and CUT_OUT_EDITS
 * joins them by plain concatenation, so what stands later in a string is painted over what stands
 * earlier. Gradients, filters and masks are found by their ids, so a fragment that refers to one
 * needs its definition in the same picture. drawCutOut wraps the finished content into a whole SVG
 * file, on a ground if one is given, and groundFor picks a ground from the words of the wish.
 */
import { colorsIn, GREY } from './things.ts'

/** Pictures in SVG, 200 units on each side. What they leave empty is transparent. */
export interface CutOutEdit {
  wish: string
  /**
   * Inner SVG content only, as is the edited picture; drawCutOut adds the element around it.
   */
  cutOut: string
  /** The cut-out as it was wished for, still without a ground. */
  edited: string
  /** In parts of the picture; all of it when nothing is said. */
  marked?: { x: number; y: number; w: number; h: number; invert?: true }
}

const logo = (color: string) =>
  `<g fill="none" stroke="${color}" stroke-width="14"><circle cx="100" cy="80" r="50"/><path d="M75 80h50M40 165h24M76 165h48M136 165h24"/></g>`

/**
 * Spreads the colours evenly from 0 to 1: three colours stand at 0, 0.5 and 1, five at steps of
 * 0.25. It needs at least two, since a single one would divide 0 by 0.
 */
const shade = (name: string, ...colors: string[]) =>
  `<linearGradient id="${name}">${colors.map((color, index) => `<stop offset="${index / (colors.length - 1)}" stop-color="${color}"/>`).join('')}</linearGradient>`

const shirt = (...colors: string[]) =>
  `${shade('cloth', ...colors)}<path d="M70 30q30 20 60 0l50 30-20 36-20-10v90H60V86l-20 10-20-36z" fill="url(#cloth)"/>`

/**
 * Takes its fill from whatever gradient is called "clay" in the same picture, so the material
 * changes without a second shape.
 */
const body = '<path d="M50 60h70v80q0 10-10 10H60q-10 0-10-10z" fill="url(#clay)"/>'
const handle = (color: string) =>
  `<path d="M115 78h16q14 0 14 14v20q0 14-14 14h-16" fill="none" stroke="${color}" stroke-width="10"/>`
const clay = shade('clay', '#8c1d18', '#e0523c', '#7a1714')
/**
 * The handle comes before the body because it starts at x = 115 while the body reaches x = 120,
 * which hides the joint.
 */
const mug = clay + handle('#8c1d18') + body
/**
 * Has the id "clay" on purpose: put in the place of the clay gradient, it turns the unchanged body
 * into steel.
 */
const steel = shade('clay', '#55585c', '#d8dadd', '#7a7d82', '#eceef0', '#5d6064')

const glass =
  '<path d="M60 30h80l-12 140H72z" fill="#e8f4ff" fill-opacity=".25" stroke="#f4faff" stroke-opacity=".8" stroke-width="3"/>'

const bottle = (cap: string) =>
  `<path d="M70 60h60v110H70z" fill="#808084" fill-opacity=".45"/><path d="M80 34h40v26H80z" fill="${cap}"/>`

/**
 * The fill may be a colour or a reference such as url(#sky).
 */
const all = (fill: string) => `<path d="M0 0h200v200H0z" fill="${fill}"/>`
/**
 * A gradient runs from left to right by default. Replacing the first ">" alone, the end of the
 * opening tag, adds the attributes that turn it downwards and leaves the stops as they are.
 */
const down = (name: string, ...colors: string[]) =>
  `<g>${shade(name, ...colors).replace('>', ' x2="0" y2="1">')}${all(`url(#${name})`)}</g>`
/**
 * The matrix holds four rows of five numbers, for red, green, blue and alpha; the fifth number of
 * a row is added as a constant.
 */
const rough = (name: string, frequency: string, matrix: string) =>
  `<filter id="${name}" x="0" y="0" width="1" height="1"><feTurbulence type="fractalNoise" baseFrequency="${frequency}" numOctaves="4"/><feColorMatrix values="${matrix}"/></filter><path d="M0 0h200v200H0z" filter="url(#${name})"/>`

/**
 * The filter's region is counted in sizes of the content and reaches two heights above and below
 * it. For an ellipse 14 units high that is 28 units, enough for the blur; the default margin of a
 * tenth would cut it off in a hard edge.
 */
const blurred = (content: string) =>
  `<filter id="soft" x="-1" y="-2" width="3" height="5"><feGaussianBlur stdDeviation="6"/></filter><g filter="url(#soft)">${content}</g>`
/**
 * Centred under the body, which spans 50 to 120 and ends at y = 150. It has to be painted before
 * the mug, or it would darken its foot.
 */
const contact = blurred('<ellipse cx="85" cy="152" rx="48" ry="7" fill-opacity=".7"/>')

/**
 * All three colours come from the red noise, halved and raised by .62 or .64, so the stone stays
 * pale and nearly neutral. The last row makes it opaque.
 */
const marble = rough('marble', '.02 .05', '.5 0 0 0 .62 .5 0 0 0 .62 .5 0 0 0 .64 0 0 0 0 1')
const pine = (x: number) => `<path d="M${x} 90l12 34h-24z" fill="#2e5a46"/>`
/**
 * The pines cover 10 to 34 and 166 to 190 across, clear of the mug between them.
 */
const winter = `${down('sky', '#b9d4ee', '#f2f7fc')}<path d="M0 120q60-14 200 0v80H0z" fill="#fdfdff"/>${pine(22)}${pine(178)}`

/**
 * Lies within 110 to 190 across and 12 to 70 down, inside the marked part of its edit, which is
 * 100 to 200 by 0 to 80.
 */
const bubble =
  '<path d="M120 12h60q10 0 10 10v24q0 10-10 10h-36l-12 14v-14h-12q-10 0-10-10V22q0-10 10-10z" fill="#fff"/><path d="M124 28h52M124 40h34" stroke="#222" stroke-width="4"/>'

/**
 * The scale makes a full picture 64 units wide and high, so it ends at 194 across and 182 down.
 */
const photograph = `<g transform="translate(130 118) scale(.32)">${down('evening', '#3a3a3e', '#b4b4b6', '#d8a26a')}<path d="M0 130l60-50 50 40 40-30 50 40v70H0z" fill="#55605a"/><path d="M80 200l18-70h6l20 70z" fill="#747476"/></g>`

const vase = (color: string) =>
  `<path d="M70 30h60v30q34 30 20 90-6 30-26 30H76q-20 0-26-30-14-60 20-90z" fill="${color}" fill-opacity=".45"/><path d="M70 30h60" stroke="${color}" stroke-width="6"/>`

/**
 * The mask shows the scene fully down to y = 60 and lets it fade to nothing at y = 200, because a
 * stop without a colour is black.
 */
const holiday = (sky: string, hill: string) =>
  `<linearGradient id="below" x2="0" y2="1"><stop offset=".3" stop-color="#fff"/><stop offset="1"/></linearGradient><mask id="fade">${all('url(#below)')}</mask><g mask="url(#fade)">${down('day', sky, '#e8e4d8')}<path d="M0 130q50-30 100-8t100-14v92H0z" fill="${hill}"/><path d="M60 100h40v40H60z" fill="#b5462f"/></g>`

/**
 * With centres at 52 and 148 the coins end at 90 and begin at 110, so one can go without touching
 * the other.
 */
const coin = (x: number) =>
  `<circle cx="${x}" cy="100" r="38" fill="#c9a23a"/><circle cx="${x}" cy="100" r="28" fill="none" stroke="#7d5f16" stroke-width="5"/>`

/** It fills the whole picture. */
const table = (color: string) =>
  `<path d="M0 0h200v40H0zM0 40h20v160H0zM180 40h20v160h-20z" fill="${color}"/>`
/**
 * Wider than the picture, so that its ends don't show; the table is painted after it and its legs
 * cover the shadow.
 */
const onFloor = blurred('<ellipse cx="100" cy="196" rx="104" ry="8" fill-opacity=".5"/>')

/** The most ordinary work with product pictures. */
export const CUT_OUT_EDITS: readonly CutOutEdit[] = [
  { wish: 'Make the black logo white', cutOut: logo('#111'), edited: logo('#fff') },
  { wish: 'Make the white logo black', cutOut: logo('#fff'), edited: logo('#0c0c0c') },
  { wish: 'Make the logo grey', cutOut: logo('#111'), edited: logo('#808080') },
  { wish: 'Make the logo red', cutOut: logo('#111'), edited: logo('#c8242b') },
  {
    wish: 'Make the shirt white',
    cutOut: shirt('#15171c', '#33363e', '#101216'),
    edited: shirt('#dcdde0', '#fff', '#d2d3d8'),
  },
  {
    wish: 'Make the shirt grey',
    cutOut: shirt('#dcdde0', '#fff', '#d2d3d8'),
    edited: shirt('#6c6c6e', '#98989a', '#666668'),
  },
  { wish: 'Make it of polished steel', cutOut: mug, edited: steel + handle('#9a9da2') + body },
  { wish: 'Make the cap red', cutOut: bottle('#26a'), edited: bottle('#c22') },
  { wish: 'Take away the handle', cutOut: mug, edited: clay + body },
  {
    wish: 'Add a white speech bubble',
    cutOut: mug,
    edited: mug + bubble,
    marked: { x: 0.5, y: 0, w: 0.5, h: 0.4 },
  },
  { wish: 'Add a soft shadow below it', cutOut: mug, edited: contact + mug },
  { wish: 'Add a photograph beside it', cutOut: mug, edited: mug + photograph },
  { wish: 'Put it on a white marble table', cutOut: mug, edited: marble + contact + mug },
  { wish: 'Put it into a winter landscape', cutOut: mug, edited: winter + mug },
  {
    wish: 'Put it into a grey studio',
    cutOut: mug,
    edited: down('studio', '#5a5a5c', '#a8a8aa') + contact + mug,
  },
  {
    wish: 'White marble all around',
    cutOut: mug,
    edited: marble + mug,
    marked: { x: 0.2, y: 0.25, w: 0.6, h: 0.55, invert: true },
  },
  {
    wish: 'Put a white label on the glass',
    cutOut: glass,
    edited: `${glass}<path d="M72 80h56v40H72z" fill="#fff"/>`,
  },
  { wish: 'Make the vase blue', cutOut: vase('#d02020'), edited: vase('#1c50d0') },
  { wish: 'Make the vase yellow', cutOut: vase('#1c50d0'), edited: vase('#f0c010') },
  {
    wish: 'Make the sky orange and the hill snowy',
    cutOut: holiday('#6fa7dd', '#5f8f4e'),
    edited: holiday('#f0a050', '#f4f8fc'),
  },
  { wish: 'Remove the right coin', cutOut: coin(52) + coin(148), edited: coin(52) },
  { wish: 'Make the table white', cutOut: table('#7a4a26'), edited: onFloor + table('#f1efea') },
]

/** The plain colour that a wish has nothing of. */
export function groundFor(wish: string): 'grey' | 'white' {
  // Grey is the usual ground and gives way only when the wish names it. A wish with both grey and
  // white still gets white.
  return colorsIn(wish).includes(GREY) ? 'white' : 'grey'
}

/** With a colour, everything empty is filled. */
export function drawCutOut(
  content: string,
  { width, height }: { width: number; height: number },
  ground?: string,
): Buffer {
  // Without a ground, or with an empty one, nothing is painted and the gaps stay transparent.
  const behind = ground ? all(ground) : ''
  // The square is stretched to the wanted size instead of being fitted into it: at 400 by 300 it
  // grows 2 times across and 1.5 times down. Marks given as parts of the picture therefore still
  // fit.
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 200" width="${width}" height="${height}" preserveAspectRatio="none">${behind}${content}</svg>`,
  )
}
