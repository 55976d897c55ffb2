import { computed, reactive, type Ref, shallowRef } from 'vue'
import { fieldsLike, unsentForms } from '#interface/base/unsent-forms.ts'
import { awaitFiles, withArrived } from '#interface/media/arriving-files.ts'
import {
  emptyCharacterFields,
  mergeCharacterFields,
  normalizeCharacterName,
} from '#shared/characters/character-rules.ts'
import type {
  Character,
  CharacterDraft,
  CharacterFields,
  CharacterItemRole,
} from '#shared/characters/characters.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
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
  /** Photos that a picker is still saving. */
  arriving: number
}

/** Everything that the drawer of a character asks for. */
export interface CharacterWishes {
  step: 'face' | 'outfit'
  input: CharacterInput
  /** What shall change in a finished character. */
  refinement: string
  /** The version that it was ordered for. If nothing comes of it, it can be worded anew. */
  orderedFor: string | null
}

/** By the character's id, or `''` for a new one. */
export const characterWishes = unsentForms<CharacterWishes>('character', (stored, begun) => {
  const input = isRecord(stored['input']) ? fieldsLike(stored['input'], begun.input) : begun.input
  return {
    ...fieldsLike(stored, begun),
    step: stored['step'] === 'outfit' ? 'outfit' : 'face',
    input: { ...input, fields: mergeCharacterFields(begun.input.fields, input.fields), arriving: 0 },
    orderedFor: trimmedText(stored['orderedFor']),
  }
})

export function noWishes(): CharacterWishes {
  return { step: 'face', input: emptyInput(), refinement: '', orderedFor: null }
}

export type CharacterForm = ReturnType<typeof useCharacterForm>

/** What the user tells about a new character. */
export function useCharacterForm(
  characters: Readonly<Ref<readonly Character[]>>,
  current: Readonly<Ref<CharacterInput>> = shallowRef(reactive(emptyInput())),
) {
  const isNamed = computed(() => current.value.name.trim() !== '')
  const nameError = computed((): MessageKey | null => {
    if (!isNamed.value) return null
    const key = nameKey(current.value.name)
    if (key === null) return 'characters.nameInvalid'
    return characters.value.some(({ name }) => nameKey(name) === key) ? 'characters.nameTaken' : null
  })
  const hasUsableName = computed(() => isNamed.value && nameError.value === null)

  const isBegun = computed(() => {
    const { name, fields, faceReferences, itemReferences } = current.value
    const isWritten = [name, ...Object.values(fields)].some((text) => text.trim() !== '')
    return isWritten || faceReferences.length + itemReferences.length > 0
  })

  /** Else the models make the person up. */
  const tellsEnough = computed(() => {
    if (current.value.faceReferences.length > 0 || current.value.fields.face.trim()) return true
    const filled = Object.values(current.value.fields).filter((text) => text.trim())
    return filled.length + current.value.itemReferences.length >= ENOUGH_DETAILS
  })

  function draft(): CharacterDraft {
    return {
      name: current.value.name,
      fields: { ...current.value.fields },
      faceReferences: [...current.value.faceReferences],
      itemReferences: current.value.itemReferences.map((fileName) => ({ fileName, role: roleOf(fileName) })),
    }
  }

  function awaitPhotos(
    list: 'faceReferences' | 'itemReferences',
    max: number,
  ): (saving: Promise<string[]>) => void {
    const input = current.value
    return (saving) =>
      void awaitFiles(input, saving, (names) => (input[list] = withArrived(input[list], names, max)))
  }

  function roleOf(fileName: string): CharacterItemRole {
    return current.value.roles[fileName] ?? 'top'
  }

  return {
    isAwaitingPhotos: computed(() => current.value.arriving > 0),
    awaitPhotos,
    get input() {
      return current.value
    },
    isNamed,
    nameError,
    hasUsableName,
    isBegun,
    tellsEnough,
    roleOf,
    draft,
  }
}

/** With what was told before. */
export function inputOf({ name, fields, faceReferences, itemReferences }: CharacterDraft): CharacterInput {
  return {
    name,
    fields: { ...fields },
    faceReferences: [...faceReferences],
    itemReferences: itemReferences.map(({ fileName }) => fileName),
    roles: Object.fromEntries(itemReferences.map(({ fileName, role }) => [fileName, role])),
    arriving: 0,
  }
}

function emptyInput(): CharacterInput {
  return {
    name: '',
    fields: emptyCharacterFields(),
    faceReferences: [],
    itemReferences: [],
    roles: {},
    arriving: 0,
  }
}

/** Null for what can't be a name. */
function nameKey(name: string): string | null {
  try {
    return normalizeCharacterName(name).key
  } catch {
    return null
  }
}
