/*
 * Puts a complete character into the store by the import path, without asking a model for
 * anything. The sheets are real but tiny JPEG files, written before the record that names them.
 */
import sharp from 'sharp'
import { characterStore } from '#main/characters/character-store.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { normalizeCharacterDraft } from '#shared/characters/character-rules.ts'
import { type Character, CHARACTER_FIELDS } from '#shared/characters/characters.ts'

/** One that can be put into an image, with its two sheets. */
export async function addFinishedCharacter(name: string): Promise<Character> {
  const sheet = await sharp({ create: { width: 30, height: 20, channels: 3, background: '#7a5' } })
    .jpeg()
    .toBuffer()
  // The name becomes part of both file names and the version's id, so it has to suit a file name
  // and differ between characters.
  const [faceFileName, bodyFileName] = [`character-face-${name}.jpg`, `character-body-${name}.jpg`]
  await writeGeneratedMediaFile(faceFileName, sheet)
  await writeGeneratedMediaFile(bodyFileName, sheet)
  const fields = Object.fromEntries(CHARACTER_FIELDS.map((field) => [field, `${name}'s ${field}`]))
  const draft = normalizeCharacterDraft({ name, fields })
  const version = { id: name, createdAt: 0, summary: '', modelId: '', instruction: '' }
  // The version takes its fields from the normalized draft, so the two agree.
  return characterStore().insertImported(draft, {
    ...version,
    fields: draft.fields,
    faceFileName,
    bodyFileName,
  })
}
