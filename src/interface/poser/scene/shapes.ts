import {
  type BufferGeometry,
  CapsuleGeometry,
  CylinderGeometry,
  DoubleSide,
  type Material,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  SphereGeometry,
} from 'three'
import { MANNEQUIN_COLORS } from '#shared/poser/person-pose.ts'

type Triple = readonly [x: number, y: number, z: number]

/** How far a shell over the back stays away from the sides, in radians. */
const SHELL_MARGIN = 0.3
const SHELL_SPAN = Math.PI - 2 * SHELL_MARGIN

export function ball(radius: number): SphereGeometry {
  return new SphereGeometry(radius, 20, 14)
}

export function capsule(
  radius: number,
  straight: number,
  capSegments: number,
  around: number,
): CapsuleGeometry {
  return new CapsuleGeometry(radius, straight, capSegments, around)
}

export function skin(color: number, roughness = 0.6): MeshStandardMaterial {
  return new MeshStandardMaterial({ color, roughness, metalness: 0.03 })
}

export function addMesh(
  parent: Object3D,
  geometry: BufferGeometry,
  material: Material,
  at: Triple = [0, 0, 0],
  scale: Triple = [1, 1, 1],
): Mesh {
  const mesh = new Mesh(geometry, material)
  mesh.position.set(...at)
  mesh.scale.set(...scale)
  parent.add(mesh)
  return mesh
}

/** A part of the body that can be taken hold of. It moves what the name says. */
export function gripOf(part: Object3D): string | undefined {
  return part.userData['grip'] as string | undefined
}

export function setGrip<Part extends Mesh>(mesh: Part, grip: string): Part {
  mesh.userData['grip'] = grip
  return mesh
}

/** Marks what is the back, so that a model can't take it for the front. */
export function shellMaterial(): MeshStandardMaterial {
  const color = MANNEQUIN_COLORS.back
  return new MeshStandardMaterial({ color, emissive: color, emissiveIntensity: 0.4, side: DoubleSide })
}

export function ballShell(radius: number): SphereGeometry {
  return new SphereGeometry(radius, 20, 14, Math.PI + SHELL_MARGIN, SHELL_SPAN)
}

export function tubeShell(radius: number, height: number): CylinderGeometry {
  return new CylinderGeometry(radius, radius, height, 20, 1, true, Math.PI / 2 + SHELL_MARGIN, SHELL_SPAN)
}

/** Frees the graphics card of everything below. */
export function disposeOf(object: Object3D): void {
  object.removeFromParent()
  object.traverse((part) => {
    if (!(part instanceof Mesh)) return
    const { geometry, material } = part as Mesh
    geometry.dispose()
    for (const each of [material].flat()) each.dispose()
  })
}
