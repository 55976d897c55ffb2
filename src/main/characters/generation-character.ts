import type { CharacterRequest } from '#main/generation/creative-stores.ts'
import {
  applyCharacterContext,
  characterReference,
  findCharacterMentions,
  isNamedIn,
} from '#shared/characters/character-rules.ts'
import { failure } from '#shared/failures.ts'
import { textOrEmpty } from '#shared/records.ts'
import { CHARACTER_NOT_FOUND, characterStore } from './character-store.ts'

/** Puts the character that was chosen, or mentioned in the prompt, into what is about to be generated. */
export function resolveGenerationCharacter<Request extends CharacterRequest>(request: Request): Request {
  const { prompt, characterId } = request
  const characters = characterStore().list()
  const [mentioned, another] = findCharacterMentions(textOrEmpty(prompt), characters)
  if (another) throw failure('errors.character.onePerScene')
  const selected = characterId ? characters.find(({ id }) => id === characterId) : mentioned
  if (!selected) {
    if (characterId) throw new Error(CHARACTER_NOT_FOUND)
    return request
  }
  if (mentioned && mentioned !== selected) {
    // The prompt box has written the name of the selected one into the sentence.
    const areBothNamed = isNamedIn(textOrEmpty(prompt), selected.name)
    throw failure(areBothNamed ? 'errors.character.onePerScene' : 'errors.character.conflict')
  }
  const reference = characterReference(selected)
  if (!reference) throw failure('errors.character.noSheets')
  return applyCharacterContext(request, reference)
}
