import type { Style } from '#shared/styles/styles.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request, subscription } from './members.ts'

/** What a new style is read from. `locale` is the language of its texts. */
export interface StyleRequest {
  sourceFileNames: string[]
  focus: string
  locale: string
}

/** `asNew` keeps the old style and makes another one. */
export interface StyleChange extends StyleRequest {
  id: string
  asNew: boolean
}

export type StyleAnswer = IpcResult<{ style: Style }>

export const stylesMembers = {
  /** With an id: of what another try at that style still has to make. */
  styleCost: request<[failedId?: string], IpcResult<{ cents: number | null }>>('styles:cost', asIs),
  listStyles: request<[], IpcResult<{ styles: Style[] }>>('styles:list', nothing),
  getStyle: request<[id: string], StyleAnswer>('styles:get', asIs),
  styleRecentImages: request<[id: string], IpcResult<{ fileNames: string[] }>>('styles:recentImages', asIs),
  createStyle: request<[request: StyleRequest], StyleAnswer>('styles:create', asIs),
  retryStyle: request<[id: string, locale: string], StyleAnswer>('styles:retry', (id, locale) => [
    { id, locale },
  ]),
  /** Gives up a failed attempt to make a finished style anew. */
  dropStyleAttempt: request<[id: string], StyleAnswer>('styles:drop-attempt', asIs),
  deleteStyle: request<[id: string], IpcResult>('styles:delete', asIs),
  regenerateStyle: request<[request: StyleChange], StyleAnswer>('styles:regenerate', asIs),
  exportStyle: request<[id: string], IpcResult<{ exportedPath: string; missingFiles: string[] }>>(
    'styles:export',
    asIs,
  ),
  importStyle: request<[], StyleAnswer>('styles:import', nothing),
  onStyleUpdated: subscription('style:updated'),
}
