/*
 * Describes the sliders of the grade shader in words and numbers that a model can act on.
 * assistantSettings walks through the shader's controls and pairs each usable one with its text; a
 * mixer control fans out into a setting for each slot. SETTINGS holds the result for the grade
 * effect, and the two key lists split it by value type. The texts state what the shader does, so
 * they have to be changed together with it.
 */
import { GRADE_BANDS, type GradeBand, type GradeNeutral } from '#shared/photo-edit/color-grade.ts'
import {
  MIXER_SLOTS,
  type MixerSlot,
  type ShaderControl,
  shaderEffect,
} from '#shared/photo-edit/shader-effects.ts'

/** A slider or a colour as the model knows it. */
export interface GradeSetting {
  key: string
  type: 'number' | 'string'
  /** Its range, and what the shader does with it. */
  meaning: string
}

/**
 * Looked up by control key. The model sizes its changes by these figures: a saturation of +50, for
 * example, means a chroma factor of 1 + 50/100 = 1.5.
 */
const MEANINGS: Record<string, string> = {
  exposure:
    'stops (EV), -3 to 3. Multiplies the light. +1 doubles it, which raises lightness by about a quarter of itself and clips bright areas quickly.',
  contrast:
    '-100 to 100. +100 bends lightness into a full S-curve around 0.5 (darks darker, lights lighter); -100 squeezes lightness halfway toward 0.5 (flat, faded).',
  highlights:
    '-100 to 100. Adds up to ±0.25 lightness to tones above 0.45, most at the top. Negative darkens bright areas but cannot restore detail that is already pure white.',
  shadows:
    '-100 to 100. Adds up to ±0.25 lightness to tones below 0.55, most in the deepest darks. Positive lifts them.',
  whites: '-100 to 100. Adds up to ±0.12 lightness to tones above 0.65.',
  blacks:
    '-100 to 100. Adds up to ±0.12 lightness to tones below 0.35. Negative deepens them, positive fades them to a matte look.',
  temperature:
    '-100 to 100, not Kelvin. +100 makes red about 1.8 times stronger relative to blue (clearly warm, yellow-orange); -100 the reverse (cool, blue).',
  tint: '-100 to 100. +100 lowers green to about 0.78 of red and blue (magenta); -100 the reverse (green).',
  vibrance:
    '-100 to 100. Scales the colourfulness of muted colours by up to 2 at +100 (to 0 at -100). Colours with chroma above 0.2 stay almost untouched.',
  saturation:
    "-100 to 100. Scales every colour's chroma by 1 + value/100: +100 doubles it, -100 is black and white.",
  shadowTone: 'hex #rrggbb. The colour toward which split toning pushes the shadows. Only its hue matters.',
  highlightTone:
    'hex #rrggbb. The colour toward which split toning pushes the highlights. Only its hue matters.',
  toning:
    '0 to 1. How strongly the two toning colours apply. At 1, chroma shifts by 0.08 toward them, a clear tint; 0 is off.',
  balance:
    '-100 to 100. Where shadow toning hands over to highlight toning. Positive moves the split up (to lightness 0.75 at +100), so the shadow colour covers more of the picture; negative moves it down to 0.25 and gives the highlight colour more.',
  strength: '0 to 1. Blends the whole grade with the ungraded photo.',
}

/**
 * Written for the colour bands, but the neutral bands use these texts too, except the one for Lum.
 */
const CHANNEL_MEANINGS: Record<MixerSlot['channel'], string> = {
  Hue: `-100 to 100. Rotates this colour's hue by up to ±30° at ±100. Positive turns it toward the next band in the order ${GRADE_BANDS.join(', ')} (red toward orange, blue toward purple).`,
  Sat: '-100 to 100. Scales the chroma of this colour only by 1 + value/100: +100 doubles it, -100 removes it.',
  Lum: '-100 to 100. Adds up to ±0.15 lightness to this colour only.',
  Key: '0 to 100. Makes these pixels transparent. It removes every matching pixel, the subject included: leave it at 0 unless the request asks to remove or cut out a plain background.',
}

const NEUTRAL_PIXELS: Record<GradeNeutral, string> = {
  white: 'near-grey light pixels (lightness above about 0.62: a white or light grey backdrop)',
  black: 'near-grey dark pixels (lightness below about 0.4: a black or dark backdrop)',
}

/**
 * Neutrals have their own text for Lum, because there the slider runs as far as pure white or pure
 * black instead of adding up to 0.15.
 */
const NEUTRAL_LUM: Record<GradeNeutral, string> = {
  white: '-100 to 100. +100 makes them pure white, -100 dims them to 60% of their lightness.',
  black: '-100 to 100. -100 makes them pure black, +100 lifts them most of the way to mid grey.',
}

export function assistantSettings(controls: readonly ShaderControl[]): GradeSetting[] {
  return controls.flatMap((control): GradeSetting[] => {
    // A control without an entry still becomes a setting, with an empty meaning.
    const meaning = MEANINGS[control.key] ?? ''
    switch (control.kind) {
      case 'range':
        return [{ key: control.key, type: 'number', meaning }]
      case 'color':
        return [{ key: control.key, type: 'string', meaning }]
      case 'mixer':
        // One control becomes many settings here, and their texts come from the slots rather than
        // from MEANINGS.
        return MIXER_SLOTS.map((slot) => ({ key: slot.key, type: 'number', meaning: slotMeaning(slot) }))
      // These kinds give the model nothing to set. As there is no default case, a new kind of
      // control fails the type check until it is placed in this switch.
      case 'choice':
      case 'span':
      case 'heading':
        return []
    }
  })
}

/**
 * A colour slot reads like "blue: -100 to 100. Rotates this colour's hue". A neutral one starts
 * with the description of its pixels instead, since the bare word "white" would not say which
 * pixels count.
 */
function slotMeaning({ band, channel }: MixerSlot): string {
  if (isColour(band)) return `${band}: ${CHANNEL_MEANINGS[channel]}`
  return `${NEUTRAL_PIXELS[band]}: ${channel === 'Lum' ? NEUTRAL_LUM[band] : CHANNEL_MEANINGS[channel]}`
}

/**
 * Narrows the type as well, so the neutral tables can be indexed with the bands that are left.
 */
function isColour(band: MixerSlot['band']): band is GradeBand {
  return band !== 'white' && band !== 'black'
}

/**
 * Computed while the module loads, so it has to stay below the tables that it reads.
 */
export const SETTINGS: readonly GradeSetting[] = assistantSettings(shaderEffect('grade').controls)

/**
 * Splits the settings by the type of their value: colours are hex strings, the sliders numbers.
 */
const keysOf = (type: GradeSetting['type']) =>
  SETTINGS.filter((setting) => setting.type === type).map(({ key }) => key)
export const NUMBER_KEYS: readonly string[] = keysOf('number')
export const COLOUR_KEYS: readonly string[] = keysOf('string')
