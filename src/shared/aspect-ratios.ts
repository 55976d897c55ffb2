import { parameterValues, type SupportedParameters } from './admin-models.ts'

/** Width divided by height of a text such as `16:9`; null for `auto` and everything else that is no ratio. */
export function ratioValue(ratio: string): number | null {
  const parts = ratio.split(':').map(Number)
  const [width = 0, height = 0] = parts
  const value = width / height
  const valid =
    parts.length === 2 && [width, height, value].every((part) => Number.isFinite(part) && part > 0)
  return valid ? value : null
}

/** The wanted ratio where it is allowed, else the nearest one. 2:1 and 1:2 are equally far from 1:1. */
export function nearestAspectRatio(wanted: string, allowed: readonly string[]): string | null {
  if (allowed.includes(wanted)) return wanted
  const target = ratioValue(wanted) ?? 1
  let nearest: string | null = null
  let smallest = Infinity
  for (const ratio of allowed) {
    const value = ratioValue(ratio)
    const distance = value === null ? Infinity : Math.abs(Math.log(value / target))
    if (distance < smallest) [nearest, smallest] = [ratio, distance]
  }
  return nearest
}

/** The ratios that a model lists, without `auto`; null when it lists none. */
export function modelAspectRatios(
  model: { supportedParameters: SupportedParameters | null } | null | undefined,
): string[] | null {
  const ratios = parameterValues(model?.supportedParameters, 'aspect_ratio').filter(
    (ratio) => ratioValue(ratio) !== null,
  )
  return ratios.length > 0 ? ratios : null
}
