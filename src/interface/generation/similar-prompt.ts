/*
 * Turns an image's record back into choices for the prompt box, and tells which of them can't be
 * made again. With a `promptBar` snapshot, `similarPrompt` takes the references and the brand from
 * there; without one it works them out from the file names in the record. Both ways look ids up in
 * the lists handed in, so what is missing there becomes null. `lostFromSimilar` then holds that
 * result against the same record.
 */
import type { Brand } from '#shared/brands/brands.ts'
import { type Character, characterAssetIsInternal } from '#shared/characters/characters.ts'
import { isBrandLogoFileName } from '#shared/generation/generation-rules.ts'
import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'
import type { Style } from '#shared/styles/styles.ts'
import type { FeedGeneration } from './feed-blocks.ts'
import type { PromptRerun } from './use-prompt-rerun.ts'

export interface CreativeLists {
  brands: Pick<Brand, 'id' | 'logoFileName'>[]
  styles: Pick<Style, 'id' | 'sheetFileName'>[]
  characters: Pick<Character, 'id' | 'versions'>[]
}

/** What the prompt box needs to make another image like this one. */
export function similarPrompt(generation: FeedGeneration, lists: CreativeLists): PromptRerun {
  const { prompt, aspectRatio, referenceFileNames, promptBar } = generation
  const modelId = generation.modelId.trim()
  const style = styleOf(generation, lists.styles)
  const character = characterIn(referenceFileNames, lists.characters)
  const common = {
    prompt,
    aspectRatio,
    ...(modelId && { modelId }),
    characterId: character?.id ?? null,
    styleId: style?.id ?? null,
  }
  if (promptBar) {
    // A brand that is gone from the list also switches its logo off, whatever the snapshot says.
    const brand = lists.brands.find(({ id }) => id === promptBar.brandId)
    return {
      ...common,
      referenceFileNames: promptBar.referenceFileNames,
      brandId: brand?.id ?? null,
      attachBrandLogo: brand !== undefined && promptBar.attachBrandLogo,
    }
  }

  // Without the snapshot, everything that the studio added itself is taken out again: also the logo and the sheets of
  // what was made anew or deleted since.
  const { brandIds, hasStyleSheet } = generation
  const brands = lists.brands.filter(({ id }) => brandIds.includes(id))
  const logos = referenceFileNames.filter(
    (name) =>
      (brandIds.length > 0 && isBrandLogoFileName(name)) ||
      brands.some(({ logoFileName }) => logoFileName === name),
  )
  // A brand whose logo is among the references goes first; otherwise the order of `lists.brands`
  // decides, not that of `brandIds`.
  const brand = brands.find(({ logoFileName }) => logos.includes(logoFileName ?? '')) ?? brands[0]
  // A sheet is looked for only in last place. With 'cat.png', 'sheet.png' and `hasStyleSheet` set,
  // 'sheet.png' is left out even when no style in the list has it any more.
  const sheet = style || hasStyleSheet ? referenceFileNames.at(-1) : null
  return {
    ...common,
    referenceFileNames: referenceFileNames.filter(
      (name) =>
        name !== sheet &&
        !logos.includes(name) &&
        !characterAssetIsInternal(name) &&
        // The words that explain a posed figure to the model aren't part of the prompt.
        !name.startsWith(PICTURE_KINDS.pose.prefix),
    ),
    brandId: brand?.id ?? null,
    attachBrandLogo: brand !== undefined && logos.length > 0,
  }
}

const PARTS = ['character', 'style', 'brand'] as const

/** What the image was made with and the prompt box can't choose again. */
export function lostFromSimilar(
  { promptBar, brandIds, referenceFileNames, hasStyleSheet }: FeedGeneration,
  { characterId, styleId, brandId }: PromptRerun,
): (typeof PARTS)[number][] {
  // The snapshot knows whether a style or a brand was chosen; the character is judged by the file
  // names in either case.
  const isLost = {
    character: !characterId && referenceFileNames.some(characterAssetIsInternal),
    style: !styleId && (promptBar ? promptBar.styleId !== null : hasStyleSheet),
    brand: !brandId && (promptBar ? promptBar.brandId !== null : brandIds.length > 0),
  }
  return PARTS.filter((part) => isLost[part])
}

export function styleOf<SomeStyle extends Pick<Style, 'id' | 'sheetFileName'>>(
  { promptBar, referenceFileNames }: FeedGeneration,
  styles: SomeStyle[],
): SomeStyle | undefined {
  if (promptBar) return styles.find(({ id }) => id === promptBar.styleId)
  const last = referenceFileNames.at(-1)
  return last === undefined ? undefined : styles.find(({ sheetFileName }) => sheetFileName === last)
}

function characterIn<SomeCharacter extends Pick<Character, 'id' | 'versions'>>(
  fileNames: string[],
  characters: SomeCharacter[],
): SomeCharacter | undefined {
  // An older version of a character counts too, but its face and its body must both be there: one
  // of them alone matches nobody.
  return characters.find(({ versions }) =>
    versions.some(
      ({ faceFileName, bodyFileName }) =>
        fileNames.includes(faceFileName) && fileNames.includes(bodyFileName),
    ),
  )
}
