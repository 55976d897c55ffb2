/*
 * Builds a flat ring with an arrow and, on the same circle, a thicker unseen ring that catches the
 * pointer. Nothing here notices that the figure has moved, so `follow` must be called before a
 * drawing.
 */
import { ConeGeometry, Group, Mesh, MeshBasicMaterial, type Object3D, TorusGeometry } from 'three'
import { TURN_RING } from './person-pulls.ts'
import { addMesh, setGrip } from './shapes.ts'

const RADIUS = 0.46

/** Lies on the ground around a figure, shows where it faces, and turns it. */
export interface TurnRing {
  object: Object3D
  grip: Mesh
  follow: () => void
}

export function createTurnRing(figure: Object3D): TurnRing {
  const object = new Group()
  const look = (color: number, opacity: number) =>
    new MeshBasicMaterial({ color, opacity, transparent: true, depthWrite: false })
  addMesh(object, flatRing(0.011, 8, 64), look(0x818cf8, 0.55))
  const arrow = new ConeGeometry(0.05, 0.11, 12).rotateX(Math.PI / 2)
  addMesh(object, arrow, look(0x6366f1, 0.8), [0, 0, 0.5])
  // A thin ring is hard to hit.
  const grip = setGrip(addMesh(object, flatRing(0.075, 6, 32), look(0xffffff, 0)), TURN_RING)
  // Raycasting in three.js doesn't look at `visible`: the ring can still be hit, while the
  // renderer skips it.
  grip.visible = false
  return {
    object,
    grip,
    follow() {
      // With its tube of 0.011, the shown ring begins 0.001 above a ground at height 0.
      object.position.set(figure.position.x, 0.012, figure.position.z)
      object.rotation.y = figure.rotation.y
    },
  }
}

function flatRing(tube: number, aroundTube: number, aroundRing: number): TorusGeometry {
  return new TorusGeometry(RADIUS, tube, aroundTube, aroundRing).rotateX(Math.PI / 2)
}
