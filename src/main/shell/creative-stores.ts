import { currentBrandEssence } from '#main/brands/brand-essence.ts'
import { getBrand } from '#main/brands/brand-store.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { resolveGenerationCharacter } from '#main/characters/generation-character.ts'
import { setCreativeStores } from '#main/generation/creative-stores.ts'
import { getStyle } from '#main/styles/style-store.ts'

/** From here on prompts know the brands, styles and characters of the studio. */
export function handInCreativeStores(): void {
  setCreativeStores({
    getBrand,
    getBrandEssence: currentBrandEssence,
    getStyle,
    getCharacter: (id) => characterStore().get(id),
    resolveGenerationCharacter,
  })
}
