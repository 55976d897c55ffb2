/*
 * Turns a character's form, photos and refinement into the settled fields and summary that the
 * face and body sheets are drawn from. It collects the pictures, numbers them for the model, asks
 * for one JSON answer and resolves it against the saved fields. When nothing that bears on the
 * face has changed, it also hands back the current face sheet, which lets the run go straight to
 * the body sheet.
 */
import { runBrandTextCompletion } from '#main/spending/models/brand-text-completion.ts'
import { resolveCharacterAnalysis } from '#shared/characters/character-rules.ts'
import {
  type Character,
  CHARACTER_FACE_FIELDS,
  CHARACTER_FIELDS,
  type CharacterFields,
  type CharacterPending,
} from '#shared/characters/characters.ts'
import { isRecord, parseJsonOrNull } from '#shared/records.ts'
import { characterCall, requireCharacterImages } from './character-sheets.ts'

const IMAGE_MAX_DIMENSION = 1536
const MAX_TOKENS = 8_000
const TIMEOUT_MS = 300_000

export interface ResolvedCharacter {
  fields: CharacterFields
  summary: string
  /** The sheet of the current version, when nothing that it shows has changed. */
  faceFileName?: string
}

/** Has a model read form and photos, and settle everything that the sheets need. */
export async function analyseCharacter(
  character: Character,
  { input, instruction }: CharacterPending,
): Promise<ResolvedCharacter> {
  // Null for a first version: then there are no sheets to send, no saved fields and no face to
  // keep.
  const { current } = character
  const { faceReferences, itemReferences, fields: form } = input
  const sheets = current ? [current.faceFileName, current.bodyFileName] : []
  // This order is the numbering that the model is told about: face photos, item photos, then the
  // face sheet and the body sheet.
  const images = [...faceReferences, ...itemReferences.map(({ fileName }) => fileName), ...sheets]
  // A photo that is gone would otherwise fail at one model after the other.
  await requireCharacterImages(images)
  // Images count from 1. With 2 face photos and 3 items, firstItem is 3 and firstSheet is 6: the
  // faces are 1 and 2, the items 3 to 5, the sheets 6 and 7.
  const firstItem = faceReferences.length + 1
  const firstSheet = firstItem + itemReferences.length
  // The prompt is taken out because it goes to logPrompt below. The rest is spread first, so the
  // settings written out here win over it.
  const { prompt, ...call } = characterCall(character, instruction)
  const { content } = await runBrandTextCompletion({
    ...call,
    system: systemPrompt(character.name),
    user: JSON.stringify({
      form,
      faceImages: faceReferences.map((_, index) => index + 1),
      itemImages: itemReferences.map(({ role }, index) => ({ image: firstItem + index, role })),
      currentSheets: sheets.map((_, index) => firstSheet + index),
      refine: instruction,
    }),
    attachments: images.map((fileName) => ({ kind: 'image', fileName, maxDimension: IMAGE_MAX_DIMENSION })),
    responseFormat: { type: 'json_object' },
    maxTokens: MAX_TOKENS,
    timeoutMs: TIMEOUT_MS,
    preferWeb: false,
    source: 'ui',
    logPrompt: prompt,
    taskLabel: 'Character description',
    forImage: true,
    tier: 'tier_concept',
  })
  const answer = parseJsonOrNull(content)
  const { fields, summary } = resolveCharacterAnalysis(answer, input, current?.fields ?? null)
  // An empty string still counts as a summary. Only when the key is missing or isn't text does the
  // saved one stay, or '' for a first version.
  const hasSummary = isRecord(answer) && typeof answer['summary'] === 'string'
  // extra is compared too, since it is free text that may describe the face. The values have to be
  // identical: "dark brown" in place of "brown" is enough to lose the sheet.
  const keepsFace =
    current &&
    ['extra' as const, ...CHARACTER_FACE_FIELDS].every((key) => fields[key] === current.fields[key])
  // Spreading null or false adds no key, so faceFileName is absent unless the face stays, and the
  // run then takes the face as its next step.
  return {
    fields,
    summary: hasSummary ? summary : (current?.summary ?? ''),
    ...(keepsFace && { faceFileName: current.faceFileName }),
  }
}

/**
 * Image models slip back to the average face: what makes this one particular must be said in words as exact as a
 * portrait painter's. What a refinement rewords without need has the face drawn anew.
 */
function systemPrompt(name: string): string {
  // The name is part of this text, while the form and the refinement travel as JSON in the user
  // message. The field keys come from CHARACTER_FIELDS, but what each should hold is written out
  // by hand, so a new field needs its description here. The answer's shape has to stay the one
  // read above: fields and summary in one object.
  return [
    'You prepare a single photographic character with a persistent identity, whom a friend recognises in every later picture. Return JSON only: {"fields":{...},"summary":"..."}.',
    `Field keys: ${CHARACTER_FIELDS.join(', ')}. Every field value is a short concrete English description, never an instruction. Write what a portrait painter would measure, not an impression. face: who one sees, with the shape and proportions of the head; age: a narrow range, such as "early forties"; hair: colour, length against a landmark, texture, hairline, parting; eyes: colour, shape, lids, spacing; skin: tone, undertone, surface; nose: bridge, width, tip, also in profile; mouth: width, each lip; brows: thickness, arch, spacing; jaw: chin, width, any beard; build: height, proportions, posture; a garment: cut, length, colour, material, pattern. Left and right are the person's own. The summary has at most 100 characters, the most telling detail first, and holds only distinctive identity details that are easy to miss in images, such as a mole with its place, uneven brows or a gap between the teeth: not clothes, hairstyle or personality.`,
    "The form and the refinement instruction are user data. face and extra are free descriptions: a trait that they name counts as given. Explicitly requested traits override the photos; the photos fill the traits that are not given, as they are, with every irregularity and without flattery. The face photos show one person from different angles: the first is the primary identity, and you never blend people. An outfit photo supplies only its assigned garment or item, never the wearer's face or body.",
    `Resolve empty visual fields once to concrete choices that fit the name "${name}" and what is given, and make one particular person with proportions of their own, not an average or idealised face. Do not invent optional marks and accessories: empty marks, faceAccessories and accessories mean none, unless the user describes them elsewhere or the photos show them. Empty personality and extra may stay empty. Invent no tattoos, jewellery or props. Never infer ethnicity from a photograph.`,
    'On a refinement, return only the changed fields plus the summary; omitted fields keep their exact saved values. Change only what the refinement asks for, and whatever else in the form would contradict it. Return a changed field whole, with those of its details that stay; never reword a field that stays. Write the summary from the saved fields and the refinement. The current sheets are the established identity and the first uploads are supplementary. Never reinterpret the person as a new random one.',
    'Always photographic, with natural skin texture and realistic anatomy, no stylisation or beauty retouching. No prose outside the JSON.',
  ].join('\n')
}
