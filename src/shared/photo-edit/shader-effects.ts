/*
 * Describes picture effects as data and turns loose input into a complete set of values for one of
 * them. A table lists the controls of each effect, put together at load time by the small builder
 * functions at the end. An effect is looked up there by its id or recipe id, then its controls are
 * walked one after another, and each gives the key and value pairs it stands for. The colour mixer
 * is a single control in the table, but its values come from a separate list of slots derived from
 * the grade bands.
 */
import { isFiniteNumber, isRecord, numberWithin } from '../records.ts'
import { GRADE_BANDS, GRADE_NEUTRALS } from './color-grade.ts'

export type ShaderEffectId = 'glass' | 'dither' | 'led' | 'threshold' | 'grade'

/** The values of one effect: numbers, and colours as `#rrggbb`. Every key of its controls is there. */
export type ShaderParams = Record<string, number | string>

export type RangeFormat = 'int' | 'fixed2' | 'percent' | 'deg' | 'ev' | 'signed'

/**
 * The stored value is a place in `options`, so a new order of the options changes what existing
 * values mean. In `palette` of the dither effect, 2 stands for `custom`.
 */
export interface ChoiceControl {
  kind: 'choice'
  key: string
  options: readonly string[]
  /** An index, as its value is. */
  default: number
}

export interface RangeControl {
  kind: 'range'
  key: string
  min: number
  max: number
  step: number
  default: number
  icon: string
  format: RangeFormat
}

export interface ColorControl {
  kind: 'color'
  key: string
  /**
   * Concerns display only: reading values ignores it, so `dark` and `light` are in the values of a
   * dither even while `palette` is 0.
   */
  default: string
  /** Shown only while that choice has this value. */
  when?: { key: string; value: number }
}

/** A part of the picture, by its two ends from 0 to 1. */
export interface SpanControl {
  /**
   * The values lie under `fromKey` and `toKey`. Nothing is stored under `key` itself.
   */
  kind: 'span'
  key: string
  fromKey: string
  toKey: string
  step: number
  default: readonly [from: number, to: number]
  icon: string
}

export type ShaderControl =
  | ChoiceControl
  | RangeControl
  | ColorControl
  | SpanControl
  /** The colour bands of a grade. */
  | { kind: 'mixer'; key: 'mixer' }
  /** A section begins here. */
  | { kind: 'heading'; key: string }

export interface ShaderEffect {
  id: ShaderEffectId
  recipeId: string
  /** What a result is called when it is exported. */
  exportName: string
  /** In the order in which they are shown. */
  controls: readonly ShaderControl[]
  /** Whether a result may have transparent parts. */
  alpha?: true | ((params: ShaderParams) => boolean)
  /** Offers the assistant that grades by a wish. */
  assistant?: true
  /** Offers named sets of values. */
  presets?: true
}

/** Of a full-size render and of a stored result, in pixels. */
export const SHADER_MAX_SIDE = 4096
export const SHADER_MAX_BYTES = 25_000_000
export const SHADER_FILE_PREFIX = 'shader-'

/**
 * These words become the ends of value keys, as in `redHue`. Another spelling here would leave
 * values under the old keys unread.
 */
const MIXER_CHANNELS = ['Hue', 'Sat', 'Lum'] as const
const NEUTRAL_CHANNELS = ['Lum', 'Key'] as const

export interface MixerSlot {
  key: string
  band: (typeof GRADE_BANDS)[number] | (typeof GRADE_NEUTRALS)[number]
  channel: (typeof MIXER_CHANNELS)[number] | (typeof NEUTRAL_CHANNELS)[number]
  min: number
  max: number
}

/**
 * The grade effect reads `whiteKey` and `blackKey` by name in its `alpha`, so it relies on this
 * way of joining.
 */
export function mixerKey(band: MixerSlot['band'], channel: MixerSlot['channel']): string {
  return `${band}${channel}`
}

/**
 * Eight colour bands with three channels and two neutral ones with two give 28 slots. The channel
 * lists must be declared above, because this runs at load time.
 */
export const MIXER_SLOTS: readonly MixerSlot[] = [
  ...GRADE_BANDS.flatMap((band) => MIXER_CHANNELS.map((channel) => mixerSlot(band, channel))),
  ...GRADE_NEUTRALS.flatMap((band) => NEUTRAL_CHANNELS.map((channel) => mixerSlot(band, channel))),
]

/**
 * A `Key` runs from 0 to 100, the other channels from -100 to 100. Zero lies in both ranges, which
 * lets it be the fallback for every slot.
 */
function mixerSlot(band: MixerSlot['band'], channel: MixerSlot['channel']): MixerSlot {
  return { key: mixerKey(band, channel), band, channel, min: channel === 'Key' ? 0 : -100, max: 100 }
}

