import { computed, reactive, type Ref } from 'vue'
import { emptyCharacterFields, normalizeCharacterName } from '#shared/characters/character-rules.ts'
import type {
  Character,
  CharacterDraft,
  CharacterFields,
  CharacterItemRole,
} from '#shared/characters/characters.ts'
import type { MessageKey } from '../messages.ts'

type FieldName = keyof CharacterFields

/** In the order of the form, which begins with what people notice first. */
export const FACE_DETAILS: FieldName[] = [
  'age',
  'hair',
  'eyes',
  'skin',
  'marks',
  'faceAccessories',
  'nose',
  'mouth',
  'brows',
  'jaw',
]
export const OUTFIT_DETAILS: FieldName[] = ['build', 'top', 'bottom', 'shoes', 'accessories', 'personality']

/** So many details or photos of clothes tell as much as a face. */
const ENOUGH_DETAILS = 3

interface CharacterInput {
  name: string
  fields: CharacterFields
  faceReferences: string[]
  itemReferences: string[]
  /** By file name, also of photos that were taken out: they may come back. */
  roles: Record<string, CharacterItemRole>
}

export type CharacterForm = ReturnType<typeof useCharacterForm>

/** What the user tells about a new character. */
export function useCharacterForm(characters: Readonly<Ref<readonly Character[]>>) {
  const input = reactive(emptyInput())

  const isNamed = computed(() => input.name.trim() !== '')
  const nameError = computed((): MessageKey | null => {
    if (!isNamed.value) return null
    const key = nameKey(input.name)
    if (key === null) return 'characters.nameInvalid'
    return characters.value.some(({ name }) => nameKey(name) === key) ? 'characters.nameTaken' : null
  })
  const hasUsableName = computed(() => isNamed.value && nameError.value === null)

  const isBegun = computed(() => {
    const { name, fields, faceReferences, itemReferences } = input
    const isWritten = [name, ...Object.values(fields)].some((text) => text.trim() !== '')
    return isWritten || faceReferences.length + itemReferences.length > 0
  })

  /** Else the models make the person up. */
  const tellsEnough = computed(() => {
    if (input.faceReferences.length > 0 || input.fields.face.trim()) return true
    const filled = Object.values(input.fields).filter((text) => text.trim())
    return filled.length + input.itemReferences.length >= ENOUGH_DETAILS
  })

  function draft(): CharacterDraft {
    return {
      name: input.name,
      fields: { ...input.fields },
      faceReferences: [...input.faceReferences],
      itemReferences: input.itemReferences.map((fileName) => ({ fileName, role: roleOf(fileName) })),
    }
  }

  /** With what was told before. */
  function load({ name, fields, faceReferences, itemReferences }: CharacterDraft): void {
    const told: CharacterInput = {
      name,
      fields: { ...fields },
      faceReferences: [...faceReferences],
      itemReferences: itemReferences.map(({ fileName }) => fileName),
      roles: Object.fromEntries(itemReferences.map(({ fileName, role }) => [fileName, role])),
    }
    Object.assign(input, told)
  }

  function keepPhotos(left: ReadonlySet<string>): void {
    input.faceReferences = input.faceReferences.filter((fileName) => left.has(fileName))
    input.itemReferences = input.itemReferences.filter((fileName) => left.has(fileName))
  }

  function roleOf(fileName: string): CharacterItemRole {
    return input.roles[fileName] ?? 'top'
  }

  function reset(): void {
    Object.assign(input, emptyInput())
  }

  return {
    input,
    isNamed,
    nameError,
    hasUsableName,
    isBegun,
    tellsEnough,
    roleOf,
    draft,
    load,
    keepPhotos,
    reset,
  }
}

function emptyInput(): CharacterInput {
  return { name: '', fields: emptyCharacterFields(), faceReferences: [], itemReferences: [], roles: {} }
}

/** Null for what can't be a name. */
function nameKey(name: string): string | null {
  try {
    return normalizeCharacterName(name).key
  } catch {
    return null
  }
}
