/*
 * Draws the two reference sheets of a character and enters each result in the store. An order is
 * priced and bought first, then saved under the picture use defined here, whose completion step
 * moves the character on. The face sheet has to arrive before the body sheet: the first is kept in
 * the pending version, and the second turns that pending version into a published one. The prompts
 * refer to their reference images by position, so the text and the order of the files belong
 * together.
 */
import { randomUUID } from 'node:crypto'
import { afterCommit } from '#main/core/database/database.ts'
import { getAdminModelById, listAdminModels } from '#main/core/maker/admin-models.ts'
import { readTierModelIds } from '#main/core/maker/model-tiers.ts'
import { completeGeneratedImageRow } from '#main/generation/generation-completions.ts'
import { resolveReferencePaths } from '#main/generation/generation-references.ts'
import { definePictureUse, persistGeneratedImageFile } from '#main/generation/paid-pictures/paid-picture.ts'
import { resolveMediaFilePath } from '#main/media/media-folder.ts'
import { buyImage } from '#main/spending/models/paid-image.ts'
import {
  CHARACTER_FACE_FIELDS,
  CHARACTER_SHEET_PREFIXES,
  CHARACTER_TASK_KEY,
  type Character,
  characterAssetIsInternal,
  type CharacterFields,
  type CharacterPending,
} from '#shared/characters/characters.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { type AdminModel, referenceJpegModels, referenceLimit } from '#shared/maker/admin-models.ts'
import { broadcast, characterStore } from './character-store.ts'

const SHEET_TIER = 'tier_top_graphics'
const SHEET_RATIO = '3:2'
const TASK_LABELS = { face: 'Face references', body: 'Body references' }

export type SheetKind = keyof typeof CHARACTER_SHEET_PREFIXES

/** One of the two photographs that carry a person into later images. */
export interface SheetOrder {
  kind: SheetKind
  prompt: string
  /**
   * The order counts, because the prompts speak of the first, second and last image. Whoever
   * changes it here must change the prompt too.
   */
  references: readonly string[]
  modelId: string
  /** What was to be changed; empty for a first version. */
  instruction: string
}

/**
 * What the completion step needs to know once the image exists. It holds the character's id and
 * not its state, which is read from the store at that moment.
 */
interface SheetDetails {
  characterId: string
  kind: SheetKind
  recipeTitle: string
  features: string
}

export const characterSheet = definePictureUse<SheetDetails>({
  name: 'character-sheet',
  noImage: failureSentence('errors.character.noImage'),
  complete: ({ recordId, fileName, aspectRatio }, { characterId, kind, recipeTitle, features }) => {
    completeGeneratedImageRow(recordId, {
      fileName,
      aspectRatio,
      recipeTitle,
      telemetry: { source: 'character_sheet', features },
      internal: true,
    })
    giveSheet(characterId, kind, fileName)
    // The broadcast reads the character again when it runs, so it waits for the commit; earlier,
    // windows could hear of a state that is then rolled back.
    afterCommit(() => broadcast(characterId))
  },
})

function giveSheet(id: string, kind: SheetKind, fileName: string): void {
  const store = characterStore()
  const pending = store.pending(id)
  // Nothing pending, no fields yet or a character deleted meanwhile: the image row is already
  // completed, but no character takes the sheet.
  if (!pending?.fields) return
  const { fields, summary = '', modelId = '', instruction, faceFileName } = pending
  if (kind === 'face') {
    // Read before the update, because `updatePending` clears the error. A failed character thus
    // stays failed, yet its pending version now holds the face sheet.
    const error = store.get(id)?.error
    store.updatePending(id, { faceFileName: fileName }, 'body')
    // It was ordered by an earlier run, which nobody has taken up yet.
    if (error) store.fail(id, error)
  } else if (faceFileName) {
    // Publishing empties the pending version, so a second body sheet for the same run stops at the
    // check above. A body sheet without a face sheet publishes nothing.
    store.publish(id, {
      id: randomUUID(),
      createdAt: Date.now(),
      fields,
      summary,
      faceFileName,
      bodyFileName: fileName,
      modelId,
      instruction,
    })
  }
}

/** The best model that can draw from this many references. */
export function topModel(references: number): AdminModel {
  const usable = referenceJpegModels(listAdminModels()).filter(
    ({ supportedParameters }) => referenceLimit(supportedParameters) >= references,
  )
  // The order of the tier list decides, not that of the usable models. If the tier names A, B, C
  // and A takes too few references, B is chosen.
  const model = readTierModelIds(SHEET_TIER)
    .map((id) => usable.find((known) => known.id === id))
    .find((known) => known !== undefined)
  if (model) return model
  throw failure('errors.character.model', { count: references })
}

