/*
 * Runs shader effects inside a browser page and hands back plain colours or times. Pictures are
 * built pixel by pixel, drawn through drawShader or runShader with sanitized parameters, and read
 * back from a 2D canvas where a result is wanted. Another function takes the WebGL context away
 * and waits until it is back, and the timing sets the shader against a bare WebGL copy of the same
 * picture.
 */
import { shaderEffect, sanitizeShaderParams, type ShaderEffectId } from '#shared/photo-edit/shader-effects.ts'
import { drawShader } from '#interface/photo-edit/effects/draw-shader.ts'
import { runShader } from '#interface/photo-edit/effects/shader-renderer.ts'

export { startGradeRenderService } from '#interface/photo-edit/effects/grade-render-service.ts'

type Color = [red: number, green: number, blue: number, alpha: number]

/**
 * Side of each square field in pixels. The sample in the middle lies 100 pixels from the next
 * colour, which keeps the blending at an edge away from it.
 */
const FIELD = 200

/** What an effect makes of even fields of colour: the middle of each. */
export async function colorsUnder(id: ShaderEffectId, changes: object, colors: Color[]): Promise<Color[]> {
  const picture = new ImageData(FIELD * colors.length, FIELD)
  for (let at = 0; at < picture.data.length; at += 4) {
    // Four bytes make a pixel. With two colours the picture is 400 wide, so byte 2400 is pixel
    // 600, column 200, and belongs to the second field.
    const column = (at / 4) % picture.width
    picture.data.set(colors[Math.floor(column / FIELD)] ?? [0, 0, 0, 0], at)
  }
  const canvas = document.createElement('canvas')
  const effect = shaderEffect(id)
  drawShader(canvas, await createImageBitmap(picture), effect, sanitizeShaderParams(effect, changes))
  const drawn = canvas.getContext('2d')
  return colors.map((_color, field) => {
    // Counts in pixels of the picture, so drawShader has to draw at that size. The second field is
    // read at 300, 100.
    const pixel = drawn?.getImageData((field + 0.5) * FIELD, FIELD / 2, 1, 1).data
    return Array.from(pixel ?? []) as Color
  })
}

/** As when the graphics driver starts anew. The browser gives the old surface its context back at once. */
export async function restartGraphics(): Promise<void> {
  const effect = shaderEffect('grade')
  const surface = runShader(
    await createImageBitmap(new ImageData(1, 1)),
    effect,
    sanitizeShaderParams(effect, {}),
  )
  // Asking the surface for webgl2 again returns the context it already has. The extension must be
  // there, or no event would come and the wait would not end.
  const driver = surface.getContext('webgl2')?.getExtension('WEBGL_lose_context')
  // The listener is added before loseContext, so the event cannot be missed.
  const lost = new Promise((resolve) => {
    surface.addEventListener('webglcontextlost', resolve)
  })
  driver?.loseContext()
  await lost
  // WebGL restores a context only if a listener called preventDefault on the lost event. The one
  // above merely resolves, so that call has to come from elsewhere.
  const restored = new Promise((resolve) => {
    surface.addEventListener('webglcontextrestored', resolve)
  })
  // The browser refuses it while the event is still under way.
  setTimeout(() => driver?.restoreContext())
  await restored
}

/** Milliseconds of one slider step in a preview, and of drawing and copying the same picture without an effect. */
export async function timeDitherSteps(width: number, height: number, rounds: number) {
  const noise = new ImageData(width, height)
  // Alpha is full, and the colours run from 0 to 250 by a fixed rule, so the picture is the same
  // on each run.
  for (let at = 0; at < noise.data.length; at += 1) noise.data[at] = at % 4 === 3 ? 255 : (at * 7919) % 251
  const bitmap = await createImageBitmap(noise)
  const canvas = document.createElement('canvas')
  document.body.append(canvas)
  const effect = shaderEffect('dither')
  const drawBare = bareDrawing(bitmap)
  const times: { step: number[]; bare: number[] } = { step: [], bare: [] }
  for (let round = 0; round < rounds; round += 1) {
    // The contrast asked for moves by 0.01 a round, as a slider would. Both drawings are timed in
    // turn, so a slow spell of the machine touches both.
    const params = sanitizeShaderParams(effect, { contrast: 1 + round / 100 })
    times.step.push(await timeDrawing(canvas, () => drawShader(canvas, bitmap, effect, params)))
    times.bare.push(await timeDrawing(canvas, () => drawBare(canvas)))
  }
  return times
}

/** Until its pixels are there: the browser draws later than it is told to. */
async function timeDrawing(canvas: HTMLCanvasElement, draw: () => void): Promise<number> {
  const startedAt = performance.now()
  draw()
  // Reading one pixel back makes the browser finish the drawing before the clock is read.
  canvas.getContext('2d')?.getImageData(0, 0, 1, 1)
  return performance.now() - startedAt
}

function bareDrawing(bitmap: ImageBitmap): (target: HTMLCanvasElement) => void {
  // Set up once, outside the timing; the function returned draws and copies, nothing more.
  const surface = new OffscreenCanvas(bitmap.width, bitmap.height)
  const gl = surface.getContext('webgl2', { premultipliedAlpha: false, preserveDrawingBuffer: true })
  if (!gl) throw new Error('No WebGL2.')
  const program = gl.createProgram()
  const sources = [
    'in vec2 p; out vec2 uv; void main() { uv = p * 0.5 + 0.5; gl_Position = vec4(p, 0, 1); }',
    'precision highp float; uniform sampler2D image; in vec2 uv; out vec4 color; void main() { color = texture(image, uv); }',
  ]
  for (const [index, source] of sources.entries()) {
    const shader = gl.createShader(index === 0 ? gl.VERTEX_SHADER : gl.FRAGMENT_SHADER)
    if (!shader) throw new Error('No shader.')
    // GLSL wants the version on the very first line of the source.
    gl.shaderSource(shader, `#version 300 es\n${source}`)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
  }
  // Counts only for a later link, so it must stay ahead of linkProgram. Location 0 is the one
  // enabled below.
  gl.bindAttribLocation(program, 0, 'p')
  gl.linkProgram(program)
  gl.useProgram(program)
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer())
  // Four corners as a strip make two triangles that fill the surface; the vertex shader turns -1
  // to 1 into 0 to 1 for the texture.
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW)
  gl.enableVertexAttribArray(0)
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0)
  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture())
  // The default filter expects mipmaps. With just level 0 the texture would be incomplete and
  // sample as black.
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR)
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, bitmap)
  return (target) => {
    // Program, buffer and texture are still bound from the setup, so a single call draws the
    // picture again.
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
    target.getContext('2d')?.drawImage(surface, 0, 0)
  }
}
