import { failure } from '../failures.ts'
import { shortMentionName } from '../prompt/mention-name.ts'
import { isRecord, textStart } from '../records.ts'
import {
  type Character,
  CHARACTER_FIELDS,
  CHARACTER_ITEM_ROLES,
  type CharacterDraft,
  type CharacterFields,
} from './characters.ts'

export const CHARACTER_FACE_MAX = 2
export const CHARACTER_ITEMS_MAX = 5
export const CHARACTER_LAYER_MAX = 350
/** About what one reading of the photos costs. */
export const CHARACTER_ANALYSIS_ESTIMATE_CENTS = 8

const NAME_MAX = 50
const SUMMARY_MAX = 100
const REFERENCE_NAME_MAX = 255
const GENERATION_REFERENCES_MAX = 10
/** The free descriptions may be longer than single traits. */
const LONG_FIELDS: readonly string[] = ['face', 'extra']
const LONG_FIELD_MAX = 1000
const FIELD_MAX = 400
const NONE_WHEN_EMPTY = ['marks', 'faceAccessories', 'accessories'] as const
const MAY_STAY_EMPTY: readonly string[] = ['personality', 'extra']

const IDENTITY_RULE =
  'CHARACTER refs 1 (face), 2 (body): same person. Preserve facial identity, age, skin and body proportions. Scene may change pose, expression, hairstyle, clothes and accessories; reference hair and outfit are defaults. Render one scene, not a sheet.'

export interface CharacterName {
  name: string
  /** Two characters can't share it. */
  key: string
}

export function normalizeCharacterName(value: unknown): CharacterName {
  const name = (typeof value === 'string' ? value : '').normalize('NFC').replaceAll(/\s+/g, ' ').trim()
  // Hindi, Thai and others write some of their vowels as marks on the letter before.
  if (name.length > NAME_MAX || !/^[\p{L}\p{N}][\p{L}\p{M}\p{N}_ -]*$/u.test(name)) {
    throw failure('errors.character.name')
  }
  return { name, key: foldName(name) }
}

function foldName(text: string): string {
  return text.toLocaleLowerCase('en-US')
}

export function emptyCharacterFields(): CharacterFields {
  return Object.fromEntries(CHARACTER_FIELDS.map((key) => [key, ''])) as CharacterFields
}

/** Fields that are missing keep their value, empty ones lose it. */
export function mergeCharacterFields(previous: CharacterFields, value: unknown): CharacterFields {
  const merged = { ...previous }
  if (!isRecord(value)) return merged
  for (const key of CHARACTER_FIELDS) {
    const text = value[key]
    if (typeof text === 'string') {
      merged[key] = textStart(text.trim(), LONG_FIELDS.includes(key) ? LONG_FIELD_MAX : FIELD_MAX)
    }
  }
  return merged
}

/** Throws the first thing that is wrong with it. */
export function normalizeCharacterDraft(value: unknown): CharacterDraft {
  if (!isRecord(value)) throw new Error('Character data is required.')
  const { name } = normalizeCharacterName(value['name'])
  const faces = value['faceReferences'] ?? []
  const items = value['itemReferences'] ?? []
  if (!Array.isArray(faces) || faces.length > CHARACTER_FACE_MAX) {
    throw failure('errors.character.faces', { max: CHARACTER_FACE_MAX })
  }
  if (!Array.isArray(items) || items.length > CHARACTER_ITEMS_MAX) {
    throw failure('errors.character.items', { max: CHARACTER_ITEMS_MAX })
  }
  return {
    name,
    fields: mergeCharacterFields(emptyCharacterFields(), value['fields']),
    faceReferences: [...new Set(faces.map(readReferenceName))],
    itemReferences: items.map((item) => {
      const given = isRecord(item) ? item : {}
      const role = CHARACTER_ITEM_ROLES.find((known) => known === given['role'])
      if (!role) throw failure('errors.character.role')
      return { fileName: readReferenceName(given['fileName']), role }
    }),
  }
}

function readReferenceName(value: unknown): string {
  const isSafe =
    typeof value === 'string' &&
    value !== '' &&
    value.length <= REFERENCE_NAME_MAX &&
    !value.startsWith('.') &&
    // eslint-disable-next-line no-control-regex
    !/[/\\\u0000]/.test(value)
  if (!isSafe) throw new Error('Invalid reference image.')
  if (!/\.(png|jpe?g|webp|gif|avif)$/i.test(value)) throw failure('errors.character.raster')
  return value
}

/** What a generation needs of a finished character. */
export interface CharacterReference {
  id: string
  name: string
  summary: string
  faceFileName: string
  bodyFileName: string
}

export function characterReference({ id, name, current }: Character): CharacterReference | null {
  if (!current) return null
  const { summary, faceFileName, bodyFileName } = current
  return { id, name, summary, faceFileName, bodyFileName }
}

/** What a character adds to the prompt of an image. */
export function buildCharacterLayer({ summary }: Pick<CharacterReference, 'summary'>): string {
  const identity = summary.replaceAll(/\s+/g, ' ').trim()
  return textStart(identity ? `${IDENTITY_RULE} Identity: ${identity}` : IDENTITY_RULE, CHARACTER_LAYER_MAX)
}

/** "@character-Anna", in either language of the interface, is "@Anna". */
const MENTION_TRIGGER = /^(?:character|posta(?:ć|c\u0301))-/iu

interface Mention<Named> {
  character: Named
  start: number
  end: number
}

