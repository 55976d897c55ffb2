/*
 * Builds the stage for one figure: the figure itself, its lights, a ground where one is wanted,
 * and a camera. The mode chooses the figure once, at creation. Everything else runs through
 * `apply`, which is called here with the first data and can be called again with later data of the
 * same mode. The lights and the camera are kept and only changed, so the scene need not be
 * rebuilt.
 */
import {
  DirectionalLight,
  HemisphereLight,
  Mesh,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  ShadowMaterial,
} from 'three'
import type { PoseMode } from '#shared/poser/pose-prompt.ts'
import type { ReposerData } from '#shared/poser/reposer-data.ts'
import { CAMERA_FARTHEST, CAMERA_TARGET, type SeenData } from '../pose-camera.ts'
import { createHandFigure } from './hand-figure.ts'
import { createPersonFigure } from './person-figure.ts'
import type { PoseFigure } from './pose-figure.ts'
import { disposeOf } from './shapes.ts'

/**
 * `hasGround` also decides whether the key light casts shadows, since the ground is there to show
 * them.
 */
const FIGURES: Record<PoseMode, { create: () => PoseFigure; hasGround: boolean }> = {
  person: { create: createPersonFigure, hasGround: true },
  hand: { create: createHandFigure, hasGround: false },
}
const RADIANS = Math.PI / 180
/** In this measure of light, prompts and picture agree about the colours: more would bleach them, less hide them. */
const FULL_LIGHT = 0.6 * Math.PI

/** A figure in its light, and the camera that looks at it: all that a picture of it takes. */
export interface PosedScene {
  scene: Scene
  camera: PerspectiveCamera
  figure: PoseFigure
  /** Everything may change but what kind of figure it is. */
  apply: (data: SeenData) => void
  dispose: () => void
}

export function createPosedScene(data: SeenData): PosedScene {
  const { create, hasGround } = FIGURES[data.mode]
  const figure = create()
  const scene = new Scene()
  const keyLight = createKeyLight(hasGround)
  const fillLight = new DirectionalLight(0xa9c0ff, 0.5 * FULL_LIGHT)
  fillLight.position.set(-3, 2, -3)
  scene.add(figure.object, new HemisphereLight(0xffffff, 0xb4b8c4, 0.85 * FULL_LIGHT), keyLight, fillLight)
  if (hasGround) scene.add(createGround())
  // The aspect of 1 is only a start: `drawPicture` sets it to that of the canvas before each
  // drawing.
  const camera = new PerspectiveCamera(data.fov, 1, 0.1, CAMERA_FARTHEST)

  function apply(changed: SeenData): void {
    figure.apply(changed)
    placeLight(keyLight, changed.light)
    camera.fov = changed.fov
    camera.updateProjectionMatrix()
    // The position has to be set before `lookAt`, which works out the turn from where the camera
    // is.
    camera.position.copy(changed.camera)
    camera.lookAt(CAMERA_TARGET.x, CAMERA_TARGET.y, CAMERA_TARGET.z)
    // The camera is not part of the scene. Updating its matrix here lets whatever aims through it
    // before the next drawing use the new view.
    camera.updateMatrixWorld()
  }
  apply(data)

  return { scene, camera, figure, apply, dispose: () => disposeOf(scene) }
}

function createKeyLight(castShadow: boolean): DirectionalLight {
  const light = new DirectionalLight(0xffffff, 1.25 * FULL_LIGHT)
  light.castShadow = castShadow
  const { shadow } = light
  shadow.mapSize.set(1024, 1024)
  shadow.bias = -0.0006
  // Bounds of the box, 4 by 4 across and seen from the light, in which shadows are drawn. What
  // leaves it casts none.
  Object.assign(shadow.camera, { near: 0.5, far: 12, left: -2, right: 2, top: 2, bottom: -2 })
  return light
}

/**
 * The light moves on a sphere of radius 5 whose centre is 1.2 above the origin. Azimuth 90 and
 * elevation 0 give (0, 1.2, 5); elevation 30 raises it to 3.7.
 */
function placeLight(light: DirectionalLight, { azimuth, elevation }: ReposerData['light']): void {
  const across = 5 * Math.cos(elevation * RADIANS)
  const height = 5 * Math.sin(elevation * RADIANS) + 1.2
  light.position.set(across * Math.cos(azimuth * RADIANS), height, across * Math.sin(azimuth * RADIANS))
}

/** Shows nothing but the shadow on it. */
function createGround(): Mesh {
  const ground = new Mesh(new PlaneGeometry(30, 30), new ShadowMaterial({ opacity: 0.16 }))
  // A plane is made upright, facing z. This turn lays it flat with its front up, at height 0.
  ground.rotation.x = -Math.PI / 2
  ground.receiveShadow = true
  return ground
}
