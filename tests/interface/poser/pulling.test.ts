/*
 * Pulls a figure or a hand by its handles and checks where the joints end up. Each test builds a
 * posed scene, takes hold of a grip, and moves a simulated pointer to points of the world. Such a
 * point is projected to the screen and turned into a ray, so a pull knows the line of sight but
 * not the depth that was meant. Results are read either from the bones, as world positions, or
 * from the pose data that the figure gives back. Every pose() has a scene of its own, and within a
 * test the pulls build on each other.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Raycaster, Vector2, Vector3 } from 'three'
import { type DigitKey, type HandPose, handPresetPose } from '#shared/poser/hand-pose.ts'
import { type PersonPose, presetPose } from '#shared/poser/person-pose.ts'
import { type Xyz, xyz } from '#shared/poser/pose-values.ts'
import { defaultReposerData, type ReposerData } from '#shared/poser/reposer-data.ts'
import { withCamera } from '#interface/poser/pose-camera.ts'
import { createPosedScene } from '#interface/poser/scene/posed-scene.ts'
import type { Aim } from '#interface/poser/scene/pulling.ts'

const FRONT = xyz(0, 1.1, 3.4)

/** A figure on the real bones, and a pointer that shows at points of its world. */
function pose(changes: Partial<ReposerData>) {
  const data = withCamera({ ...defaultReposerData(), camera: FRONT, ...changes })
  const { scene, camera, figure } = createPosedScene(data)
  scene.updateMatrixWorld(true)

  // The pixel position stays 0 because these pulls go by the ray. Turning a palm goes by pixels,
  // and its test sets x itself.
  function aimAt(point: Vector3, shiftKey = false): Aim {
    const { x, y } = point.clone().project(camera)
    const caster = new Raycaster()
    caster.setFromCamera(new Vector2(x, y), camera)
    return { ray: caster.ray, camera, shiftKey, x: 0, y: 0 }
  }

  // Asks the bone at the moment of the call, so a place that is needed for comparison has to be
  // taken before the pull.
  const place = (grip: string) =>
    figure.handles
      .find((handle) => handle.grip === grip)
      ?.follows()
      .getWorldPosition(new Vector3()) ?? assert.fail(grip)

  return {
    figure,
    camera,
    place,
    aimAt,
    /** Takes hold of it in its middle. Answers how to go on. */
    grab(grip: string, { mirror = false } = {}) {
      // Aiming at the middle of the handle means that there is no offset between pointer and joint
      // to carry along.
      const pull = figure.grab(grip, aimAt(place(grip)), mirror) ?? assert.fail(`${grip} can't be pulled`)
      return (to: Vector3, shiftKey?: boolean) => pull(aimAt(to, shiftKey))
    },
    person: () => figure.read().person as PersonPose,
    hand: () => figure.read().hand as HandPose,
  }
}

function assertNear(actual: Vector3, expected: Vector3, message: string, distance = 0.005): void {
  assert.ok(
    actual.distanceTo(expected) < distance,
    `${message}: ${actual
      .toArray()
      .map((part) => part.toFixed(3))
      .join(' ')}`,
  )
}

/** How far a joint jumps at most while its hand or foot goes a way by centimetres, seen from its shoulder or hip. */
function wildestJump(camera: Xyz, grip: string, joint: string, way: readonly Vector3[]): number {
  const figure = pose({ camera, person: presetPose('sit') })
  // Shoulder or hip of the sitting figure in its own space, turned into world space once before
  // anything moves. The points of a way are offsets from there.
  const root = grip === 'handL' ? new Vector3(0.185, 0.4, 0) : new Vector3(0.095, -0.04, 0)
  const from = figure.figure.object.localToWorld(root)
  const pull = figure.grab(grip)
  let wildest = 0
  for (const [at, start] of way.slice(0, -1).entries()) {
    const end = way[at + 1] ?? start
    // Goes to the start of the section before measuring, so that the first reach from the resting
    // pose does not count as a jump.
    pull(from.clone().add(start))
    // The share grows by 0.01 / length, which makes every step one centimetre. A section of 0.4 is
    // walked in steps of 0.025.
    for (let share = 0; share <= 1; share += 0.01 / start.distanceTo(end)) {
      const before = figure.place(joint)
      pull(start.clone().lerp(end, share).add(from))
      wildest = Math.max(wildest, before.distanceTo(figure.place(joint)))
    }
  }
  return wildest
}

