/*
 * Makes three image files without loading any: a still life as a JPEG, the same fruits on
 * transparency as a PNG, and a logo wrapped as an SVG file. One function draws both still lifes,
 * and a flag decides whether wall, table and shadows are added.
 */
import { SAMPLE_LOGOS } from './sample-logos.ts'

/** A picture with soft light, one on transparency and a drawing, for everything that works on images. */
export async function samplePictures(): Promise<File[]> {
  const still = drawStill(true)
  // Has to become a PNG below, since JPEG can't store transparency.
  const cut = drawStill(false)
  return [
    new File([await still.convertToBlob({ type: 'image/jpeg', quality: 0.95 })], 'sample-photo.jpg'),
    new File([await cut.convertToBlob({ type: 'image/png' })], 'sample-cut.png'),
    new File([SAMPLE_LOGOS.symbolBeside], 'sample-logo.svg'),
  ]
}

const WIDTH = 1800
const HEIGHT = 1200

/** Three fruits on a table, on request without table and wall. */
function drawStill(withRoom: boolean): OffscreenCanvas {
  const canvas = new OffscreenCanvas(WIDTH, HEIGHT)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Could not draw the picture.')
  const shade = (x: number, y: number, radius: number, colors: string[]) => {
    const gradient = context.createRadialGradient(x, y, 0, x, y, radius)
    // Spreads the colours evenly: four land at 0, 1/3, 2/3 and 1. It takes at least two, as one
    // would divide zero by zero.
    for (const [index, color] of colors.entries()) gradient.addColorStop(index / (colors.length - 1), color)
    context.fillStyle = gradient
  }
  if (withRoom) {
    shade(400, 200, 1700, ['#f6e3c5', '#b98f6d', '#3a3038'])
    context.fillRect(0, 0, WIDTH, HEIGHT)
    shade(600, 850, 1400, ['#a9714b', '#6d3f2a', '#22161a'])
    context.fillRect(0, 780, WIDTH, HEIGHT)
  }
  const fruits: [x: number, radius: number, colors: string[]][] = [
    [480, 250, ['#fff1d6', '#f59e0b', '#c2410c', '#451a03']],
    [980, 290, ['#ffe4e6', '#e11d48', '#9f1239', '#3b0713']],
    [1440, 210, ['#f7fee7', '#84cc16', '#3f6212', '#14240a']],
  ]
  for (const [x, radius, colors] of fruits) {
    // Puts the lowest point of each fruit at 980: a radius of 250 gives a centre at 730.
    const y = 980 - radius
    if (withRoom) {
      context.filter = 'blur(24px)'
      context.fillStyle = 'rgb(20 8 10 / 0.6)'
      context.beginPath()
      context.ellipse(x + radius * 0.4, 985, radius * 1.1, radius * 0.16, 0, 0, 2 * Math.PI)
      context.fill()
      // The filter stays on the context, so without this the fruit itself would be blurred too.
      context.filter = 'none'
    }
    shade(x - radius * 0.4, y - radius * 0.4, radius * 1.7, colors)
    context.beginPath()
    context.arc(x, y, radius, 0, 2 * Math.PI)
    context.fill()
  }
  return canvas
}
