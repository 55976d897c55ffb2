/*
 * Checks the sentences that tell a posed figure or hand in words. Some tests hand measured points
 * straight to describePose or describeHand, which makes it easy to hit an exact border. The others
 * go the whole way: data gets a camera, becomes a posed scene, and the figure describes itself as
 * that camera sees it. Most expectations look at single lines, each of which starts with its name
 * and a colon.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { HAND_PRESETS, handPresetPose, type HandPresetId } from '#shared/poser/hand-pose.ts'
import { type PersonPose, presetPose } from '#shared/poser/person-pose.ts'
import { xyz } from '#shared/poser/pose-values.ts'
import { defaultReposerData, type ReposerData } from '#shared/poser/reposer-data.ts'
import { describeHand } from '#interface/poser/describe-hand.ts'
import { describePose, type PoseFacts } from '#interface/poser/describe-pose.ts'
import { withCamera } from '#interface/poser/pose-camera.ts'
import { createPosedScene } from '#interface/poser/scene/posed-scene.ts'

const RADIANS = Math.PI / 180

/**
 * An upright figure in metres that looks along +z. Its own left is at +x, which is on the right
 * for a viewer in front of it. Tests change single points, and everything else stays as it stands
 * here.
 */
const STANDING: PoseFacts = {
  viewAzimuth: 0,
  viewElevation: 0,
  hips: xyz(0, 0.95, 0),
  chest: xyz(0, 1.33, 0),
  head: xyz(0, 1.54, 0.17),
  headDir: xyz(0, 0, 1),
  shoulderL: xyz(0.185, 1.35, 0),
  shoulderR: xyz(-0.185, 1.35, 0),
  handL: xyz(0.2, 0.82, 0),
  handR: xyz(-0.2, 0.82, 0),
  hipJointL: xyz(0.095, 0.91, 0),
  hipJointR: xyz(-0.095, 0.91, 0),
  kneeL: xyz(0.095, 0.49, 0),
  kneeR: xyz(-0.095, 0.49, 0),
  footL: xyz(0.095, 0.09, 0),
  footR: xyz(-0.095, 0.09, 0),
}

/**
 * Gives an empty text if there is no such line, so that a comparison fails and shows it instead of
 * throwing.
 */
function lineOf(name: string, changes: Partial<PoseFacts>): string {
  const text = describePose({ ...STANDING, ...changes })
  return text.split('\n').find((line) => line.startsWith(`${name}: `)) ?? ''
}

function described(changes: Partial<ReposerData>): string {
  const data = withCamera({ ...defaultReposerData(), ...changes })
  const { figure, camera } = createPosedScene(data)
  return figure.describe(camera)
}

test('what stands exactly on a border belongs to the next wording', () => {
  // The front view ends just below 22 degrees. The same width applies behind the figure, as -158
  // is 22 degrees away from -180, and the border itself already counts as behind.
  const view = (degrees: number) => lineOf('Viewpoint', { viewAzimuth: degrees * RADIANS })
  assert.match(view(21.9), /^Viewpoint: The camera is straight in front of the figure/)
  assert.match(view(22), /toward its own left side, a three-quarter front view.* own right side is the far/)
  // Seen exactly from the side, the text has two sentences only.
  assert.equal(view(-90).split('. ').length, 2)
  assert.match(view(-158), /directly behind/)
})

test('feet, arms and torso are told as they are', () => {
  // The foot is 0.21 above where it stands in the upright figure. With the other foot still down
  // this is a lifted foot; with both up, the figure is in the air, however low its hips are.
  const lifted = { footL: xyz(0.095, 0.3, 0), hips: xyz(0, 0.4, 0) }
  assert.match(
    lineOf('Stance', lifted),
    /^Stance: The figure is very low.*own left foot is lifted clear of the ground/,
  )
  assert.equal(
    lineOf('Stance', { ...lifted, footR: xyz(-0.095, 0.3, 0) }),
    'Stance: The figure is in mid-air with both feet off the ground.',
  )
  assert.match(
    lineOf('Arms', {}),
    /own left arm hangs straight down beside the body, with the elbow straight\./,
  )
  assert.match(
    lineOf('Arms', { handL: xyz(0.2, 0.9, 0.21) }),
    /own left arm is held down low beside the body, reaching forward in front of the body, with/,
  )
  assert.equal(lineOf('Torso', {}), 'Torso: The torso is upright.')
  // The chest moves 0.2 along +z, which is forward, and 0.1 along +x, which is the figure's own
  // left.
  assert.equal(
    lineOf('Torso', { chest: xyz(0.1, 1.3, 0.2) }),
    "Torso: The torso is leaning forward from the hips and tipped toward the figure's own left.",
  )
})