test('no limb flips over while it is pulled before, beside, above and behind the body', () => {
  const side = xyz(3.4, 0.95, 0)
  const at = (x: number, y: number, z: number) => new Vector3(x, y, z)
  // Ways that run in x and y are seen from the front, and those in y and z from the side, so that
  // the pointer always moves across the view and not into its depth.
  const ways: [camera: Xyz, grip: string, joint: string, way: Vector3[]][] = [
    // Beside the body, over the face to the other shoulder, above the head, and down across the chest.
    [
      FRONT,
      'handL',
      'elbowL',
      [at(0.3, -0.3, 0), at(0.3, 0.1, 0), at(-0.3, 0.25, 0), at(-0.1, 0.5, 0), at(-0.3, -0.3, 0)],
    ],
    // From the knee over the head, and behind the back.
    [side, 'handL', 'elbowL', [at(0, -0.4, 0.3), at(0, 0.2, 0.4), at(0, 0.5, 0.1), at(0, 0.2, 0.4)]],
    [side, 'handL', 'elbowL', [at(0, -0.3, 0.2), at(0, -0.5, 0), at(0, -0.3, -0.3)]],
    // A kick, and a step back.
    [side, 'footL', 'kneeL', [at(0, -0.6, 0.1), at(0, -0.4, 0.6), at(0, 0.4, 0.6), at(0, -0.5, 0.3)]],
    [side, 'footL', 'kneeL', [at(0, -0.5, 0.3), at(0, -0.6, -0.3)]],
    [FRONT, 'footL', 'kneeL', [at(0, -0.5, 0), at(0.6, -0.2, 0), at(-0.4, -0.4, 0)]],
  ]
  for (const [camera, grip, joint, way] of ways) {
    const jump = wildestJump(camera, grip, joint, way)
    // The joint may go up to three times as far as the centimetre that the hand or foot moved. A
    // limb that flips over goes much further in one step.
    assert.ok(jump < 0.03, `${joint} jumps by ${jump.toFixed(3)} on the way to ${way[1]?.toArray().join()}`)
  }
})

test('knees bend forward and up, never the other way, also with the feet ahead on the ground', () => {
  const figure = pose({ camera: xyz(3.4, 0.95, 0), person: presetPose('sit') })
  // First the hips go down, then the foot goes ahead. The order matters, as the second pull starts
  // from the crouching pose that the first one left.
  figure.grab('hips')(new Vector3(0, 0.3, 0))
  figure.grab('footL')(new Vector3(0.095, 0.1, 0.7))
  const [hip, knee, foot] = [figure.place('hips'), figure.place('kneeL'), figure.place('footL')]
  assertNear(foot, new Vector3(0.095, 0.1, 0.7), 'the foot', 0.03)
  // The knee has to be above the foot, and at most 4 cm below the hips. A knee that bent the wrong
  // way would sink under that line.
  assert.ok(knee.y > Math.max(hip.y - 0.04, foot.y), `the knee is at ${knee.y}`)
})

test('the feet stay where they are while hips and chest move', () => {
  for (const [grip, to] of [
    ['hips', new Vector3(0.1, 0.7, 0)],
    ['chest', new Vector3(0.25, 1.22, 0)],
  ] as const) {
    const figure = pose({ person: presetPose('stand', 0.6) })
    const feet = [figure.place('footL'), figure.place('footR')]
    figure.grab(grip)(to)
    // The pulled part may miss its target by 5 cm, since the legs limit it. The feet are held to 5
    // mm.
    assertNear(figure.place(grip), to, grip, 0.05)
    for (const [at, foot] of (['footL', 'footR'] as const).entries()) {
      assertNear(figure.place(foot), feet[at] ?? assert.fail(), `${foot} with the ${grip}`)
    }
  }
})

