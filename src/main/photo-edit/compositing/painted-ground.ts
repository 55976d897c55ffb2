/** The plain ground as a model has painted it again: a little shaded, and with a grain. */
export interface PaintedGround {
  /** Three for each cell. */
  levels: Float32Array
  /** What differs less from them is ground. */
  noise: number
}

interface Sample {
  /** The pixel's place in the picture. */
  at: number
  terms: Surface
}

/** What each term of a bent surface counts, or how much there is of it at one place. */
type Surface = readonly number[]

/** Ground that was painted again differs by no more levels from what was shown. */
const MOST_OFF = 20
const FLAT: Surface = [0, 0, 0, 0, 0]
const [LEAST_NOISE, MOST_NOISE] = [10, 20]
/** So many places along each side tell enough about the surface. */
const SAMPLED_PLACES = 150
const LEAST_SAMPLES = 200
const ROUNDS = 3

/**
 * Fits a surface for each colour through what was empty and is still about as it was shown. `blur` is the width of a
 * cell in pixels.
 */
export function measureGround(
  picture: Uint8Array,
  width: number,
  isEmpty: Uint8Array,
  columns: number,
  blur: number,
  shown: number,
): PaintedGround {
  const rows = isEmpty.length / columns
  const termsAt = (column: number, row: number) =>
    surfaceTerms((2 * column) / columns - 1, (2 * row) / rows - 1)
  const samples: Sample[] = []
  const step = Math.ceil(Math.max(columns, rows) / SAMPLED_PLACES)
  for (let row = 0; row < rows; row += step) {
    for (let column = 0; column < columns; column += step) {
      if (!isEmpty[row * columns + column]) continue
      samples.push({ at: (row * width + column) * blur * 4, terms: termsAt(column, row) })
    }
  }
  let surfaces = [0, 1, 2].map((): Surface => [shown, ...FLAT])
  let noise = MOST_OFF
  for (let round = 0; round < ROUNDS; round += 1) {
    const ground = samples.filter(({ at, terms }) =>
      surfaces.every(
        (surface, channel) => Math.abs((picture[at + channel] ?? 0) - heightOf(surface, terms)) <= noise,
      ),
    )
    if (ground.length < LEAST_SAMPLES) break
    surfaces = surfaces.map((_, channel) => fitSurface(picture, ground, channel))
    noise = Math.min(MOST_NOISE, Math.max(LEAST_NOISE, 2 + 4 * grainOf(picture, ground, surfaces)))
  }
  const levels = new Float32Array(isEmpty.length * 3)
  for (let cell = 0; cell < isEmpty.length; cell += 1) {
    const terms = termsAt(cell % columns, Math.floor(cell / columns))
    for (const [channel, surface] of surfaces.entries()) {
      // Far from what was measured, a surface can bend anywhere.
      const off = Math.min(MOST_OFF, Math.max(-MOST_OFF, heightOf(surface, terms) - shown))
      levels[cell * 3 + channel] = shown + off
    }
  }
  return { levels, noise }
}

function surfaceTerms(across: number, down: number): Surface {
  return [1, across, down, across * across, across * down, down * down]
}

function heightOf(surface: Surface, terms: Surface): number {
  let height = 0
  for (let term = 0; term < terms.length; term += 1) height += (surface[term] ?? 0) * (terms[term] ?? 0)
  return height
}

/** The standard deviation from the surfaces. */
function grainOf(picture: Uint8Array, samples: readonly Sample[], surfaces: readonly Surface[]): number {
  let squares = 0
  for (const { at, terms } of samples) {
    for (const [channel, surface] of surfaces.entries()) {
      squares += ((picture[at + channel] ?? 0) - heightOf(surface, terms)) ** 2
    }
  }
  return Math.sqrt(squares / samples.length / 3)
}

/** By least squares. */
function fitSurface(picture: Uint8Array, samples: readonly Sample[], channel: number): Surface {
  const size = FLAT.length + 1
  const sums = Array.from({ length: size }, (_, term) =>
    // Where samples lie in a line, the rest stays flat.
    Array.from({ length: size + 1 }, (__, other) => (term === other && term > 0 ? samples.length / 1000 : 0)),
  )
  for (const { at, terms } of samples) {
    const values = [...terms, picture[at + channel] ?? 0]
    for (const [term, row] of sums.entries()) {
      for (let other = 0; other < row.length; other += 1) {
        row[other] = (row[other] ?? 0) + (values[term] ?? 0) * (values[other] ?? 0)
      }
    }
  }
  for (const [term, row] of sums.entries()) {
    const own = row[term] ?? 1
    for (let other = term; other < row.length; other += 1) row[other] = (row[other] ?? 0) / own
    for (const lower of sums) {
      if (lower === row) continue
      const share = lower[term] ?? 0
      for (let other = term; other < row.length; other += 1) {
        lower[other] = (lower[other] ?? 0) - share * (row[other] ?? 0)
      }
    }
  }
  return sums.map((row) => row[size] ?? 0)
}
