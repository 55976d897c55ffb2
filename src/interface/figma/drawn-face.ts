/** A text whose typeface doesn't come by then is shown in another one. */
const PATIENCE_MS = 10_000

export interface DrawnFace {
  /** Which weight shows, where the family lacks the one asked for. */
  weight: number
}

/**
 * The face that the page draws a text in, once it is there. Null when its typeface never came, or has no italics for
 * an italic text: nobody knows then where the letters of the real one would stand.
 */
export async function drawnFace(text: Element): Promise<DrawnFace | null> {
  const { fontStyle, fontWeight, fontFamily } = getComputedStyle(text)
  const wanted = Number(fontWeight)
  const faces = await facesOf(`${fontStyle} ${fontWeight} 16px ${fontFamily}`, text.textContent)
  if (faces.length === 0) return isInstalled(fontFamily) ? { weight: wanted } : null
  const [{ weight, style }] = faces as [FontFace]
  if (fontStyle !== 'normal' && style === 'normal') return null
  // A face of many weights names the lowest and the highest.
  const [lowest = 400, highest = lowest] = weight
    .replace('normal', '400')
    .replace('bold', '700')
    .split(' ')
    .map(Number)
  return { weight: Math.min(highest, Math.max(lowest, wanted)) }
}

/** A web font comes in pieces: these are the ones that hold the text's letters. */
async function facesOf(font: string, letters: string): Promise<FontFace[]> {
  const late = new Promise<FontFace[]>((resolve) => {
    setTimeout(() => resolve([]), PATIENCE_MS)
  })
  return Promise.race([document.fonts.load(font, letters), late]).catch(() => [])
}

const PROBE = 'Sphinx of black quartz, 1234'

/** The page isn't told which fonts the computer has, but they don't change with what is to take their place. */
function isInstalled(fontFamily: string): boolean {
  const [family = ''] = fontFamily.split(',')
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return false
  const [first, second] = ['monospace', 'serif'].map((fallback) => {
    context.font = `40px ${family}, ${fallback}`
    return context.measureText(PROBE).width
  })
  return first === second
}
