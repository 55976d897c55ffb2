type Window = readonly [from: number, to: number]

const ROUND_SECONDS = 6.2
const SWEEP_SECONDS = 1.4
const IN_AT = 1.2
const FULL_AT = 2.6
const OUT_AT = 4.8

/** For who prefers things to keep still: one half each. */
export const STILL_WINDOW: Window = [0.5, 1]

/** Which part of a demo's width shows the effect: it comes in from the left, stays, and leaves to the right. */
export function demoWindow(seconds: number): Window {
  const time = seconds % ROUND_SECONDS
  if (time < IN_AT) return [0, 0]
  if (time < FULL_AT) return [0, ease((time - IN_AT) / SWEEP_SECONDS)]
  if (time < OUT_AT) return [0, 1]
  return [ease((time - OUT_AT) / SWEEP_SECONDS), 1]
}

function ease(share: number): number {
  return share < 0.5 ? 4 * share ** 3 : 1 - (2 - 2 * share) ** 3 / 2
}
