/** Levels by which a model's picture differs from what it was shown even where it changed nothing. */
const UNCHANGED = 20
/** From this alpha on a pixel belongs to the thing and not to its edge. */
const NEARLY_FULL = 150

/**
 * Models see a cut-out on a plain ground and paint the ground again. What they left as it was stays as empty as
 * before, and what is new on it gets soft edges without the colour of the ground. Changes `picture`, which has the
 * pixels of `photo`'s size; `blur` is how wide its edges are.
 */
export function removeGround(
  photo: Uint8Array,
  picture: Uint8Array,
  width: number,
  ground: number,
  blur: number,
): void {
  const alphas = new Uint8Array(photo.length / 4).map((_, pixel) => photo[pixel * 4 + 3] ?? 0)
  const changes = measureChanges(photo, picture, ground)
  // The old edge is painted again a little beside its place. Only the emptiness behind it tells what is new.
  const isOpen = reachOut(alphas, width, blur, Math.max).map((alpha) => (alpha === 0 ? 1 : 0))
  const news = changes.map((change, pixel) => (isOpen[pixel] ? change : 0))
  const nearby = reachOut(news, width, 2 * blur, Math.max)
  const settled = changes.map((change, pixel) => (isOpen[pixel] && change === 0 ? 0 : 1))
  const isInside = reachOut(settled, width, blur, Math.min)
  for (let pixel = 0, at = 0; pixel < changes.length; pixel += 1, at += 4) {
    const [alpha = 0, change = 0, strongest = 0] = [alphas[pixel], changes[pixel], nearby[pixel]]
    if (alpha === 255) continue
    if (change > 0 && strongest === 0 && alpha > NEARLY_FULL) {
      takeOffGround(picture, at, ground, alpha / 255)
    } else if (change === 0 || strongest === 0) {
      for (let channel = at; channel < at + 4; channel += 1) picture[channel] = photo[channel] ?? 0
    } else if (!isInside[pixel]) {
      takeOffGround(picture, at, ground, change / strongest)
    }
  }
}

/** How far each pixel is from what the model was shown; 0 where that can be chance. */
function measureChanges(photo: Uint8Array, picture: Uint8Array, ground: number): Uint8Array {
  const changes = new Uint8Array(photo.length / 4)
  for (let pixel = 0, at = 0; pixel < changes.length; pixel += 1, at += 4) {
    const alpha = (photo[at + 3] ?? 0) / 255
    let change = 0
    for (let channel = at; channel < at + 3; channel += 1) {
      const shown = (photo[channel] ?? 0) * alpha + ground * (1 - alpha)
      change = Math.max(change, Math.abs((picture[channel] ?? 0) - shown))
    }
    changes[pixel] = change > UNCHANGED ? change : 0
  }
  return changes
}

function takeOffGround(picture: Uint8Array, at: number, ground: number, alpha: number): void {
  for (let channel = at; channel < at + 3; channel += 1) {
    const own = ((picture[channel] ?? 0) - (1 - alpha) * ground) / alpha
    picture[channel] = Math.min(255, Math.max(0, own)) + 0.5
  }
  picture[at + 3] = alpha * 255 + 0.5
}

/** The strongest or weakest value near each place, up to the reach and a little further. */
function reachOut(
  values: Uint8Array,
  width: number,
  reach: number,
  pick: (a: number, b: number, c: number) => number,
): Uint8Array {
  let found = values
  // Three places at a time see three times as far in the next round.
  for (let [step, seen] = [1, 0]; seen < reach; seen += step, step *= 3) {
    for (const distance of [step, step * width]) {
      const before = found
      found = before.map((value, index) =>
        pick(value, before[index - distance] ?? value, before[index + distance] ?? value),
      )
    }
  }
  return found
}
