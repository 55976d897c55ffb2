import { type PerspectiveCamera, Raycaster, Vector2, type Vector3 } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { type Xyz, xyz } from '#shared/poser/pose-values.ts'
import { CAMERA_TARGET, type SeenData } from '../pose-camera.ts'
import { drawPoseThumb } from './capture-pose.ts'
import type { PoseOnly } from './pose-figure.ts'
import { createPoseHandles } from './pose-handles.ts'
import { drawPicture, holdPoseRenderer } from './pose-renderer.ts'
import { createPosedScene } from './posed-scene.ts'
import type { Aim } from './pulling.ts'
import { gripOf } from './shapes.ts'

/** In pixels of the window. */
export interface ScreenPoint {
  x: number
  y: number
}

export interface PosingStage {
  apply: (data: SeenData) => void
  /** In pixels of the picture. */
  resize: (width: number, height: number) => void
  /** The pointer is there, or has left. Answers whether something can be pulled from there. */
  hover: (point: ScreenPoint | null) => boolean
  /** Null when there is nothing to pull: then the pointer turns the camera. */
  grab: (point: ScreenPoint, options: { shiftKey: boolean; mirror: boolean }) => StagePull | null
  /** The figure as a small picture. */
  drawThumb: (data: SeenData) => string | null
  dispose: () => void
}

export interface StagePull {
  /** Answers the pose that comes of it. */
  move: (point: ScreenPoint, shiftKey: boolean) => PoseOnly
  release: () => void
}

interface StageEvents {
  /** The user has turned the camera. */
  look: (camera: Xyz) => void
  /** After each drawing: `failure` when there is no picture. */
  draw: (failure?: unknown) => void
}

/**
 * A figure that can be pulled, on a canvas of the page. It is drawn when something has changed, and never more than
 * once between two pictures of the screen.
 */
export function createPosingStage(
  canvas: HTMLCanvasElement,
  data: SeenData,
  events: StageEvents,
): PosingStage {
  const posed = createPosedScene(data)
  const { scene, camera, figure } = posed
  const handles = createPoseHandles(figure.handles)
  const ring = figure.createTurnRing?.()
  scene.add(handles.object)
  if (ring) scene.add(ring.object)
  const orbit = createOrbit(camera, canvas)
  orbit.addEventListener('change', requestDrawing)
  orbit.addEventListener('end', () => events.look(xyz(...camera.position.toArray())))
  const releaseRenderer = holdPoseRenderer()

  let pointer: ScreenPoint | null = null
  /** What is pulled or, while nothing is, what could be. */
  let active: string | null = null
  let request = 0

  function requestDrawing(): void {
    request ||= requestAnimationFrame(draw)
  }

  function draw(): void {
    request = 0
    ring?.follow()
    placeHandles()
    try {
      drawPicture(posed, canvas)
      events.draw()
    } catch (cause) {
      events.draw(cause)
    }
  }

  function placeHandles(): void {
    handles.update(camera, active, pixelsFromPointer)
  }

  /** In pixels of the layout: a canvas of nodes may show the page larger or smaller. */
  function pixelsFromPointer(place: Vector3): number {
    const { x, y, z } = place.clone().project(camera)
    if (!pointer || z > 1) return Infinity
    const shown = canvas.getBoundingClientRect()
    const across = ((x + 1) / 2 - (pointer.x - shown.left) / shown.width) * canvas.clientWidth
    const down = ((1 - y) / 2 - (pointer.y - shown.top) / shown.height) * canvas.clientHeight
    return Math.hypot(across, down)
  }

  function aimAt({ x, y }: ScreenPoint, shiftKey: boolean): Aim {
    return { ray: rayThrough({ x, y }).ray, camera, shiftKey, x, y }
  }

  function rayThrough({ x, y }: ScreenPoint): Raycaster {
    const shown = canvas.getBoundingClientRect()
    const across = ((x - shown.left) / shown.width) * 2 - 1
    const up = 1 - ((y - shown.top) / shown.height) * 2
    const caster = new Raycaster()
    caster.setFromCamera(new Vector2(across, up), camera)
    return caster
  }

  /** Handles come first: they also lead to what is hidden behind the body. */
  function gripAtPointer(): string | null {
    if (!pointer) return null
    // They have grown since the last drawing if the pointer has come near.
    placeHandles()
    const caster = rayThrough(pointer)
    const handle = handles.gripAt(caster.ray)
    if (handle) return handle
    for (const layer of [ring ? [ring.grip] : [], figure.grips()]) {
      const [hit] = caster.intersectObjects([...layer], false)
      if (hit) return gripOf(hit.object) ?? null
    }
    return null
  }

  return {
    apply(changed) {
      posed.apply(changed)
      requestDrawing()
    },
    resize(width, height) {
      canvas.width = width
      canvas.height = height
      // A canvas of a new size is empty until then.
      draw()
    },
    hover(point) {
      pointer = point
      active = gripAtPointer()
      requestDrawing()
      return active !== null
    },
    grab(point, { shiftKey, mirror }) {
      pointer = point
      const grip = gripAtPointer()
      const pull = grip && figure.grab(grip, aimAt(point, shiftKey), mirror)
      // The picture may be shown larger or smaller than it is laid out.
      orbit.rotateSpeed = canvas.clientHeight / canvas.getBoundingClientRect().height
      if (!pull) return null
      active = grip
      orbit.enabled = false
      requestDrawing()
      return {
        move(to, isShiftHeld) {
          pointer = to
          pull(aimAt(to, isShiftHeld))
          requestDrawing()
          return figure.read()
        },
        release() {
          active = gripAtPointer()
          orbit.enabled = true
          requestDrawing()
        },
      }
    },
    drawThumb: drawPoseThumb,
    dispose() {
      cancelAnimationFrame(request)
      orbit.dispose()
      posed.dispose()
      releaseRenderer()
    },
  }
}

function createOrbit(camera: PerspectiveCamera, canvas: HTMLCanvasElement): OrbitControls {
  const orbit = new OrbitControls(camera, canvas)
  orbit.target.set(CAMERA_TARGET.x, CAMERA_TARGET.y, CAMERA_TARGET.z)
  orbit.enablePan = false
  orbit.enableZoom = false
  // At first it has looked at the ground.
  orbit.update()
  return orbit
}
