import { parameterValues, type SupportedParameters } from '#shared/maker/admin-models.ts'

/** What is on offer wherever a ratio is chosen. */
export const ASPECT_RATIO_CHOICES = [
  { id: '1:1', shape: 'square' },
  { id: '4:5', shape: 'portrait' },
  { id: '5:4', shape: 'landscape' },
  { id: '9:16', shape: 'vertical' },
  { id: '16:9', shape: 'wide' },
  { id: '3:2', shape: 'landscape' },
  { id: '2:3', shape: 'portrait' },
] as const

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

/** The wanted ratios that a model takes; all of them when it takes none of them by name. */
export function supportedAspectIds(
  wanted: readonly string[],
  model: Parameters<typeof modelAspectRatios>[0],
): string[] {
  const listed = modelAspectRatios(model)
  const supported = wanted.filter((ratio) => listed?.includes(ratio))
  return supported.length > 0 ? supported : [...wanted]
}

export function offeredAspectRatios(model: Parameters<typeof modelAspectRatios>[0]): string[] {
  return supportedAspectIds(
    ASPECT_RATIO_CHOICES.map(({ id }) => id),
    model,
  )
}
