import { QUOTATIONS } from '../quotations.ts'
import { isRecord, textStart } from '../records.ts'

/** What models are asked to keep the visual direction and the style essence within. */
export const BRAND_DIRECTION_MAX_CHARS = 700
export const BRAND_TEXT_MAX_CHARS = 7000
export const BRAND_SUMMARY_MAX_CHARS = 6500
export const CREATIVE_PLATFORM_FIELD_MAX_CHARS = 2200
export const CREATIVE_PLATFORM_FIELD_TARGET_CHARS = 350
export const BRAND_CONTEXT_MAX_CHARS = 5000
/** With a shorter company description a build would only guess. */
export const BRAND_MIN_DESCRIPTION_LEN = 500

/** A sentence's end with its closing marks, when white space follows. */
const SENTENCE_END = /[.!?…]["”»)]*(?=\s)/g

/** Cuts a text at the end of a sentence or a word, never inside a quotation. The result is at most `max` long. */
export function clipText(text: string, max: number): string {
  const trimmed = text.trim()
  if (trimmed.length <= max) return trimmed
  const cut = cutAtBoundary(textStart(trimmed, max), max)
  const quote = openQuotePosition(cut)
  if (quote === -1) return cut.trimEnd()
  return cut.slice(0, quote).trimEnd() || cut.slice(quote + 1).trim()
}

function cutAtBoundary(prefix: string, max: number): string {
  const last = [...prefix.matchAll(SENTENCE_END)].at(-1)
  const sentenceEnd = last ? last.index + last[0].length : 0
  if (sentenceEnd > max * 0.5) return prefix.slice(0, sentenceEnd)
  const space = prefix.lastIndexOf(' ')
  return space > max * 0.75 ? prefix.slice(0, space) : prefix
}

/** Where a quotation begins that has no end; -1 without one. */
function openQuotePosition(text: string): number {
  const outside = text.replaceAll(QUOTATIONS, (quotation) => ' '.repeat(quotation.length))
  return outside.search(/["„“«][^"„“«]*$/)
}

/** On one line, then clipped. */
export function compactBrandText(text: string, max = BRAND_TEXT_MAX_CHARS): string {
  return clipText(text.replaceAll(/\s+/g, ' '), max)
}

/** For people to read: as many whole sentences as fit, or the beginning of a first one that is too long. */
export function openingSentences(text: string, max: number): string {
  const line = text.replaceAll(/\s+/g, ' ').trim()
  if (line.length <= max) return line
  let opening = ''
  for (const sentence of sentences(line)) {
    const longer = opening ? `${opening} ${sentence}` : sentence
    if (longer.length > max) break
    opening = longer
  }
  return opening || `${clipText(line, max - 1).replace(/[\s,;:–—-]+$/, '')}…`
}

/** The language of the names that the studio gives to a brand's own things. */
export function namingLanguage(brandLanguage: string | null): 'en' | 'pl' {
  return /^(pl|pol)/i.test(brandLanguage ?? '') ? 'pl' : 'en'
}

/** The art direction that all pictures of a brand's board share. */
export interface CreativePlatform {
  /** One ownable visual idea. */
  centralIdea: string
  /** A recurring device that is recognisable without the logo. */
  signatureDevice: string
  /** Light, shadow, contrast, texture, framing and movement. */
  photographicSignature: string
  /** How the roles of the palette are applied. */
  colorLogic: string
  /** What type does on the board, and how much of it there is. */
  typographyRole: string
  /** The tone of the people, in one phrase. */
  humanEnergy: string
}

export function normalizeCreativePlatform(value: unknown): CreativePlatform | null {
  if (!isRecord(value)) return null
  const field = (name: keyof CreativePlatform): string => {
    const text = value[name]
    return typeof text === 'string' ? compactBrandText(text, CREATIVE_PLATFORM_FIELD_MAX_CHARS) : ''
  }
  const platform: CreativePlatform = {
    centralIdea: field('centralIdea'),
    signatureDevice: field('signatureDevice'),
    photographicSignature: field('photographicSignature'),
    colorLogic: field('colorLogic'),
    typographyRole: field('typographyRole'),
    humanEnergy: field('humanEnergy'),
  }
  return platform.centralIdea && platform.signatureDevice && platform.colorLogic ? platform : null
}

const LEGACY_SENTENCE_MAX_CHARS = 210

/** Brands that were stored before there were summaries get theirs from the brief and the direction. */
export function legacyBrandSummary(brief: string, direction: string): string | null {
  const [first, second] = sentences(brief)
  const [look] = sentences(direction)
  if (!first || !second || !look) return null
  return [first, second, look]
    .map((sentence) => compactBrandText(sentence, LEGACY_SENTENCE_MAX_CHARS))
    .map((sentence) => (/[.!?…]$/.test(sentence) ? sentence : `${sentence}…`))
    .join(' ')
}

function sentences(text: string): string[] {
  const segments = new Intl.Segmenter(undefined, { granularity: 'sentence' }).segment(text.trim())
  return Array.from(segments, ({ segment }) => segment.trim()).filter(Boolean)
}

/** Given when the user enters no name, in either language. They count as none. */
const DEFAULT_BRAND_NAMES = ['untitled brand', 'marka bez nazwy']

export function isDefaultBrandName(name: string): boolean {
  const normal = name.trim().toLowerCase()
  return normal === '' || DEFAULT_BRAND_NAMES.includes(normal)
}

export type BriefBlocker = 'name' | 'description'

/** What a brief still lacks before a build may start. */
export function briefBlockers(brief: { name: string; companyDescription: string }): BriefBlocker[] {
  const blockers: BriefBlocker[] = []
  if (isDefaultBrandName(brief.name)) blockers.push('name')
  if (brief.companyDescription.trim().length < BRAND_MIN_DESCRIPTION_LEN) blockers.push('description')
  return blockers
}
