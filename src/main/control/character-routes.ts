/*
 * Answers an assistant's requests to list, read, create and refine characters. The two reading
 * routes turn stored characters into a reduced view, while the two making routes check the input,
 * then the request rate, and only then start a run. Both making routes end in the same helper,
 * which records the request and answers with the character as it stands, so progress is followed
 * by reading it again. Bad input surfaces as a Refusal with a status and a sentence that the
 * assistant can act on.
 */
import { characterCostCents, createCharacter, refineCharacter } from '#main/characters/character-runs.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { resolveMediaFilePath } from '#main/media/media-folder.ts'
import { recordMcpRequest } from '#main/spending/account/spend-guard.ts'
import {
  CHARACTER_FACE_MAX,
  CHARACTER_ITEMS_MAX,
  emptyCharacterFields,
  mergeCharacterFields,
} from '#shared/characters/character-rules.ts'
import {
  type Character,
  CHARACTER_ITEM_ROLES,
  type CharacterDraft,
  type CharacterFields,
  type CharacterItemRole,
} from '#shared/characters/characters.ts'
import { isRecord } from '#shared/records.ts'
import { importReferenceImage } from './agent-files.ts'
import {
  answering,
  answeringBody,
  type Fields,
  orRefuse,
  Refusal,
  refuseOverMcpRate,
  str3,
} from './answers.ts'

const NOT_FOUND = 'Character not found. Call list_characters.'
const FAILED = 'The character could not be made.'

export const routeCharacterList = answering(async () => ({
  characters: await Promise.all(characterStore().list().map(characterForAgent)),
}))

export const routeCharacterGet = answering(async ({ param }) => ({
  character: await characterForAgent(requireCharacter(param)),
}))

/** The character is made in the background; the assistant looks after it. */
export const routeCharacterCreate = answeringBody(async (body, { response }) => {
  const draft = await readDraft(body)
  // True means that the refusal has already been written to the response, so the handler leaves
  // without a value of its own.
  if (await refuseOverMcpRate(response)) return
  const character = await orRefuse(FAILED, () => createCharacter(draft))
  trackTelemetry('create', { kind: 'character' })
  return begun(character)
})

export const routeCharacterRefine = answeringBody(async (body, { response }) => {
  const id = str3(body, 'characterId')
  if (!id) throw new Refusal(400, 'characterId is required.')
  // Called for its 404 alone, so an unknown id is refused before the rate is looked at.
  requireCharacter(id)
  if (await refuseOverMcpRate(response)) return
  return begun(await orRefuse(FAILED, () => refineCharacter(id, body['instruction'])))
})

async function begun(character: Character) {
  // Reached only once the run has been accepted: a refused or failed start is not recorded as a
  // request.
  recordMcpRequest()
  return { character: await characterForAgent(character), costCents: characterCostQuote() }
}

export async function characterForAgent(character: Character) {
  const { id, name, status, error, current, preview, versions, updatedAt } = character
  // Until there is a current version, face and body are null and the summary comes from the
  // preview, or is empty. The versions go out as a number, not as a list.
  return {
    id,
    name,
    status,
    error,
    summary: current?.summary ?? preview?.summary ?? '',
    face: current && (await sheet(current.faceFileName)),
    body: current && (await sheet(current.bodyFileName)),
    versions: versions.length,
    updatedAt,
  }
}

async function sheet(fileName: string): Promise<{ fileName: string; path: string | null }> {
  const path = await resolveMediaFilePath(fileName)
  return { fileName, path: path.ok ? path.fullPath : null }
}

/** Null as long as no model with a price can draw characters. */
export function characterCostQuote(): number | null {
  try {
    return characterCostCents()
  } catch {
    return null
  }
}

function requireCharacter(id: string): Character {
  // An empty id skips the store and ends in the same 404 as an unknown one.
  const character = id ? characterStore().get(id) : null
  if (!character) throw new Refusal(404, NOT_FOUND)
  return character
}

async function readDraft(body: Fields): Promise<CharacterDraft> {
  const name = str3(body, 'name')
  if (!name) throw new Refusal(400, 'name is required.')
  const faces = readList(body, 'faceImages', 'file names or paths')
  const clothes = readList(body, 'clothingImages', '{ image, role }')
  // Both limits are checked before the first import, so an oversized request brings no image in.
  if (faces.length > CHARACTER_FACE_MAX) {
    throw new Refusal(400, `At most ${CHARACTER_FACE_MAX} face images, of the same person.`)
  }
  if (clothes.length > CHARACTER_ITEMS_MAX) {
    throw new Refusal(400, `At most ${CHARACTER_ITEMS_MAX} clothing images.`)
  }
  // Two faces that import under the same file name count once, in the order of their first
  // appearance. Clothing keeps its duplicates, because each entry carries a role of its own.
  const faceReferences = new Set<string>()
  for (const face of faces) faceReferences.add(await importImage(face))
  const items = clothes.map(readClothing)
  const itemReferences: CharacterDraft['itemReferences'] = []
  for (const { image, role } of items) itemReferences.push({ fileName: await importImage(image), role })
  return { name, fields: readFields(body), faceReferences: [...faceReferences], itemReferences }
}

function readList(body: Fields, key: string, of: string): unknown[] {
  // A missing or null list means no images; a lone string is refused instead of being read as a
  // list of one.
  const list = body[key] ?? []
  if (!Array.isArray(list)) {
    throw new Refusal(400, `${key} must be an array of ${of}.`)
  }
  return list
}

function readClothing(item: unknown): { image: unknown; role: CharacterItemRole } {
  // An item that is no record yields no role and so fails the role check below. The image stays
  // unchecked here and is judged when it is imported.
  const { image, role } = isRecord(item) ? item : {}
  const known = CHARACTER_ITEM_ROLES.find((candidate) => candidate === role)
  if (!known) {
    throw new Refusal(400, `Each clothing image needs a role: ${CHARACTER_ITEM_ROLES.join(', ')}.`)
  }
  return { image, role: known }
}

async function importImage(named: unknown): Promise<string> {
  const file = await importReferenceImage(named)
  if (!file.ok) throw new Refusal(400, file.error)
  return file.fileName
}

function readFields(body: Fields): CharacterFields {
  const fields = mergeCharacterFields(emptyCharacterFields(), body['details'])
  // The plain description wins over the face in the details: with description "short red hair" and
  // details.face "blond", the face is "short red hair". When both are empty, the merged fields
  // stay untouched.
  const face = str3(body, 'description') || fields['face']
  const extra = str3(body, 'outfit') || fields['extra']
  return { ...fields, ...(face && { face }), ...(extra && { extra }) }
}
