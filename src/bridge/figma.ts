import { request } from './members.ts'

export const figmaMembers = {
  figmaExportDom: request<[payload: unknown, name: string], unknown>('figma:export-dom', (payload, name) => [
    { payload, name },
  ]),
}