test('hips and feet keep to the stage', () => {
  const figure = pose({ person: presetPose('stand') })
  figure.grab('hips')(new Vector3(0, 2, 0))
  // The pointer asks for far more, but the root stops at its upper limit of 0.5.
  assert.equal(figure.person().root.y, 0.5)
  const standing = pose({ person: presetPose('sit') })
  // The target lies 0.4 below the ground, and the foot must stay above it.
  standing.grab('footR')(new Vector3(-0.095, -0.4, 0.42))
  assert.ok(standing.place('footR').y > 0.019)
})

test('damaged data leads neither the figure nor the camera out of the picture', () => {
  const person = { ...presetPose('stand'), root: xyz(1e300, -9, 0) }
  // The squares of such numbers overflow to Infinity, so distances could turn into Infinity or NaN
  // on the way to the picture.
  const figure = pose({ person, camera: xyz(1e308, 0, 0) })
  const { x, y, z } = figure.place('chest').project(figure.camera)
  // A projected point is in the picture while its parts lie between -1 and 1. NaN fails here too,
  // because Math.max passes it on and no comparison with it is true.
  assert.ok(Math.max(Math.abs(x), Math.abs(y), Math.abs(z)) < 1, `${x} ${y} ${z}`)
})

test('pressing and releasing Shift in the middle of a pull moves nothing by itself', () => {
  const figure = pose({ person: presetPose('stand') })
  const pull = figure.grab('handL')
  const pointer = new Vector3(0.4, 1.1, 0)
  pull(pointer)
  // The pointer rests while Shift changes. The pull has to start anew from where the hand is at
  // each change, or the hand would leap to the other plane of movement.
  for (const shiftKey of [true, false, true]) {
    const before = figure.place('handL')
    pull(pointer, shiftKey)
    assertNear(figure.place('handL'), before, `Shift ${shiftKey}`)
  }
  // Upward is away from the camera now, at the same height.
  const before = figure.place('handL')
  // The camera stands at z = 3.4, so away from it means a smaller z: the pointer rises by 3 cm,
  // and the hand goes back by more than that.
  pull(pointer.clone().setY(1.13), true)
  const after = figure.place('handL')
  assert.ok(after.z < before.z - 0.03 && Math.abs(after.y - before.y) < 0.005, `${after.z} ${after.y}`)
})

test('with the mirror, the other side of a turned figure does the same', () => {
  const figure = pose({ person: presetPose('stand', 1) })
  figure.grab('handL', { mirror: true })(new Vector3(0.3, 1.5, 0))
  // The figure is turned, so its sides mirror each other in its own space and not in the world.
  // There the mirror image only has the opposite x.
  const own = (grip: string) => figure.figure.object.worldToLocal(figure.place(grip))
  const left = own('handL')
  assertNear(own('handR'), left.setX(-left.x), 'the right hand', 0.01)

  figure.grab('elbowL', { mirror: true })(figure.place('elbowL').add(new Vector3(0.1, 0.1, 0)))
  const { swivel } = figure.person()
  // The lower bound is needed because 0 === -0 is true: an elbow that did not turn at all would
  // pass the second check.
  assert.ok(Math.abs(swivel.armL) > 0.1 && swivel.armR === -swivel.armL, JSON.stringify(swivel))
})

test('turning an elbow leaves shoulder and hand where they are', () => {
  const figure = pose({ person: presetPose('sit') })
  const [hand, elbow] = [figure.place('handL'), figure.place('elbowL')]
  const pull = figure.grab('elbowL')
  // A pull to the very place where it was taken hold of must change nothing. The real pull comes
  // after that.
  pull(elbow)
  assertNear(figure.place('elbowL'), elbow, 'an elbow that was only touched')
  pull(elbow.clone().add(new Vector3(0.1, 0.05, 0)))
  assertNear(figure.place('handL'), hand, 'the hand')
  // Shoulder and hand are fixed and the bones keep their length, so the elbow can only go round
  // the line between them. It follows the pointer in part, which is why 0.03 of the 0.1 is enough.
  assert.ok(figure.place('elbowL').x > elbow.x + 0.03)
})

test('a head looks where it is pulled, but not over its back', () => {
  const figure = pose({ person: presetPose('stand'), camera: xyz(0, 4, 0.01) })
  // Seen from above, the pointer can go behind the head: the figure looks along +z, and the target
  // is at z = -0.5. The turn has to stop at 1.05 radians, about 60 degrees.
  figure.grab('head')(new Vector3(0.2, 1.54, -0.5))
  const { x, y, z } = figure.person().rot.neck ?? assert.fail()
  assert.ok(Math.abs(Math.hypot(x, y, z) - 1.05) < 0.02, `${x} ${y} ${z}`)
})

