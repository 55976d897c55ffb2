import { sizeSvg } from '#shared/svg-text.ts'
import { bridge } from '#interface/bridge.ts'
import { failure } from '#shared/failures.ts'

// Otherwise the edges of a cut-out would take in the black that usually lies under transparency.
const MULTIPLIED: ImageBitmapOptions = { premultiplyAlpha: 'premultiply' }

/**
 * A picture of the library, scaled down where it is larger than `maxSide`; a drawing always gets that size. Close it
 * when it is no longer needed.
 */
export async function loadMediaBitmap(fileName: string, maxSide: number): Promise<ImageBitmap> {
  const answer = await bridge.readMediaFileBytes(fileName)
  if (!answer.ok) throw new Error(answer.error)
  const bytes = new Uint8Array(answer.data)
  if (answer.mimeType === 'image/svg+xml') return svgToBitmap(bytes, maxSide)
  const whole = await createImageBitmap(new Blob([bytes], { type: answer.mimeType }), MULTIPLIED)
  const scale = Math.min(1, maxSide / Math.max(whole.width, whole.height))
  if (scale === 1) return whole
  try {
    return await createImageBitmap(whole, {
      ...MULTIPLIED,
      resizeWidth: Math.max(1, Math.round(whole.width * scale)),
      resizeHeight: Math.max(1, Math.round(whole.height * scale)),
      resizeQuality: 'high',
    })
  } finally {
    whole.close()
  }
}

async function svgToBitmap(bytes: Uint8Array, side: number): Promise<ImageBitmap> {
  const svg = sizeSvg(new TextDecoder().decode(bytes), side)
  const image = new Image()
  // `decode` would wait for the next display refresh, which a minimised window never has.
  await new Promise((resolve, reject) => {
    image.addEventListener('load', resolve)
    image.addEventListener('error', () => reject(failure('errors.effect.unreadable')))
    image.src = `data:image/svg+xml;utf8,${encodeURIComponent(svg)}`
  })
  return createImageBitmap(image, MULTIPLIED)
}

/** What an effect is shown on while there is no picture: a lime sun on an indigo sheet. */
export async function shaderPlaceholderImage(height = 1600): Promise<ImageBitmap> {
  const canvas = new OffscreenCanvas(0.75 * height, height)
  const context = canvas.getContext('2d')
  if (!context) throw failure('errors.effect.undrawn')
  context.scale(height / 800, height / 800)
  const fill = (gradient: CanvasGradient, from: string, to: string) => {
    gradient.addColorStop(0, from)
    gradient.addColorStop(1, to)
    context.fillStyle = gradient
  }
  fill(context.createLinearGradient(0, 0, 0, 800), '#f4f3fb', '#c7c4e6')
  context.fillRect(0, 0, 600, 800)
  fill(context.createLinearGradient(120, 160, 480, 640), '#6366f1', '#312e81')
  context.fillRect(120, 160, 360, 480)
  fill(context.createRadialGradient(260, 360, 10, 300, 400, 110), '#f7fee7', '#a3e635')
  context.arc(300, 400, 110, 0, 2 * Math.PI)
  context.fill()
  return canvas.transferToImageBitmap()
}