/**
 * The builders called here stand further down, which works because function declarations are
 * hoisted; as arrow functions in constants they would throw at load time. Value keys must differ
 * within an effect, since a later pair replaces an earlier one with the same key.
 */
export const SHADER_EFFECTS: readonly ShaderEffect[] = [
  {
    id: 'glass',
    recipeId: 'bundled-glass',
    exportName: 'reeded-glass',
    controls: [
      choice('profile', ['round', 'bevel', 'prism', 'wave'], 0),
      range('ribs', 6, 120, 1, 22, 'i-ph-columns', 'int'),
      range('refraction', -2, 2, 0.05, 0.45, 'i-ph-drop', 'fixed2'),
      range('zoom', -1, 1, 0.01, 0, 'i-ph-magnifying-glass-plus', 'fixed2'),
      share('frost', 0.25, 'i-ph-cloud-fog'),
      share('sheen', 0.6, 'i-ph-sparkle'),
      share('dispersion', 0.25, 'i-ph-rainbow'),
      share('wave', 0, 'i-ph-wave-sine'),
      share('grain', 0.1, 'i-ph-film-strip'),
      range('angle', 0, 180, 1, 0, 'i-ph-angle', 'deg'),
      {
        kind: 'span',
        key: 'zone',
        fromKey: 'zoneFrom',
        toKey: 'zoneTo',
        step: 0.01,
        default: [0, 1],
        icon: 'i-ph-selection',
      },
    ],
  },
  {
    id: 'dither',
    recipeId: 'bundled-dither',
    exportName: 'dither',
    controls: [
      choice('palette', ['mono', 'gameboy', 'custom'], 0),
      color('dark', '#1e1b4b', { key: 'palette', value: 2 }),
      color('light', '#d9f99d', { key: 'palette', value: 2 }),
      choice('matrix', ['bayer4', 'bayer8'], 1),
      range('pixel', 1, 12, 1, 3, 'i-ph-grid-four', 'int'),
      range('contrast', 0.4, 2.5, 0.01, 1.15, 'i-ph-circle-half', 'fixed2'),
      range('brightness', -0.5, 0.5, 0.01, 0.03, 'i-ph-sun', 'fixed2'),
    ],
  },
  {
    id: 'led',
    recipeId: 'bundled-led',
    exportName: 'led-screen',
    controls: [
      choice('shape', ['round', 'square'], 0),
      range('diode', 4, 40, 1, 12, 'i-ph-dots-nine', 'int'),
      range('fill', 0.3, 1, 0.01, 0.78, 'i-ph-circle', 'percent'),
      range('brightness', 0.5, 2, 0.01, 1.25, 'i-ph-sun', 'fixed2'),
      share('glow', 0.45, 'i-ph-sparkle'),
      color('background', '#07070c'),
    ],
  },
  {
    id: 'threshold',
    recipeId: 'bundled-threshold',
    exportName: 'rubber-stamp',
    controls: [
      choice('background', ['paper', 'transparent'], 0),
      color('ink', '#1e1b4b'),
      color('paper', '#f2ede2', { key: 'background', value: 0 }),
      share('level', 0.5, 'i-ph-circle-half'),
      share('detail', 0, 'i-ph-scribble'),
      range('softness', 0, 0.5, 0.01, 0.04, 'i-ph-drop-half', 'percent'),
      choice('invert', ['off', 'on'], 0),
    ],
    alpha: true,
  },
  {
    id: 'grade',
    recipeId: 'bundled-grade',
    exportName: 'colour-grade',
    controls: [
      heading('light'),
      range('exposure', -3, 3, 0.05, 0, 'i-ph-aperture', 'ev'),
      signed('contrast', 'i-ph-circle-half'),
      signed('highlights', 'i-ph-sun-horizon'),
      signed('shadows', 'i-ph-moon'),
      signed('whites', 'i-ph-circle'),
      signed('blacks', 'i-ph-circle-dashed'),
      heading('colour'),
      signed('temperature', 'i-ph-thermometer'),
      signed('tint', 'i-ph-drop'),
      signed('vibrance', 'i-ph-sparkle'),
      signed('saturation', 'i-ph-palette'),
      heading('mixerTitle'),
      { kind: 'mixer', key: 'mixer' },
      heading('toningTitle'),
      color('shadowTone', '#1d4ed8'),
      color('highlightTone', '#f59e0b'),
      share('toning', 0, 'i-ph-paint-brush'),
      signed('balance', 'i-ph-scales'),
      heading('finish'),
      share('strength', 1, 'i-ph-sliders'),
    ],
    // The keys of the neutral bands cut grey backdrops out.
    alpha: ({ whiteKey, blackKey }) => Number(whiteKey) > 0 || Number(blackKey) > 0,
    assistant: true,
    presets: true,
  },
]

export const SHADER_RECIPE_IDS: readonly string[] = SHADER_EFFECTS.map(({ recipeId }) => recipeId)

