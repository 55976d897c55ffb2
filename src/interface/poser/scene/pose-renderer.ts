import { CanvasTexture, type PerspectiveCamera, type Scene, SRGBColorSpace, WebGLRenderer } from 'three'

/** Switching from person to hand must not start the graphics card anew. */
const POSE_RENDERER_IDLE_MS = 2000

export interface Picture {
  scene: Scene
  camera: PerspectiveCamera
}

interface Renderer {
  surface: OffscreenCanvas
  gl: WebGLRenderer
  backdrop: CanvasTexture<OffscreenCanvas>
}

/** One for the whole window: the browser keeps only a few of them alive. */
let shared: Renderer | null = null
let users = 0
let idleTimer: ReturnType<typeof setTimeout> | undefined

/** Keeps the renderer while figures are shown. Answers what gives it back. */
export function holdPoseRenderer(): () => void {
  users += 1
  clearTimeout(idleTimer)
  let isHeld = true
  return () => {
    if (!isHeld) return
    isHeld = false
    users -= 1
    if (users === 0) idleTimer = setTimeout(dropRenderer, POSE_RENDERER_IDLE_MS)
  }
}

/** Draws onto a canvas of the page, in the canvas's size. Fails where the browser has no WebGL. */
export function drawPicture({ scene, camera }: Picture, target: HTMLCanvasElement): void {
  const context = target.getContext('2d')
  const { width, height } = target
  if (!context || width < 1 || height < 1) return
  const { surface, gl, backdrop } = poseRenderer()
  // It only grows: a new size costs more than the drawing.
  if (surface.width < width || surface.height < height) {
    gl.setSize(Math.max(surface.width, width), Math.max(surface.height, height), false)
  }
  gl.setViewport(0, 0, width, height)
  gl.setScissor(0, 0, width, height)
  scene.background = backdrop
  camera.aspect = width / height
  camera.updateProjectionMatrix()
  gl.render(scene, camera)
  context.drawImage(surface, 0, surface.height - height, width, height, 0, 0, width, height)
}

function poseRenderer(): Renderer {
  if (shared?.gl.getContext().isContextLost()) dropRenderer()
  shared ??= createRenderer()
  return shared
}

function createRenderer(): Renderer {
  const surface = new OffscreenCanvas(1, 1)
  const gl = new WebGLRenderer({ canvas: surface, antialias: true })
  gl.shadowMap.enabled = true
  gl.setScissorTest(true)
  return { surface, gl, backdrop: createBackdrop() }
}

function dropRenderer(): void {
  shared?.backdrop.dispose()
  shared?.gl.dispose()
  shared?.gl.forceContextLoss()
  shared = null
}

function createBackdrop(): CanvasTexture<OffscreenCanvas> {
  const canvas = new OffscreenCanvas(16, 256)
  const context = canvas.getContext('2d')
  const gradient = context?.createLinearGradient(0, 0, 0, canvas.height)
  if (context && gradient) {
    gradient.addColorStop(0, '#f7f8fb')
    gradient.addColorStop(0.55, '#eceef3')
    gradient.addColorStop(1, '#dfe2ea')
    context.fillStyle = gradient
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  const backdrop = new CanvasTexture(canvas)
  backdrop.colorSpace = SRGBColorSpace
  return backdrop
}
