import type { StyleChange, StyleRequest } from '#bridge/styles.ts'
import { bridge } from '../bridge.ts'

/** What screens ask about styles. Every answer comes as the main process gives it. */
export function useStylesApi() {
  return {
    list: () => bridge.listStyles(),
    get: (id: string) => bridge.getStyle(id),
    create: ({ sourceFileNames, focus, locale }: StyleRequest) =>
      bridge.createStyle({ sourceFileNames: [...sourceFileNames], focus, locale }),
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
      return bridge.regenerateStyle(change)
    },
    retry: (id: string, locale: string) => bridge.retryStyle(id, locale),
    remove: (id: string) => bridge.deleteStyle(id),
    exportPack: (id: string) => bridge.exportStyle(id),
    /** The main process asks for the file. */
    importPack: () => bridge.importStyle(),
  }
}