/** Those named in the prompt with an at sign, each once, in the order in which they come up. */
export function findCharacterMentions<Named extends { name: string }>(
  prompt: string,
  characters: readonly Named[],
): Named[] {
  return [...new Set(mentionsIn(prompt, characters).map(({ character }) => character))]
}

function mentionsIn<Named extends { name: string }>(
  prompt: string,
  characters: readonly Named[],
): Mention<Named>[] {
  // A longer name wins over one that it begins with.
  const candidates = characters.toSorted((a, b) => b.name.length - a.name.length)
  const mentions: Mention<Named>[] = []
  let searchFrom = 0
  for (;;) {
    const start = prompt.indexOf('@', searchFrom)
    if (start === -1) return mentions
    searchFrom = start + 1
    if (/[\p{L}\p{N}_@]$/u.test(prompt.slice(0, start))) continue
    const rest = prompt.slice(searchFrom)
    const [trigger = ''] = MENTION_TRIGGER.exec(rest) ?? []
    const whole = findNamed(rest, candidates, (name) => [name])
    const found =
      whole ??
      (trigger && findNamed(rest.slice(trigger.length), candidates, (name) => [name, shortMentionName(name)]))
    if (!found) continue
    searchFrom += found.length + (whole ? 0 : trigger.length)
    mentions.push({ character: found.character, start, end: searchFrom })
  }
}

/** Models read names, not signs. */
export function spellOutCharacters(prompt: string, characters: readonly { name: string }[]): string {
  return mentionsIn(prompt, characters).reduceRight(
    (text, { character, start, end }) => text.slice(0, start) + character.name + text.slice(end),
    prompt,
  )
}

/** The other way round: the text mentions them where it names them, or else in front. */
export function mentionCharacters(text: string, characters: readonly { name: string }[]): string {
  return characters.reduceRight((written, { name }) => {
    if (findCharacterMentions(written, [{ name }]).length > 0) return written
    return isNamedIn(written, name) ? written.replace(plainName(name), `@${name}`) : `@${name} ${written}`
  }, text)
}

/** Whether the text speaks of somebody without an at sign. */
export function isNamedIn(text: string, name: string): boolean {
  return plainName(name).test(text)
}

function plainName(name: string): RegExp {
  return new RegExp(`(?<![\\p{L}\\p{N}_@-])${name}(?![\\p{L}\\p{M}\\p{N}_-])`, 'iu')
}

function findNamed<Named extends { name: string }>(
  text: string,
  characters: readonly Named[],
  spellings: (name: string) => string[],
): { character: Named; length: number } | null {
  for (const character of characters) {
    for (const spelling of spellings(character.name)) {
      const length = typedLength(text, spelling)
      if (length !== null) return { character, length }
    }
  }
  return null
}

/**
 * How much of the text is this name; null when it begins with another one. Composed and lower-cased, a name can be
 * longer or shorter than what was typed.
 */
function typedLength(text: string, name: string): number | null {
  const folded = (typed: string) => foldName(typed.normalize('NFC'))
  const wanted = folded(name)
  if (!folded(text).startsWith(wanted)) return null
  let length = 0
  for (const letter of text) {
    length += letter.length
    if (folded(text.slice(0, length)) !== wanted) continue
    return /^[\p{L}\p{M}\p{N}_-]/u.test(text.slice(length)) ? null : length
  }
  // One capital can become two signs, of which the name is only the first.
  return null
}

interface PortrayedRequest {
  prompt?: string
  fullPrompt?: string
  referenceFileNames?: string[]
}

/** The two sheets come first, as the text about them says. */
export function applyCharacterContext<Request extends PortrayedRequest>(
  request: Request,
  character: CharacterReference,
): Request {
  const sheets = [character.faceFileName, character.bodyFileName]
  const others = (request.referenceFileNames ?? []).filter((name) => !sheets.includes(name))
  const referenceFileNames = [...sheets, ...others]
  if (referenceFileNames.length > GENERATION_REFERENCES_MAX) {
    throw failure('errors.character.slots')
  }
  const prompt = spellOutCharacters(request.fullPrompt || request.prompt || '', [character])
  const identity = `${character.name} is the CHARACTER. ${buildCharacterLayer(character)}`
  return { ...request, referenceFileNames, fullPrompt: `${prompt}\n\n${identity}` }
}

/** A model's description of the person. On a refinement it tells only what has changed. */
export function resolveCharacterAnalysis(
  answer: unknown,
  draft: CharacterDraft,
  current: CharacterFields | null,
): { fields: CharacterFields; summary: string } {
  const given = isRecord(answer) ? answer : {}
  if (!isRecord(given['fields'])) throw failure('errors.character.noDetails')
  const fields = mergeCharacterFields(current ?? emptyCharacterFields(), given['fields'])
  for (const key of CHARACTER_FIELDS) {
    // What the user typed wins over model and photos, but only in a first version.
    if (!current && draft.fields[key]) fields[key] = draft.fields[key]
  }
  for (const key of NONE_WHEN_EMPTY) fields[key] ||= 'none'
  if (CHARACTER_FIELDS.some((key) => !fields[key] && !MAY_STAY_EMPTY.includes(key))) {
    throw failure('errors.character.incomplete')
  }
  const summary = typeof given['summary'] === 'string' ? given['summary'].replaceAll(/\s+/g, ' ').trim() : ''
  return { fields, summary: textStart(summary, SUMMARY_MAX) }
}