/**
 * Takes any string, so an unknown recipe is an ordinary answer of null here, while `shaderEffect`
 * throws.
 */
export function shaderEffectFor(recipeId: string): ShaderEffect | null {
  return SHADER_EFFECTS.find((effect) => effect.recipeId === recipeId) ?? null
}

/**
 * The id is typed, so a miss means that the union of ids and the table have drifted apart.
 */
export function shaderEffect(id: ShaderEffectId): ShaderEffect {
  const effect = SHADER_EFFECTS.find((known) => known.id === id)
  if (!effect) throw new Error(`There is no effect ${id}.`)
  return effect
}

/** A heading only titles what follows. */
export function holdsValue(control: ShaderControl): boolean {
  // Also true for a span and the mixer, whose own `key` is not among the values.
  return control.kind !== 'heading'
}

/**
 * A function decides by the current values: a grade has alpha once `whiteKey` or `blackKey` is
 * above 0. Without `alpha` the answer is false.
 */
export function effectHasAlpha({ alpha }: ShaderEffect, params: ShaderParams): boolean {
  return typeof alpha === 'function' ? alpha(params) : alpha === true
}

export function defaultShaderParams(effect: ShaderEffect): ShaderParams {
  // Null is read as an empty record, so every control falls back to its default.
  return sanitizeShaderParams(effect, null)
}

/** All values of the effect and no others, whatever comes in: the renderer never meets a missing one. */
export function sanitizeShaderParams(effect: ShaderEffect, value: unknown): ShaderParams {
  const given = isRecord(value) ? value : {}
  // Walks the controls and not the input, which is how foreign keys drop out.
  return Object.fromEntries(effect.controls.flatMap((control) => readControl(control, given)))
}

/**
 * Returns a list of pairs because a control may hold no value (heading), one, two (span) or 28
 * (mixer).
 */
function readControl(
  control: ShaderControl,
  given: Record<string, unknown>,
): [key: string, value: number | string][] {
  switch (control.kind) {
    case 'choice':
      return [[control.key, wholeWithin(given[control.key], control.default, 0, control.options.length - 1)]]
    case 'range':
      // Only the default and the bounds take part; `step` and `format` have no say in what is
      // accepted.
      return [[control.key, numberWithin(given[control.key], control.default, control.min, control.max)]]
    case 'color':
      return [[control.key, readHex(given[control.key]) ?? control.default]]
    case 'span': {
      // Each end falls back by itself. Then they are put in order: 0.8 and 0.2 become from 0.2 to
      // 0.8, so the first never exceeds the second.
      const ends = [control.fromKey, control.toKey].map((key, index) =>
        numberWithin(given[key], control.default[index] ?? 0, 0, 1),
      )
      return [
        [control.fromKey, Math.min(...ends)],
        [control.toKey, Math.max(...ends)],
      ]
    }
    case 'mixer':
      return MIXER_SLOTS.map(({ key, min, max }) => [key, wholeWithin(given[key], 0, min, max)])
    case 'heading':
      return []
  }
}

/**
 * For indexes and mixer values. Rounding comes before the bounds: 1.4 becomes 1, and -0.4 would
 * become -0 if 0 weren't added. What isn't a finite number is replaced by the fallback.
 */
function wholeWithin(value: unknown, fallback: number, min: number, max: number): number {
  // Without a minus before zero.
  return numberWithin(isFiniteNumber(value) ? Math.round(value) + 0 : fallback, fallback, min, max)
}

/**
 * Exactly six digits: `#fff` or a colour with alpha gives null, and the caller takes the default.
 * Small letters make equal colours equal strings.
 */
function readHex(value: unknown): string | null {
  return typeof value === 'string' && /^#[\da-f]{6}$/i.test(value) ? value.toLowerCase() : null
}

function choice(key: string, options: string[], byDefault: number): ChoiceControl {
  return { kind: 'choice', key, options, default: byDefault }
}

function range(
  key: string,
  min: number,
  max: number,
  step: number,
  byDefault: number,
  icon: string,
  format: RangeFormat,
): RangeControl {
  return { kind: 'range', key, min, max, step, default: byDefault, icon, format }
}

/**
 * The value stays a fraction: a `frost` of 0.25 is a quarter, and `percent` only names its format.
 */
function share(key: string, byDefault: number, icon: string): RangeControl {
  return range(key, 0, 1, 0.01, byDefault, icon, 'percent')
}

function signed(key: string, icon: string): RangeControl {
  return range(key, -100, 100, 1, 0, icon, 'signed')
}

/**
 * Without a condition the `when` key is left out altogether, as spreading undefined adds nothing.
 */
function color(key: string, byDefault: string, when?: ColorControl['when']): ColorControl {
  return { kind: 'color', key, default: byDefault, ...(when && { when }) }
}

function heading(key: string): ShaderControl {
  return { kind: 'heading', key }
}
