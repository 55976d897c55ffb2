import {
  Group,
  Mesh,
  MeshBasicMaterial,
  type PerspectiveCamera,
  type Ray,
  SphereGeometry,
  type Vector3,
} from 'three'
import type { HandleSpec } from './pose-figure.ts'

/** So near to the pointer a handle has its full size; it begins to grow this much further out. */
const NEAR_PX = 32
const GROWING_PX = 60
/** A dot is small. It can also be taken from so many of its radii beside it. */
const REACH = 2.7

export interface PoseHandles {
  object: Group
  /** What is pulled from where the pointer shows: the dot that is seen there, else the nearest one within reach. */
  gripAt: (ray: Ray) => string | null
  /** Moves them to what they follow. They are as large on the picture, however far away that is. */
  update: (camera: PerspectiveCamera, active: string | null, pixelsAway: (place: Vector3) => number) => void
}

/** Dots that show through the body, so that what is behind it can be pulled too. */
export function createPoseHandles(specs: readonly HandleSpec[]): PoseHandles {
  const object = new Group()
  const handles = specs.map(({ grip, color, size, follows }) => {
    const dot = new Group()
    const halo = sphere(1.42, 0xffffff, 1)
    const core = sphere(1, color, 2)
    object.add(dot.add(halo, core))
    return { grip, size, follows, dot, halo, core }
  })

  return {
    object,
    gripAt(ray) {
      const near = handles
        .map(({ grip, dot: { position, scale } }) => ({
          grip,
          radiiAway: ray.distanceToPoint(position) / scale.x,
          depth: ray.origin.distanceTo(position),
        }))
        .filter(({ radiiAway }) => radiiAway < REACH)
      const seen = near.filter(({ radiiAway }) => radiiAway < 1).toSorted((a, b) => a.depth - b.depth)
      const [nearest] = near.toSorted((a, b) => a.radiiAway - b.radiiAway)
      return (seen[0] ?? nearest)?.grip ?? null
    },
    update(camera, active, pixelsAway) {
      const halfHeight = Math.tan((camera.fov * Math.PI) / 360)
      for (const { grip, size, follows, dot, halo, core } of handles) {
        follows().getWorldPosition(dot.position)
        const isActive = grip === active
        const away = pixelsAway(dot.position)
        const near = isActive ? 1 : Math.min(1, Math.max(0, 1 - (away - NEAR_PX) / GROWING_PX))
        const share = (0.0085 + 0.0155 * near) * size
        const distance = camera.position.distanceTo(dot.position)
        dot.scale.setScalar(Math.max(distance * halfHeight * share, 0.002))
        core.material.opacity = 0.55 + 0.45 * near
        halo.material.opacity = isActive ? 0.95 : 0.2 + 0.3 * near
      }
    },
  }
}

function sphere(radius: number, color: number, renderOrder: number): Mesh<SphereGeometry, MeshBasicMaterial> {
  const look = { color, transparent: true, depthTest: false, depthWrite: false }
  const mesh = new Mesh(new SphereGeometry(radius, 20, 14), new MeshBasicMaterial(look))
  mesh.renderOrder = renderOrder
  return mesh
}
