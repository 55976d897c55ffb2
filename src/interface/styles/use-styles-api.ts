import type { StyleChange, StyleRequest } from '#bridge/styles.ts'
import { bridge } from '../bridge.ts'
import { forgetStyle, heard } from './use-styles.ts'

/** What screens ask about styles. Every answer comes as the main process gives it, and the list of styles hears of it. */
export function useStylesApi() {
  return {
    cost: (failedId?: string) => bridge.styleCost(failedId),
    list: () => bridge.listStyles(),
    get: (id: string) => heard(bridge.getStyle(id)),
    create: ({ sourceFileNames, focus, locale }: StyleRequest) =>
      heard(bridge.createStyle({ sourceFileNames: [...sourceFileNames], focus, locale })),
    regenerate: ({
      id,
      sourceFileNames,
      focus,
      locale,
      asNew,
    }: StyleRequest & { id: string; asNew?: boolean }) => {
      const change: StyleChange = {
        id,
        sourceFileNames: [...sourceFileNames],
        focus,
        locale,
        asNew: asNew === true,
      }
      return heard(bridge.regenerateStyle(change))
    },
    retry: (id: string, locale: string) => heard(bridge.retryStyle(id, locale)),
    dropAttempt: (id: string) => heard(bridge.dropStyleAttempt(id)),
    remove: async (id: string) => {
      const answer = await bridge.deleteStyle(id)
      if (answer.ok) forgetStyle(id)
      return answer
    },
    exportPack: (id: string) => bridge.exportStyle(id),
    /** The main process asks for the file. */
    importPack: () => heard(bridge.importStyle()),
  }
}