test('who kneels upright, on both knees or on one, is not told to stand', () => {
  // The root is lowered by 0.44 to bring the knees near the ground. Hips this low could also
  // belong to somebody who squats, so the wording has to come from the legs too.
  const kneeling = (rot: PersonPose['rot']) =>
    described({ person: { ...presetPose('stand'), rot, root: xyz(0, -0.44, 0) } })
  const down = xyz(1.5, 0, 0)
  assert.match(
    kneeling({ kneeL: down, kneeR: down }),
    /Stance: The figure is very low to the ground, kneeling/,
  )
  // Turning the left hip by -1.5 brings that thigh forward, and the knee turns the shin back down
  // by as much. The figure rests on its right knee.
  const onRight = kneeling({ hipL: xyz(-1.5, 0, 0), kneeL: down, kneeR: down })
  assert.match(onRight, /kneeling or sitting down, .*own left knee is drawn up further/)
})

test('straight legs that stand apart are not told to be bent', () => {
  // Each knee turns back twice what its hip turns forward, so that thigh and shin lean equally far
  // and the feet stay below the hips.
  const stance = (apart: number, bent: number) =>
    described({
      person: {
        ...presetPose('stand'),
        root: xyz(0, -0.05, 0),
        rot: {
          hipL: xyz(-bent, 0, apart),
          hipR: xyz(-bent, 0, -apart),
          kneeL: xyz(2 * bent, 0, 0),
          kneeR: xyz(2 * bent, 0, 0),
        },
      },
    })
  // Legs spread by 0.4 radians to each side reach down only cos 0.4 = 0.92 of their length. Lower
  // hips alone must therefore not be taken for bent knees.
  assert.match(
    stance(0.4, 0),
    /Stance: The figure is standing upright on both feet, the feet are set wide apart/,
  )
  assert.match(stance(0.4, 0.3), /Stance: The figure is standing with the knees noticeably bent/)
})

test('a figure is described from its own side, wherever it stands and faces', () => {
  const reaching = presetPose('reach')
  const seen = (person: Partial<PersonPose>) => described({ person: { ...reaching, ...person } })
  assert.match(
    seen({}),
    /straight in front.*\n.*\n.*\n.*own right arm is held at chest height, reaching forward/,
  )
  // A quarter turn changes which side the camera sees. Arms and legs are told in the figure's own
  // left and right, so those lines must not change.
  const turned = seen({ yaw: Math.PI / 2 })
  assert.match(turned, /level with the figure's own right side, a full side profile/)
  // Everything but the view stays the same.
  assert.deepEqual(turned.split('\n').slice(2), seen({}).split('\n').slice(2))
})

test('each ready-made hand is described as what it is called', () => {
  // The record type asks for a text for each preset, so a new preset does not pass the type check
  // until it has one here.
  const texts: Record<HandPresetId, RegExp> = {
    open: /^This is the subject's own LEFT hand\.\nViewpoint: The palm is turned toward.*\nThumb: .*wide open\.\nIndex finger: straight/,
    relaxed: /Middle finger: gently curved\./,
    point: /Index finger: straight and fully extended\.\nMiddle finger: folded tight into the palm\./,
    hold: /Little finger: almost straight/,
    pinch: /\nThe thumb tip and the index fingertip touch\.$/,
    grip: /Ring finger: curled about halfway in toward the palm\./,
  }
  for (const id of Object.keys(HAND_PRESETS) as HandPresetId[]) {
    assert.match(described({ mode: 'hand', hand: handPresetPose(id, 'L') }), texts[id])
  }
})

test('a fist is no pinch, although its tips are together', () => {
  const { fingers, wrist } = handPresetPose('grip', 'R')
  const folded = { curl: 0.9, spread: 0 }
  const fist = {
    thumb: { curl: 1, spread: 0.25 },
    index: folded,
    middle: folded,
    ring: folded,
    pinky: folded,
  }
  // The border lies between the two curls of the index finger: at 0.9 it is folded in with the
  // others, at 0.85 it still counts as pinching.
  const told = (hand: typeof fist) => described({ mode: 'hand', hand: { side: 'R', wrist, fingers: hand } })
  assert.doesNotMatch(told(fist), /pinch/)
  assert.match(told({ ...fingers, ...fist, index: { curl: 0.85, spread: 0 } }), /: a pinch\.$/)
})

test('a hand tells nothing of what can not be measured', () => {
  // Four fingers are missing, the directions are all zero, and the gap is infinite. Each of these
  // has to leave its sentence out, so that after the first two lines only the thumb is told.
  const text = describeHand({
    side: 'R',
    fingers: { thumb: { curl: 0, spread: 0 } },
    palmToCamera: 0,
    thumbEdgeToCamera: 0,
    fingerAxisInFrame: { x: 0, y: 0 },
    thumbIndexGap: Infinity,
  })
  assert.deepEqual(text.split('\n').slice(2), ['Thumb: held straight out along the edge of the hand.'])
})
