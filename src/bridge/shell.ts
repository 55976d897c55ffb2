import { asIs, request } from './members.ts'

export const shellMembers = {
  openExternalUrl: request<[url: string], unknown>('shell:open-external', asIs),
}
