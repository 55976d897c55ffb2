/*
 * Turns whatever a model wrote, or what was stored of it, into brandbook texts that fit their
 * places on the page. `sanitizeCopy` reads field by field and never throws on a wrong type:
 * missing texts become empty, lists are cut to their count, and unknown fields fall away. Stored
 * JSON takes the same path, so it is held to the present limits too.
 */
import { compactBrandText } from '../brands/brand-text.ts'
import { isRecord, parseJsonOrNull, textOrEmpty } from '../records.ts'

/** The texts of a brandbook that a model wrote for it. */
export interface BrandbookCopy {
  tagline: string
  mission: string
  vision: string
  /**
   * After `sanitizeCopy` there are one to four, each with both a name and a line.
   */
  values: { name: string; line: string }[]
  voice: { summary: string; do: string[]; dont: string[] }
  archetypeRationale: string
  typographyUsage: string
  colorUsage: string
  logoRules: string[]
  photographyDirection: string
  /** The brand's creative platform, told for a reader. */
  direction?: BrandbookDirection
}

export interface BrandbookDirection {
  centralIdea: string
  signatureDevice: string
  photographicSignature: string
  colorLogic: string
  typographyRole: string
  humanEnergy: string
}

/** In characters: the pages have fixed places for the texts. */
export const COPY_LIMITS = {
  tagline: 60,
  mission: 220,
  vision: 220,
  valueName: 24,
  valueLine: 110,
  voiceSummary: 200,
  voiceRule: 60,
  archetypeRationale: 320,
  typographyUsage: 300,
  colorUsage: 300,
  logoRule: 90,
  photographyDirection: 240,
  centralIdea: 260,
  signatureDevice: 300,
  photographicSignature: 300,
  colorLogic: 300,
  typographyRole: 300,
  humanEnergy: 200,
} as const
/**
 * The counts are upper bounds. Fewer entries are accepted, and only the values need at least one.
 */
export const COPY_VALUES = 4
export const COPY_VOICE_RULES = 3
export const COPY_LOGO_RULES = 4

/** Null without a mission and at least one value. */
export function sanitizeCopy(value: unknown): BrandbookCopy | null {
  if (!isRecord(value)) return null
  // One key serves as the field's name and as the name of its limit, so a text at the top level
  // needs the same name in both. Nested texts such as `valueName` pass their limit by hand.
  const text = (key: keyof typeof COPY_LIMITS) => cleanText(value[key], COPY_LIMITS[key])
  const voice = isRecord(value['voice']) ? value['voice'] : {}
  // Null for a direction that can't be used. Spreading null below adds nothing, so the field is
  // then absent and the rest of the copy stands.
  const direction = sanitizeDirection(value['direction'])
  const copy: BrandbookCopy = {
    tagline: text('tagline'),
    mission: text('mission'),
    vision: text('vision'),
    values: readValues(value['values']),
    voice: {
      summary: cleanText(voice['summary'], COPY_LIMITS.voiceSummary),
      do: cleanList(voice['do'], COPY_VOICE_RULES, COPY_LIMITS.voiceRule),
      dont: cleanList(voice['dont'], COPY_VOICE_RULES, COPY_LIMITS.voiceRule),
    },
    archetypeRationale: text('archetypeRationale'),
    typographyUsage: text('typographyUsage'),
    colorUsage: text('colorUsage'),
    logoRules: cleanList(value['logoRules'], COPY_LOGO_RULES, COPY_LIMITS.logoRule),
    photographyDirection: text('photographyDirection'),
    ...(direction && { direction }),
  }
  // Checked on the cleaned texts, so a mission of mere spaces counts as missing.
  return copy.mission && copy.values.length > 0 ? copy : null
}

export function readStoredCopy(json: string | null): BrandbookCopy | null {
  return sanitizeCopy(parseJsonOrNull(json))
}

/**
 * Only the central idea is required; the other five may be empty. A failed direction doesn't spoil
 * the copy around it.
 */
function sanitizeDirection(value: unknown): BrandbookDirection | null {
  if (!isRecord(value)) return null
  const text = (key: keyof BrandbookDirection) => cleanText(value[key], COPY_LIMITS[key])
  const direction = {
    centralIdea: text('centralIdea'),
    signatureDevice: text('signatureDevice'),
    photographicSignature: text('photographicSignature'),
    colorLogic: text('colorLogic'),
    typographyRole: text('typographyRole'),
    humanEnergy: text('humanEnergy'),
  }
  return direction.centralIdea ? direction : null
}

function readValues(value: unknown): BrandbookCopy['values'] {
  return (Array.isArray(value) ? value : [])
    .map((entry) => {
      // An entry that is no record becomes one with two empty texts, which the filter below
      // removes.
      const given = isRecord(entry) ? entry : {}
      return {
        name: cleanText(given['name'], COPY_LIMITS.valueName),
        line: cleanText(given['line'], COPY_LIMITS.valueLine),
      }
    })
    .filter(({ name, line }) => name && line)
    .slice(0, COPY_VALUES)
}

/**
 * Empty texts are dropped before the list is cut, so they take no place: ['', 'a', 'b', 'c'] with
 * a count of 3 keeps all three letters.
 */
function cleanList(value: unknown, count: number, max: number): string[] {
  const texts = Array.isArray(value) ? value : []
  return texts
    .map((text) => cleanText(text, max))
    .filter(Boolean)
    .slice(0, count)
}

/** Our books do without em dashes. */
function cleanText(value: unknown, max: number): string {
  // The dash is replaced before the limit is applied, because that can lengthen a text: 'a—b' has
  // 3 characters, 'a, b' has 4. Spaces around the dash go with it.
  return compactBrandText(textOrEmpty(value).replaceAll(/\s*—\s*/g, ', '), max).trim()
}
