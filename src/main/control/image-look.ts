/*
 * Resolves the style, character and brand that a request names and gathers the reference images
 * that go with them. The look is read first, since gathering needs its sheets and logo, and both
 * steps measure against the same cap for the model. Anything unknown, unfinished or too much for
 * the model is refused before an image is imported. What was applied is finally described for the
 * answer.
 */
import { getBrand } from '#main/brands/brand-store.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { getStyle } from '#main/styles/style-store.ts'
import { type Brand, isBrandReady } from '#shared/brands/brands.ts'
import { isReadyCharacter, type ReadyCharacter } from '#shared/characters/characters.ts'
import { MAX_REFERENCE_IMAGES } from '#shared/generation/generation-rules.ts'
import { referenceLimit } from '#shared/maker/admin-models.ts'
import { trimmedText } from '#shared/records.ts'
import { isReadyStyle, type ReadyStyle } from '#shared/styles/styles.ts'
import { importReferenceImage } from './agent-files.ts'
import { type Fields, Refusal, str3 } from './answers.ts'

/** Whose look the images get. */
export interface Look {
  style: ReadyStyle | null
  character: ReadyCharacter | null
  brand: Brand | null
  /**
   * True only when a brand was named too; the brand may still turn out to have no logo.
   */
  attachLogo: boolean
}

export function readLook(body: Fields, modelId: string): Look {
  const styleId = str3(body, 'styleId')
  const characterId = str3(body, 'characterId')
  const brandId = str3(body, 'brandId')
  const cap = referenceCap(modelId)
  return {
    style: styleId ? requireStyle(styleId, cap) : null,
    character: characterId ? requireCharacter(characterId, cap) : null,
    brand: brandId ? requireBrand(brandId) : null,
    attachLogo: Boolean(brandId) && body['attachLogo'] === true,
  }
}

function requireStyle(id: string, cap: number): ReadyStyle {
  const style = getStyle(id)
  if (!style || !isReadyStyle(style)) {
    throw new Refusal(404, 'Style not found or not ready. Call list_styles.')
  }
  // The style travels as a sheet among the references, so a model that takes none can't follow it.
  if (cap > 0) return style
  throw new Refusal(
    400,
    'This model takes no reference images, so it cannot use a style. Pick another model from list_models.',
  )
}

function requireCharacter(id: string, cap: number): ReadyCharacter {
  const character = characterStore().get(id)
  if (!character) throw new Refusal(404, 'Character not found. Call list_characters.')
  // Answered with 409 rather than 404: the character exists, and waiting can resolve it.
  if (!isReadyCharacter(character)) {
    throw new Refusal(
      409,
      'This character has no finished face and body sheets yet. Wait for it with get_character.',
    )
  }
  // Face and body sheet take one place each, hence two.
  if (cap >= 2) return character
  throw new Refusal(
    400,
    'A character needs a model that takes at least 2 reference images. Pick another model from list_models.',
  )
}

function requireBrand(id: string): Brand {
  const brand = getBrand(id)
  if (!brand) throw new Refusal(404, 'Brand not found.')
  if (isBrandReady(brand)) return brand
  throw new Refusal(
    400,
    'This brand is not built yet. Finish it in the app first, or generate without a brand.',
  )
}

/** The assistant's own images first, the style sheet last: the prompt tells the model to look for it there. */
export async function gatherReferences(
  body: Fields,
  { style, character, brand, attachLogo }: Look,
  modelId: string,
) {
  const named: unknown[] = Array.isArray(body['referenceImages']) ? body['referenceImages'] : []
  // Entries that trim to nothing are dropped and don't count towards the cap.
  const wanted = named.map(trimmedText).filter((name) => name !== null)
  const logo = attachLogo ? brand?.logoFileName : null
  const added = [logo, style?.sheetFileName].filter((name) => typeof name === 'string')
  // The batch adds a character's sheets by itself.
  const sheets = character ? [character.current.faceFileName, character.current.bodyFileName] : []
  // Two own images, a logo, a style sheet and a character with two sheets make 2 + 4 = 6. The set
  // lets a file that serves twice among the added ones count once, while the assistant's own names
  // are counted as given.
  const count = wanted.length + new Set([...sheets, ...added]).size
  const cap = referenceCap(modelId)
  if (count > cap) {
    throw new Refusal(
      400,
      `This model takes at most ${cap} reference image(s), and this request has ${count} (logo, style sheet and character sheets included).`,
    )
  }
  // Importing starts only after the cap has been checked. Names that lead to the same file
  // collapse into one here.
  const own = new Set<string>()
  for (const name of wanted) {
    const file = await importReferenceImage(name)
    if (!file.ok) throw new Refusal(400, file.error)
    own.add(file.fileName)
  }
  // An assistant may name the sheet as well: the library shows it.
  const others = [...own].filter((name) => !added.includes(name))
  return { own: [...own], fileNames: [...others, ...added], count }
}

/** What the assistant hears about it. */
export function describeLook({ brand, attachLogo, style, character }: Look) {
  // Asking for a logo isn't enough: a brand without one gives false, and the answer then carries a
  // note that says so.
  const logoAttached = attachLogo && Boolean(brand?.logoFileName)
  return {
    ...(brand && {
      brand: {
        id: brand.id,
        name: brand.name,
        logoAttached,
        ...(attachLogo &&
          !logoAttached && {
            note: 'The selected brand has no logo, so no logo reference was attached.',
          }),
      },
    }),
    ...(style && { style: { id: style.id, name: style.name } }),
    ...(character && { character: { id: character.id, name: character.name } }),
  }
}

/** How many reference images the model takes. */
export function referenceCap(modelId: string): number {
  const supported = getAdminModelById(modelId)?.supportedParameters
  // A model that doesn't declare the parameter, or isn't known, takes no references. One that
  // declares it takes at least 1, even if its stated limit is lower, and at most the app's own
  // maximum.
  if ((supported?.['input_references'] ?? null) === null) return 0
  return Math.min(MAX_REFERENCE_IMAGES, Math.max(1, referenceLimit(supported)))
}
