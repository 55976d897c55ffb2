/*
 * Hangs the visible body on the joints of a rig, so that turning a joint carries its meshes along
 * and nothing here has to be redrawn for a new pose. The meshes made by `put` carry a grip name,
 * cast shadows and are gathered in the list that `dressPerson` returns. The shells that
 * `coverBack` adds afterwards follow the same joints but stay out of that list. Both layers take
 * their bone lengths from `straightPart`, which keeps tubes and shells in line.
 */
import { type BufferGeometry, ConeGeometry, type Material, type Mesh } from 'three'
import { BODY_PROPORTIONS, MANNEQUIN_COLORS } from '#shared/poser/person-pose.ts'
import type { PersonRig } from './person-rig.ts'
import { addMesh, ball, ballShell, capsule, setGrip, shellMaterial, skin, tubeShell } from './shapes.ts'

const BODY = BODY_PROPORTIONS

type Triple = [x: number, y: number, z: number]

/** Puts a body around the bones, and answers what of it can be pulled. */
export function dressPerson({ parts }: PersonRig): Mesh[] {
  const grips: Mesh[] = []
  const body = skin(MANNEQUIN_COLORS.body)
  const arm = skin(MANNEQUIN_COLORS.arm)
  const leg = skin(MANNEQUIN_COLORS.leg)

  // `on` is the joint that carries the mesh, `grip` is what a pull on it takes hold of, and the
  // two often differ: the upper arm hangs on the shoulder, yet pulling it moves the hand.
  function put(
    on: keyof typeof parts,
    shape: BufferGeometry,
    material: Material,
    grip: string,
    at?: Triple,
    scale?: Triple,
  ): Mesh {
    const mesh = setGrip(addMesh(parts[on], shape, material, at, scale), grip)
    mesh.castShadow = true
    grips.push(mesh)
    return mesh
  }

  put('hips', ball(0.13), body, 'hips', [0, 0.01, 0], [1.15, 0.8, 0.85])
  put('hips', bone(0.125, BODY.spine), body, 'hips', [0, BODY.spine / 2, 0], [1.05, 1, 0.8])
  put('spine', bone(0.135, BODY.chest), body, 'chest', [0, BODY.chest / 2, 0], [1.1, 1, 0.78])
  put('chest', ball(0.135), body, 'chest', [0, 0.01, 0], [1.28, 0.62, 0.8])
  put('neck', bone(0.045, 0.08), body, 'head', [0, 0.02, 0])
  put('neck', ball(BODY.headR), body, 'head', [0, BODY.headR, 0], [0.92, 1.06, 0.98])
  // A cone points up along y. The quarter turn makes it point along z, which is the way the figure
  // faces.
  const nose = new ConeGeometry(0.042, 0.09, 12).rotateX(Math.PI / 2)
  const face = skin(MANNEQUIN_COLORS.face)
  put('neck', nose, face, 'head', [0, BODY.headR, 0.85 * BODY.headR]).castShadow = false

  for (const side of ['L', 'R'] as const) {
    const hand = `hand${side}` as const
    put(`shoulder${side}`, ball(0.058), arm, hand)
    put(`shoulder${side}`, bone(0.046, BODY.upperArm), arm, hand, [0, -BODY.upperArm / 2, 0])
    put(`elbow${side}`, ball(0.048), arm, hand)
    put(`elbow${side}`, bone(0.04, BODY.foreArm), arm, hand, [0, -BODY.foreArm / 2, 0])
    put(hand, ball(0.05), arm, hand, [0, -0.03, 0], [0.85, 1.35, 0.5])

    const foot = `foot${side}` as const
    put(`hip${side}`, ball(0.07), leg, foot)
    put(`hip${side}`, bone(0.06, BODY.thigh), leg, foot, [0, -BODY.thigh / 2, 0])
    put(`knee${side}`, ball(0.056), leg, foot)
    put(`knee${side}`, bone(0.05, BODY.shin), leg, foot, [0, -BODY.shin / 2, 0])
    put(`ankle${side}`, ball(0.055), leg, foot, [0, 0, 0], [1, 0.75, 1])
    // The same ball, stretched 1.9 times along z and moved ahead, makes the front of the foot: it
    // ends 0.06 + 0.055 * 1.9 = 0.1645 before the ankle.
    put(`ankle${side}`, ball(0.055), leg, foot, [0, -0.03, 0.06], [1, 0.6, 1.9])
  }
  coverBack(parts)
  return grips
}

/** Thick bones are a little shorter than the way between their joints. */
function bone(radius: number, length: number): BufferGeometry {
  return capsule(radius, straightPart(radius, length), 6, 14)
}

/**
 * Takes 0.65 of the radius off at either end for the round caps. The neck, 0.08 long with radius
 * 0.045, keeps 0.0215; anything shorter than 0.02 is held there, so a short thick bone never gets
 * a negative length.
 */
function straightPart(radius: number, length: number): number {
  return Math.max(length - 1.3 * radius, 0.02)
}

/**
 * Places and scales repeat those of the body in `dressPerson`, with radii a little larger so that
 * the shells lie just outside it. Whoever changes a measure there must change it here too.
 */
function coverBack(parts: PersonRig['parts']): void {
  const shell = shellMaterial()
  addMesh(parts.hips, ballShell(0.133), shell, [0, 0.01, 0], [1.15, 0.8, 0.85])
  addMesh(parts.chest, ballShell(0.138), shell, [0, 0.01, 0], [1.28, 0.62, 0.8])
  addMesh(parts.neck, ballShell(1.025 * BODY.headR), shell, [0, BODY.headR, 0], [0.92, 1.06, 0.98])

  const tubes: [on: 'hips' | 'spine', radius: number, length: number, scale: Triple][] = [
    ['hips', 0.125, BODY.spine, [1.05, 1, 0.8]],
    ['spine', 0.135, BODY.chest, [1.1, 1, 0.78]],
  ]
  for (const [on, radius, length, scale] of tubes) {
    const straight = straightPart(radius, length)
    addMesh(parts[on], tubeShell(1.022 * radius, straight), shell, [0, length / 2, 0], scale)
    for (const end of [-1, 1]) {
      // The caps sit where the straight part ends: for length 0.2 and radius 0.1 that part is 0.07
      // long, so they are centred at 0.065 and 0.135.
      const at: Triple = [0, (length + end * straight) / 2, 0]
      addMesh(parts[on], ballShell(1.022 * radius), shell, at, scale)
    }
  }
}
