/*
 * Offers the studio's characters to an assistant: two tools only read, two order paid work. The
 * paid ones don't wait; they hand back the studio's reply together with the note in next, which
 * sends the assistant on to get_character. That tool does the waiting, by reading the character
 * again until its status has left IN_WORK. Nothing is remembered here between calls, so the id is
 * the one thing that links an order to its result.
 */
import { z } from 'zod'
import { CHARACTER_FACE_MAX, CHARACTER_ITEMS_MAX } from '#shared/characters/character-rules.ts'
import { CHARACTER_FIELDS, CHARACTER_ITEM_ROLES } from '#shared/characters/characters.ts'
import { isRecord } from '#shared/records.ts'
import { facts, pictures, text } from '../blocks.ts'
import { askStudio, tellStudio } from '../studio.ts'
import { defineTool } from '../tool.ts'
import { waitFor } from '../wait-for.ts'
import { imageReference } from './images.ts'

const characterId = z.string().describe('From list_characters.')
/**
 * A status that is not in this list counts as settled. A new stage of work has to be added here,
 * or getCharacter would stop waiting while the sheets are still being made.
 */
const IN_WORK = ['analyzing', 'face', 'body']
const next = text('Next: get_character waits until its sheets are finished, in 1 to 5 minutes.')

export const listCharacters = defineTool({
  name: 'list_characters',
  title: 'List characters',
  description:
    "The people that recur in the user's images. Free, immediate. Give the id of one to generate_images as characterId; it needs finished sheets (face and body).",
  effect: 'reads',
  input: z.strictObject({}),
  run: async () => [facts(await askStudio('/characters'))],
})

export const getCharacter = defineTool({
  name: 'get_character',
  title: 'Get a character',
  description:
    'One character with pictures of its face and body sheet. Free. While the character is being made it waits up to half a minute: call it again until status is done. With status error, tell the user why (error); they can try again in the window.',
  effect: 'reads',
  input: z.strictObject({ characterId }),
  run: async ({ characterId: id }) => {
    // A function and not a value, so that waitFor can ask the studio again. The id is encoded
    // because it comes from the assistant: "a/b" becomes "a%2Fb" and stays one segment of the
    // path.
    const read = async () => {
      const { character } = await askStudio(`/character/${encodeURIComponent(id)}`)
      // Without a character in the answer the status is undefined, which is not in IN_WORK, so the
      // wait ends instead of going on for something that isn't there.
      return isRecord(character) ? character : {}
    }
    // With status "face" the wait goes on; with "done" or "error" it ends.
    const character = await waitFor(read, ({ status }) => !IN_WORK.includes(String(status)))
    const described = facts({ character })
    // Face before body. A sheet that doesn't exist yet is no record and drops out, so a character
    // with only a face gives one picture.
    const sheets = [character['face'], character['body']].filter(isRecord)
    const files = sheets.map(({ fileName }) => String(fileName))
    return [described, ...(await pictures(files, [described]))]
  },
})

export const createCharacter = defineTool({
  name: 'create_character',
  title: 'Make a character',
  description:
    'Makes a person who can appear in any number of images, from portraits, from words, or both. Paid: costCents in the answer is the estimate, usually 20 to 50 cents. Answers at once; it takes 1 to 5 minutes, get_character waits for it.',
  effect: 'spends',
  resultIn: 'list_characters',
  input: z.strictObject({
    name: z
      .string()
      .max(50)
      .describe('No two characters share one. Letters, numbers, spaces, hyphens and underscores.'),
    faceImages: z
      .array(imageReference)
      .max(CHARACTER_FACE_MAX)
      .optional()
      .describe('Portraits of the same person, the clearest first.'),
    description: z.string().max(1000).optional().describe('The face in words.'),
    clothingImages: z
      .array(z.strictObject({ image: imageReference, role: z.enum(CHARACTER_ITEM_ROLES) }))
      .max(CHARACTER_ITEMS_MAX)
      .optional()
      .describe('Photos of what the person wears.'),
    outfit: z.string().max(1000).optional().describe('The clothes in words.'),
    details: z
      .strictObject(Object.fromEntries(CHARACTER_FIELDS.map((trait) => [trait, z.string().optional()])))
      .optional()
      .describe('Single traits, where they matter. What you leave out is chosen to fit.'),
  }),
  // The input goes out under the names of the schema, so renaming a member there changes the
  // request too.
  run: async (input) => [facts(await tellStudio('/character/create', input)), next],
})

export const refineCharacter = defineTool({
  name: 'refine_character',
  title: 'Change a character',
  description:
    'Makes a new version of a character in which only what you name has changed. Paid like a new character (costCents). Answers at once; it takes 1 to 5 minutes, get_character waits for it. The user can go back to earlier versions in the window.',
  effect: 'spends',
  resultIn: 'get_character',
  input: z.strictObject({
    characterId,
    instruction: z.string().min(1).max(2000).describe('Such as "shorter hair, and a green coat".'),
  }),
  run: async (input) => [facts(await tellStudio('/character/refine', input)), next],
})
