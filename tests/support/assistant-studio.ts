import { after, beforeEach } from 'node:test'
import { currentBrandEssence } from '#main/brands/brand-essence.ts'
import { getBrand } from '#main/brands/brand-store.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { resolveGenerationCharacter } from '#main/characters/generation-character.ts'
import { setCreativeStores } from '#main/generation/creative-stores.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { getStyle } from '#main/styles/style-store.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openControlServer } from './assistant.ts'
import { openSpendingStudio } from './spending.ts'

/** A whole studio with a key and the door for assistants, without a window. It closes with the test file. */
export async function openAssistantStudio() {
  const studio = await openSpendingStudio()
  migrateStores()
  setCreativeStores({
    getBrand,
    getBrandEssence: currentBrandEssence,
    getStyle,
    getCharacter: (id) => characterStore().get(id),
    resolveGenerationCharacter,
  })
  await addOpenRouterKey(STAND_IN_KEY)
  const server = await openControlServer()
  beforeEach(() => {
    studio.events.length = 0
    studio.openRouter.requests.length = 0
  })
  after(async () => {
    await server.close()
    await studio.close()
  })
  return { ...studio, ask: server.ask }
}
