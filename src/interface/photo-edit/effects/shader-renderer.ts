/*
 * Draws pictures through WebGL2 fragment shaders on one offscreen canvas that all calls reuse. A
 * draw fetches or builds the context, then the effect's program, sizes the canvas, uploads the
 * picture unless it was the last one uploaded, sets the uniforms and fills the whole surface.
 * Canvas, texture and programs belong to the shared context, so when it is lost they all go, and
 * the next draw builds them anew.
 */
import { hexToRgb } from '#shared/colors.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { GRADE_BANDS } from '#shared/photo-edit/color-grade.ts'
import {
  mixerKey,
  type ShaderControl,
  type ShaderEffect,
  type ShaderEffectId,
  type ShaderParams,
} from '#shared/photo-edit/shader-effects.ts'
import { shaderFragmentSource, SHADER_VERTEX_SOURCE } from './shader-sources.ts'

interface ShaderProgram {
  program: WebGLProgram
  uniform: (name: string) => WebGLUniformLocation | null
}

interface ShaderContext {
  canvas: OffscreenCanvas
  gl: WebGL2RenderingContext
  programs: Map<ShaderEffectId, ShaderProgram>
  /** The picture that is on the card already. */
  uploaded: ImageBitmap | null
}

/** One for the whole window: the browser keeps only a few of them alive. */
let shared: ShaderContext | null = null

/**
 * Draws a picture through an effect, in the picture's size. The surface that comes back belongs to everybody: copy or
 * encode it before anything is awaited.
 */
export function runShader(bitmap: ImageBitmap, effect: ShaderEffect, params: ShaderParams): OffscreenCanvas {
  const context = shaderContext()
  const { canvas, gl } = context
  const { program, uniform } = shaderProgram(context, effect.id)
  // Setting a canvas's width or height clears it, even to the same number, so this happens only
  // when the size differs.
  if (canvas.width !== bitmap.width || canvas.height !== bitmap.height) {
    canvas.width = bitmap.width
    canvas.height = bitmap.height
  }
  // Compared by identity: the same bitmap with other parameters needs only new uniforms.
  if (context.uploaded !== bitmap) {
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, bitmap)
    context.uploaded = bitmap
  }
  // Uniform calls write to the program in use, so this has to come before them.
  gl.useProgram(program)
  gl.viewport(0, 0, canvas.width, canvas.height)
  gl.uniform2f(uniform('uSize'), canvas.width, canvas.height)
  for (const control of effect.controls) bindControl(gl, uniform, control, params)
  gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
  return canvas
}

function shaderContext(): ShaderContext {
  if (shared?.gl.isContextLost()) shared = null
  shared ??= createContext()
  return shared
}

function createContext(): ShaderContext {
  const canvas = new OffscreenCanvas(1, 1)
  const gl = canvas.getContext('webgl2', {
    alpha: true,
    premultipliedAlpha: false,
    preserveDrawingBuffer: true,
    antialias: false,
    depth: false,
  })
  if (!gl) throw failure('errors.effect.noGraphics')
  const context: ShaderContext = { canvas, gl, programs: new Map(), uploaded: null }
  // The event may arrive after shaderContext has made a successor, hence the comparison with this
  // very context.
  canvas.addEventListener('webglcontextlost', (event) => {
    event.preventDefault()
    // Its programs are gone for good, also when the browser gives the context back.
    if (shared === context) shared = null
  })

  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer())
  // Corners in strip order: the first three make one triangle, the last three the other, and
  // together they cover the viewport.
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW)
  gl.enableVertexAttribArray(0)
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0)
  // It stays bound to unit 0, where runShader uploads and where a sampler that is never set reads.
  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture())
  // The default minifying filter wants mipmaps, and none are made: without LINEAR the texture
  // would be incomplete and read as black.
  for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) {
    gl.texParameteri(gl.TEXTURE_2D, filter, gl.LINEAR)
  }
  for (const wrap of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) {
    gl.texParameteri(gl.TEXTURE_2D, wrap, gl.CLAMP_TO_EDGE)
  }
  return context
}

function shaderProgram({ gl, programs }: ShaderContext, effect: ShaderEffectId): ShaderProgram {
  const known = programs.get(effect)
  if (known) return known
  const program = gl.createProgram()
  gl.attachShader(program, compile(gl, gl.VERTEX_SHADER, SHADER_VERTEX_SOURCE))
  gl.attachShader(program, compile(gl, gl.FRAGMENT_SHADER, shaderFragmentSource(effect)))
  // Counts only from the next linking on, so it comes first. Slot 0 is the one that createContext
  // has set up, so one buffer setup serves each program.
  gl.bindAttribLocation(program, 0, 'aPos')
  gl.linkProgram(program)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
    throw new Error(gl.getProgramInfoLog(program) || 'Shader link failed.')
  }
  const locations = new Map<string, WebGLUniformLocation | null>()
  const uniform = (name: string) => {
    // Asked with `has`, because null is an answer worth keeping too: the program has no such
    // active uniform, and WebGL ignores values set on a null location.
    const location = locations.has(name) ? locations.get(name) : gl.getUniformLocation(program, name)
    locations.set(name, location ?? null)
    return location ?? null
  }
  const built = { program, uniform }
  programs.set(effect, built)
  return built
}

function compile(gl: WebGL2RenderingContext, type: number, source: string): WebGLShader {
  const shader = gl.createShader(type)
  if (!shader) throw failure('errors.effect.shader')
  gl.shaderSource(shader, source)
  gl.compileShader(shader)
  if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) {
    throw new Error(gl.getShaderInfoLog(shader) || failureSentence('errors.effect.shader'))
  }
  return shader
}

/** The control `shadowTone` is the shader's `uShadowTone`. */
function bindControl(
  gl: WebGL2RenderingContext,
  uniform: ShaderProgram['uniform'],
  control: ShaderControl,
  params: ShaderParams,
): void {
  const location = uniform(`u${control.key.charAt(0).toUpperCase()}${control.key.slice(1)}`)
  const value = (key: string) => Number(params[key])
  switch (control.kind) {
    case 'choice':
      gl.uniform1i(location, value(control.key))
      break
    case 'range':
      gl.uniform1f(location, value(control.key))
      break
    case 'color': {
      // A colour that gives null is drawn as black. Bytes become shares of one: 255, 128, 0 goes
      // up as 1, 0.502, 0.
      const { r, g, b } = hexToRgb(String(params[control.key])) ?? { r: 0, g: 0, b: 0 }
      gl.uniform3f(location, r / 255, g / 255, b / 255)
      break
    }
    case 'span':
      gl.uniform2f(location, value(control.fromKey), value(control.toKey))
      break
    case 'mixer': {
      // Three numbers in a row for each band, in the order of GRADE_BANDS: uniform3fv reads them
      // as one vec3 per band.
      const bands = GRADE_BANDS.flatMap((band) => [
        value(mixerKey(band, 'Hue')),
        value(mixerKey(band, 'Sat')),
        value(mixerKey(band, 'Lum')),
      ])
      gl.uniform3fv(location, bands)
      const neutrals = ['whiteLum', 'whiteKey', 'blackLum', 'blackKey']
      gl.uniform4fv(uniform('uNeutrals'), neutrals.map(value))
      break
    }
    case 'heading':
      break
  }
}
