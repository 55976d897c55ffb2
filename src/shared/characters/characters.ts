import { failureSentence } from '../failures.ts'
import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'

/** Task key of every paid call that a character needs. */
export const CHARACTER_TASK_KEY = 'character-maker'
/** Beginnings of the names of the characters' own reference sheets. */
export const CHARACTER_SHEET_PREFIXES = {
  face: PICTURE_KINDS.characterFace.prefix,
  body: PICTURE_KINDS.characterBody.prefix,
} as const

/** What a character says whose work was ended by the studio's exit. */
export const CHARACTER_INTERRUPTED = failureSentence('characters.interrupted')

/** What describes a character, in the order in which it is shown and sent to models. */
export const CHARACTER_FIELDS = [
  'face',
  'age',
  'hair',
  'eyes',
  'skin',
  'nose',
  'mouth',
  'brows',
  'jaw',
  'marks',
  'faceAccessories',
  'build',
  'top',
  'bottom',
  'shoes',
  'accessories',
  'personality',
  'extra',
] as const
/** Those that a portrait shows. */
export const CHARACTER_FACE_FIELDS = CHARACTER_FIELDS.slice(0, 11)
export type CharacterFields = Record<(typeof CHARACTER_FIELDS)[number], string>

/** What a photo of an outfit may supply. */
export const CHARACTER_ITEM_ROLES = ['top', 'bottom', 'shoes', 'accessories'] as const
export type CharacterItemRole = (typeof CHARACTER_ITEM_ROLES)[number]

/** What the user gives to create a character. */
export interface CharacterDraft {
  name: string
  fields: CharacterFields
  /** The first one tells who it is. */
  faceReferences: string[]
  itemReferences: { fileName: string; role: CharacterItemRole }[]
}

/** A finished pair of reference sheets. */
export interface CharacterVersion {
  id: string
  createdAt: number
  fields: CharacterFields
  summary: string
  faceFileName: string
  bodyFileName: string
  modelId: string
  /** What the user wanted changed; empty for a first version. */
  instruction: string
}

export interface Character {
  id: string
  name: string
  status: 'analyzing' | 'face' | 'body' | 'done' | 'error'
  error: string | null
  createdAt: number
  updatedAt: number
  input: CharacterDraft
  /** Null until the first version is finished. */
  current: CharacterVersion | null
  /** Oldest first. */
  versions: CharacterVersion[]
  /** While a version is being made. */
  preview: { summary: string } | null
}

/** The version that is being made, with what there is of it. A failed one stays, so that it can be taken up again. */
export interface CharacterPending {
  input: CharacterDraft
  instruction: string
  fields?: CharacterFields
  summary?: string
  modelId?: string
  faceFileName?: string
}

export function isCharacterInWork({ status }: Pick<Character, 'status'>): boolean {
  return status === 'analyzing' || status === 'face' || status === 'body'
}

/** Only a character with a finished version can be put into a generation. */
export type ReadyCharacter = Character & { current: CharacterVersion }

export function isReadyCharacter(character: Character): character is ReadyCharacter {
  return character.current !== null
}

/** The characters' own reference sheets stay out of the library. */
export function characterAssetIsInternal(fileName: string): boolean {
  return Object.values(CHARACTER_SHEET_PREFIXES).some((prefix) => fileName.startsWith(prefix))
}