/** Buys one sheet. It has reached its character when this resolves. */
export async function drawCharacterSheet(character: Character, order: SheetOrder): Promise<void> {
  const { kind, prompt, references, modelId, instruction } = order
  // The model was picked before this call and may have been switched off or removed since; both
  // end here, before anything is bought.
  if (!getAdminModelById(modelId)?.isEnabled) {
    throw failure('errors.character.modelGone')
  }
  // The reference paths are awaited while the arguments are built, so a missing image throws
  // before the purchase begins.
  const call = await buyImage(
    {
      modelId,
      source: 'ui',
      ...characterCall(character, instruction),
      fullPrompt: prompt,
      referenceFileNames: [...references],
      taskLabel: TASK_LABELS[kind],
    },
    {
      aspectRatio: SHEET_RATIO,
      outputFormat: 'jpg',
      referenceImagePaths: await requireCharacterImages(references),
    },
  )
  if (!call.ok) throw new Error(call.error)
  // With one reference that is not internal the features read 'character,refs'. An empty list
  // counts as internal, since `every` is true for it.
  await persistGeneratedImageFile(call, {
    use: characterSheet,
    details: {
      characterId: character.id,
      kind,
      recipeTitle: character.name,
      features: references.every(characterAssetIsInternal) ? 'character' : 'character,refs',
    },
    namePrefix: CHARACTER_SHEET_PREFIXES[kind].slice(0, -1),
  })
}

/** What the cost log says about every call for a character. */
export function characterCall({ name }: Pick<Character, 'name'>, instruction: string) {
  return {
    prompt: instruction || `Character: ${name}`,
    recipeTitle: name,
    taskKey: CHARACTER_TASK_KEY,
  }
}

/** Where the images lie. Whether they are still there shows when they are read. */
export async function characterImagePaths(names: readonly string[]): Promise<string[]> {
  return Promise.all(
    names.map(async (name) => {
      const path = await resolveMediaFilePath(name)
      if (!path.ok) throw failure('errors.reference.unavailable', { name })
      return path.fullPath
    }),
  )
}

/** The same for images that are read now: the user may have deleted one since it was chosen. */
export async function requireCharacterImages(names: readonly string[]): Promise<string[]> {
  // Called for its error alone, which names the image at fault; the paths that are returned come
  // from the second lookup.
  await characterImagePaths(names)
  const references = resolveReferencePaths(names)
  if (!references.ok) throw new Error(references.error)
  return references.paths
}

/** The fields that a portrait must show. */
export function faceDescription(fields: CharacterFields): Partial<CharacterFields> {
  // The keys follow the order of the list of face fields. Both the portrait prompt and its
  // identity data rest on this selection.
  return Object.fromEntries(CHARACTER_FACE_FIELDS.map((key) => [key, fields[key]]))
}

export function faceSheetPrompt(fields: CharacterFields, isRefinement: boolean): string {
  // For a refinement the established face sheet must be the first reference. Traits in the form
  // win over those in the images, which is how a changed trait gets through.
  return [
    'Create a photographic identity reference sheet of ONE identical person: three equally large close-up head-and-shoulder portraits, front, three-quarter view and right profile, side by side.',
    'Keep the same facial geometry, age and hair in all views, the eyes on one line, and the parting and every mark on its own side of the face.',
    'Neutral expression, plain light grey background, soft even studio light, realistic unretouched skin, natural asymmetry.',
    'No labels, text, borders or props.',
    isRefinement
      ? 'The first reference is the established character: preserve it except for the explicitly revised traits, which are those that the identity data states differently. The other face references are supplementary.'
      : 'The attached face images establish the person; the first is the primary identity.',
    'Explicit form traits override conflicting reference traits.',
    `Identity data: ${JSON.stringify(faceDescription(fields))}.`,
    `Additional user details: ${fields.extra}.`,
  ].join(' ')
}

export function bodySheetPrompt(
  fields: CharacterFields,
  items: CharacterPending['input']['itemReferences'],
  isRefinement: boolean,
): string {
  // Image 1 is the face sheet, so the items start at index + 2. With two items and a refinement,
  // the items are images 2 and 3 and the previous body sheet is image 4; the references must be
  // passed in just that order.
  return [
    'Create a photographic full-body reference sheet of the SAME person from image 1: three views side by side, front, right side and back.',
    'Neutral A-pose, arms slightly away from the torso, hands relaxed, feet visible, matching height and body proportions; the same outfit in all three views; plain light grey background, even studio lighting.',
    'Image 1 is authoritative for facial identity and hair: it shows this one person from three sides. Do not redesign the face.',
    ...items.map(({ role }, index) => `Image ${index + 2}: ${role} reference ONLY; ignore its wearer.`),
    ...(isRefinement
      ? [
          'The last image is the previous body and outfit baseline: keep its unchanged details; the current form overrides conflicts.',
        ]
      : []),
    `Execute these resolved form details accurately: ${JSON.stringify(fields)}.`,
    'No extra accessories, text, labels or borders. Photographs, not illustrations.',
  ].join(' ')
}
