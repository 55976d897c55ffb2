/** Takes a share of another picture's pixel. Changes `base`. */
export function blendPixel(base: Uint8Array, other: Uint8Array, at: number, share: number): void {
  const [oldAlpha, newAlpha] = [base[at + 3] ?? 0, other[at + 3] ?? 0]
  // What can't be seen must not lend its colour to the feather: a cut-out would get a dark rim.
  const [keep, take] = [oldAlpha * (1 - share), newAlpha * share]
  const alpha = keep + take
  const part = alpha > 0 ? take / alpha : share
  for (let channel = at; channel < at + 3; channel += 1) {
    base[channel] = (base[channel] ?? 0) * (1 - part) + (other[channel] ?? 0) * part + 0.5
  }
  base[at + 3] = alpha + 0.5
}
