import { asIs, message, nothing, subscription } from './members.ts'

export const socialRenderMembers = {
  socialRenderMounted: message<[]>('social-render:mounted', nothing),
  socialRenderReady: message<[id: string]>('social-render:ready', asIs),
  socialRenderLogoResult: message<[id: string, mark: unknown]>('social-render:logo-result', (id, mark) => [
    id,
    mark,
  ]),
  onSocialRenderJob: subscription('social-render:job'),
  onSocialRenderLogoJob: subscription('social-render:logo-job'),
}
