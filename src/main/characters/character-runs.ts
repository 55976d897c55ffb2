import { patientTransaction } from '#main/core/database/database.ts'
import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { createRunningWork } from '#main/core/running-work.ts'
import { resolveReferencePaths } from '#main/generation/generation-references.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { deleteMediaFile } from '#main/media/media-files.ts'
import {
  CHARACTER_ANALYSIS_ESTIMATE_CENTS,
  normalizeCharacterDraft,
} from '#shared/characters/character-rules.ts'
import type { Character, CharacterDraft, CharacterPending } from '#shared/characters/characters.ts'
import { failure } from '#shared/failures.ts'
import { picturePriceCents } from '#shared/generation/picture-price.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { trimmedText } from '#shared/records.ts'
import { analyseCharacter } from './character-analysis.ts'
import {
  bodySheetPrompt,
  characterImagePaths,
  characterSheet,
  drawCharacterSheet,
  faceSheetPrompt,
  topModel,
} from './character-sheets.ts'
import {
  broadcast,
  CHARACTER_IN_WORK,
  CHARACTER_NOT_FOUND,
  characterStore,
  NOTHING_FAILED,
} from './character-store.ts'

const INSTRUCTION_MAX = 2000

/** The characters that a version is being made of. */
const runs = createRunningWork('characters', 'Character generation failed.')

/** About what a version costs, or what is still missing of a failed one; null when the price isn't known. */
export function characterCostCents(failedId = ''): number | null {
  const made = characterStore().pending(failedId)
  const price = picturePriceCents(usableModel(made?.modelId) ?? topModel(1))
  if (!price) return null
  return (made?.faceFileName ? 1 : 2) * price + (made?.fields ? 0 : CHARACTER_ANALYSIS_ESTIMATE_CENTS)
}

/** The model that drew before may have been withdrawn or switched off since: then a retry takes another. */
function usableModel(id: string | undefined): AdminModel | null {
  const model = getAdminModelById(id)
  return model?.isEnabled ? model : null
}

export async function createCharacter(value: unknown): Promise<Character> {
  const character = characterStore().create(await readFeasibleDraft(value))
  start(character.id)
  return character
}

/** Tries a first version again that has failed, from what the user has changed: nothing of the old one is kept. */
export async function reviseCharacter(id: string, value: unknown): Promise<Character> {
  refuseWhileRunning(id)
  const draft = await readFeasibleDraft(value)
  const oldFace = characterStore().pending(id)?.faceFileName
  const character = characterStore().revise(id, draft)
  start(id)
  if (oldFace) await deleteMediaFile(oldFace)
  return character
}

/** Refuses what would fail only after something was paid. */
async function readFeasibleDraft(value: unknown): Promise<CharacterDraft> {
  const draft = normalizeCharacterDraft(value)
  await characterImagePaths([
    ...draft.faceReferences,
    ...draft.itemReferences.map(({ fileName }) => fileName),
  ])
  topModel(referencesNeeded(draft, false))
  return draft
}

/** Makes another version of a character, in which only this has changed. */
export function refineCharacter(id: string, instruction: unknown): Character {
  refuseWhileRunning(id)
  const wish = trimmedText(instruction) ?? ''
  if (!wish || wish.length > INSTRUCTION_MAX) {
    throw failure('errors.character.refinement')
  }
  const character = characterStore().begin(id, wish)
  start(id)
  return character
}

/** Takes a failed run up where it stopped: what was paid for isn't bought again. */
export function retryCharacter(id: string): Character {
  refuseWhileRunning(id)
  const store = characterStore()
  const pending = store.pending(id)
  if (!pending || store.get(id)?.status !== 'error') throw new Error(NOTHING_FAILED)
  store.updatePending(id, {}, pending.fields ? 'face' : 'analyzing')
  start(id)
  return requireCharacter(id)
}

export function restoreCharacter(id: string, versionId: string): Character {
  refuseWhileRunning(id)
  const character = characterStore().restore(id, versionId)
  broadcast(id)
  return character
}

/** With its sheets; the user's own photos stay. */
export async function deleteCharacter(id: string): Promise<void> {
  refuseWhileRunning(id)
  const sheets = characterStore().remove(id)
  // What can't be deleted stays in the folder, hidden from the library.
  await Promise.all(sheets.map(deleteMediaFile)).finally(() => broadcast(id))
}

function refuseWhileRunning(id: string): void {
  if (runs.isRunning(id)) throw new Error(CHARACTER_IN_WORK)
}

function requireCharacter(id: string): Character {
  const character = characterStore().get(id)
  if (!character) throw new Error(CHARACTER_NOT_FOUND)
  return character
}

function start(id: string): void {
  broadcast(id)
  runs.start(
    id,
    () => run(id),
    (message) => {
      characterStore().fail(id, message)
      broadcast(id)
    },
  )
}

async function run(id: string): Promise<void> {
  // An earlier run may have bought a sheet that is only now being stored.
  await earlierPicturesFinished(characterSheet)
  const store = characterStore()
  const given = store.pending(id)
  if (!given) return
  const { current, status } = requireCharacter(id)
  // Once there are sheets, they say who it is: photos that were deleted since aren't missed.
  const input = current ? withPhotosThatAreLeft(given.input) : given.input
  store.updatePending(id, { input }, status)
  if (!given.fields) {
    // Reading the photos is paid, and worth nothing without a model that draws from as many.
    topModel(referencesNeeded(input, current !== null))
    const resolved = await analyseCharacter(requireCharacter(id), { ...given, input })
    await patientTransaction(() => store.updatePending(id, resolved, resolved.faceFileName ? 'body' : 'face'))
    broadcast(id)
  }
  const character = requireCharacter(id)
  const { instruction, fields, modelId: chosenId, faceFileName: keptFace } = requirePending(id)
  if (!fields) throw failure('errors.character.incomplete')
  const { id: modelId } = usableModel(chosenId) ?? topModel(referencesNeeded(input, current !== null))
  store.updatePending(id, { modelId }, keptFace ? 'body' : 'face')
  broadcast(id)

  if (!keptFace) {
    await drawCharacterSheet(character, {
      kind: 'face',
      prompt: faceSheetPrompt(fields, current !== null),
      references: [...(current ? [current.faceFileName] : []), ...input.faceReferences],
      modelId,
      instruction,
    })
  }
  const { faceFileName } = requirePending(id)
  if (!faceFileName) throw failure('errors.character.sheets')
  await drawCharacterSheet(character, {
    kind: 'body',
    prompt: bodySheetPrompt(fields, input.itemReferences, current !== null),
    references: [
      faceFileName,
      ...input.itemReferences.map(({ fileName }) => fileName),
      ...(current ? [current.bodyFileName] : []),
    ],
    modelId,
    instruction,
  })
}

function withPhotosThatAreLeft(input: CharacterDraft): CharacterDraft {
  const isThere = (fileName: string) => resolveReferencePaths([fileName]).ok
  return {
    ...input,
    faceReferences: input.faceReferences.filter(isThere),
    itemReferences: input.itemReferences.filter(({ fileName }) => isThere(fileName)),
  }
}

function requirePending(id: string): CharacterPending {
  const pending = characterStore().pending(id)
  if (!pending) throw failure('errors.character.nothingPending')
  return pending
}

/** The larger of what the two sheets are drawn from. */
function referencesNeeded({ faceReferences, itemReferences }: CharacterDraft, hasSheets: boolean): number {
  const sheets = Number(hasSheets)
  return Math.max(faceReferences.length + sheets, 1 + itemReferences.length + sheets)
}
