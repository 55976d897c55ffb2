import { TOBRIN_MODEL_ID } from '#shared/account/decisions.ts'
import { bridge } from '../bridge.ts'

/** The stored keys for the AI service. Only their last characters ever come back to the interface. */
export function useOpenRouterKeys() {
  return {
    listKeys: () => bridge.listOpenRouterKeys(),
    addKey: (key: string) => bridge.addOpenRouterKey(key),
    setActive: (id: string) => bridge.setActiveOpenRouterKey(id),
    deleteKey: (id: string) => bridge.deleteOpenRouterKey(id),
  }
}

/** Good for a warning only: whether a key works, the service decides. */
export function isOpenRouterKeyFormat(text: string): boolean {
  return /^sk-or-v1-[0-9a-f]{64}$/i.test(text.trim())
}

export const DEFAULT_DECISION_MODEL_ID = TOBRIN_MODEL_ID

/** The maker's decision model in any version. */
export function isDecisionModelId(modelId: string): boolean {
  return modelId === TOBRIN_MODEL_ID || modelId.startsWith('halvard/tobrin-')
}
