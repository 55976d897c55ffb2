import { nothing, request } from './members.ts'

export const fontsMembers = {
  listGoogleFonts: request<[], unknown>('fonts:list-google', nothing),
}
