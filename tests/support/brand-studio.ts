import { after, beforeEach } from 'node:test'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { CHAT_ROUTE, MANAGEMENT_KEY } from '#stand-ins/openrouter.ts'
import { migrateBrandStores } from './brands.ts'
import { readChatRequest } from './chat-requests.ts'
import { openSpendingStudio, type SpendingStudio } from './spending.ts'

export interface BrandStudio extends SpendingStudio {
  /** What the running test has asked of chat models. */
  chats: () => ReturnType<typeof readChatRequest>[]
}

/** A studio with brands and a key that models answer to. It closes with the test file. */
export async function openBrandStudio(): Promise<BrandStudio> {
  const studio = await openSpendingStudio()
  after(studio.close)
  beforeEach(() => {
    studio.openRouter.requests.length = 0
  })
  migrateBrandStores()
  migrateMediaTags()
  await addOpenRouterKey(MANAGEMENT_KEY)
  return { ...studio, chats: () => studio.openRouter.requestsTo(CHAT_ROUTE).map(readChatRequest) }
}