test('a fingertip that is pulled down curls its finger bit by bit, and pulled up straightens it', () => {
  const flat = { ...handPresetPose('open', 'R'), wrist: xyz(0, 0, 0) }
  const fist = { ...handPresetPose('grip', 'R'), wrist: xyz(0, 0, 0) }
  for (const [hand, direction] of [
    [flat, -1],
    [fist, 1],
  ] as const) {
    const figure = pose({ mode: 'hand', hand })
    const tip = figure.place('index')
    const pull = figure.grab('index')
    pull(tip)
    // The list starts with the curl of the preset, so a jump at the first touch would show up as
    // well.
    const curls = [hand.fingers.index.curl]
    assert.ok(Math.abs(figure.hand().fingers.index.spread - hand.fingers.index.spread) < 0.05)
    for (let step = 0; step <= 20; step += 1) {
      pull(tip.clone().add(new Vector3(0, direction * step * 0.03, 0)))
      curls.push(figure.hand().fingers.index.curl)
    }
    // Pulling down raises the curl and pulling up lowers it. Multiplied by -direction, progress is
    // positive in both cases, and one range serves for both.
    const changes = curls.slice(1).map((curl, at) => (curl - (curls[at] ?? 0)) * -direction)
    assert.ok(
      changes.every((change) => change > -0.01 && change < 0.15),
      curls.map((curl) => curl.toFixed(2)).join(' '),
    )
    // Without this a finger that never moved would pass.
    assert.ok(Math.abs((curls.at(-1) ?? 0) - (curls[0] ?? 0)) > 0.4)
  }
})

test('a left hand is the mirror image of a right one, thumb and spread included', () => {
  const digits: DigitKey[] = ['thumb', 'index', 'middle', 'ring', 'pinky']
  for (const preset of ['open', 'pinch'] as const) {
    const [right, left] = (['R', 'L'] as const).map((side) =>
      pose({ mode: 'hand', hand: handPresetPose(preset, side) }),
    )
    for (const digit of digits) {
      const tip = right?.place(digit) ?? assert.fail()
      // Both hands are built separately, and the right fingertip with its x reversed is where the
      // left one has to be.
      assertNear(left?.place(digit) ?? assert.fail(), tip.setX(-tip.x), `${preset} ${digit}`)
    }
  }
})

test('whoever looks at the palm of a raised right hand sees its thumb on the right', () => {
  const { place } = pose({ mode: 'hand', hand: { ...handPresetPose('open', 'R'), wrist: xyz(0, 0, 0) } })
  // The camera looks along -z from the front, so a larger x is further to the right for the
  // viewer.
  assert.ok(place('thumb').x > place('pinky').x)
})

test('a palm turns with the pointer, wherever the camera is', () => {
  const figure = pose({ mode: 'hand', hand: handPresetPose('open', 'L'), camera: xyz(2, 2, -2) })
  const before = figure.figure.object.quaternion.clone()
  const aim = figure.aimAt(new Vector3(0, 0.95, 0))
  // The ray stays the same and only the pixel position moves by 10, which shows that a palm turns
  // by pixels. The view is slanted, so that turning about a fixed world axis would be noticed.
  figure.figure.grab('wrist', aim, false)?.({ ...aim, x: 10 })
  // What was added to the earlier turn. Note that invert() changes 'before' itself.
  const turned = figure.figure.object.quaternion.clone().multiply(before.invert())
  // The w of a quaternion is the cosine of half its angle. Ten pixels give 0.09 radians, which is
  // 0.009 for each.
  assert.ok(Math.abs(2 * Math.acos(turned.w) - 0.09) < 0.001)
  const screenUp = new Vector3(0, 1, 0).applyQuaternion(figure.camera.quaternion)
  // The other three parts point along the axis, scaled by the sine of half the angle, hence the
  // normalizing. The sign counts too: a turn the other way would give the opposite axis.
  assertNear(new Vector3(turned.x, turned.y, turned.z).normalize(), screenUp, 'the axis')
})
