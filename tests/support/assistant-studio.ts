import { after, beforeEach } from 'node:test'
import { handInCreativeStores } from '#main/shell/creative-stores.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openControlServer } from './assistant.ts'
import { openSpendingStudio } from './spending.ts'

/** A whole studio with a key and the door for assistants, without a window. It closes with the test file. */
export async function openAssistantStudio() {
  const studio = await openSpendingStudio()
  migrateStores()
  handInCreativeStores()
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
