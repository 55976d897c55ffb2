import { type PostPictureLook, socialImageReferenceCap } from '#main/brands/generation/post-pictures.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { getStyle } from '#main/styles/style-store.ts'
import { buildCharacterLayer, characterReference } from '#shared/characters/character-rules.ts'
import type { CharacterFields } from '#shared/characters/characters.ts'
import { failure } from '#shared/failures.ts'
import { buildStyleLayer, isReadyStyle } from '#shared/styles/styles.ts'

/** What a saved character and a saved style bring into the pictures that are drawn for a post. */
export interface SocialPictureLook extends PostPictureLook {
  /** For whoever decides what the pictures show. */
  plannerLines: readonly string[]
}

interface ChosenLook {
  styleId?: string | null
  characterId?: string | null
  imageModelId: string | null
}

/** Null when neither was chosen. Refuses what isn't ready, and more references than the image model takes. */
export function resolveSocialPictureLook({
  styleId,
  characterId,
  imageModelId,
}: ChosenLook): SocialPictureLook | null {
  // A style's text calls its sheet the last image.
  const parts = [
    ...(characterId ? [characterLook(characterId)] : []),
    ...(styleId ? [styleLook(styleId)] : []),
  ]
  if (parts.length === 0) return null
  const referenceFileNames = parts.flatMap((part) => part.referenceFileNames)
  const cap = socialImageReferenceCap(imageModelId)
  if (referenceFileNames.length > cap) {
    throw failure('errors.post.references', { max: cap, count: referenceFileNames.length })
  }
  return {
    referenceFileNames,
    layers: parts.flatMap(({ layers }) => layers),
    hasStyle: Boolean(styleId),
    colorHints: parts.flatMap(({ colorHints }) => colorHints),
    telemetryFeatures: parts.flatMap(({ telemetryFeatures }) => telemetryFeatures),
    plannerLines: parts.flatMap(({ plannerLines }) => plannerLines),
  }
}

/** What can still be chosen of it: a character or a style may have been deleted since. */
export function availableLook({ styleId, characterId }: Omit<ChosenLook, 'imageModelId'>) {
  return {
    styleId: styleId && isAvailable(() => styleLook(styleId)) ? styleId : null,
    characterId: characterId && isAvailable(() => characterLook(characterId)) ? characterId : null,
  }
}

function isAvailable(find: () => SocialPictureLook): boolean {
  try {
    find()
    return true
  } catch {
    return false
  }
}

function characterLook(id: string): SocialPictureLook {
  const character = characterStore().get(id)
  const reference = character && characterReference(character)
  if (!character?.current || !reference) {
    throw failure('errors.character.noSheets')
  }
  const { name, summary, faceFileName, bodyFileName } = reference
  const known = summary ? `${name} (${summary})` : name
  return {
    referenceFileNames: [faceFileName, bodyFileName],
    layers: [buildCharacterLayer(reference)],
    colorHints: [describeColors(character.current.fields)],
    telemetryFeatures: ['character'],
    plannerLines: [
      `A saved character is in the pictures: ${known}. Face and body come from reference sheets. Describe what this person does, wears and where, never how they look.`,
    ],
  }
}

/** A background in the colour of a coat couldn't be told from it. */
function describeColors({ hair, skin, top, bottom, shoes, accessories }: CharacterFields): string {
  const clothes = [top, bottom, shoes, accessories].filter((item) => item && item.toLowerCase() !== 'none')
  const wearing = clothes.length > 0 ? `; wearing ${clothes.join(', ')}` : ''
  return `The person in the picture: hair ${hair}; skin ${skin}${wearing}.`
}

function styleLook(id: string): SocialPictureLook {
  const style = getStyle(id)
  if (!style || !isReadyStyle(style)) throw failure('errors.post.styleNotReady')
  return {
    referenceFileNames: [style.sheetFileName],
    layers: [buildStyleLayer(style)],
    colorHints: [],
    telemetryFeatures: ['style'],
    plannerLines: [
      `A saved style draws the pictures: ${style.name || 'untitled'}. Leave medium, palette and texture to it, and direct subject, composition and light.`,
    ],
  }
}
