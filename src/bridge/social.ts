import { asIs, nothing, request, subscription, type BinaryData } from './members.ts'

export const socialMembers = {
  socialBrandPreview: request<[brandId: string], unknown>('social:brand-preview', asIs),
  socialList: request<[], unknown>('social:list', nothing),
  socialGetCreation: request<[id: string], unknown>('social:get-creation', asIs),
  socialSaveFolder: request<[request: unknown], unknown>('social:save-folder', asIs),
  socialDeleteFolder: request<[id: string], unknown>('social:delete-folder', asIs),
  socialMove: request<[request: unknown], unknown>('social:move', asIs),
  socialExportPack: request<[ids: string[]], unknown>('social:export-pack', asIs),
  socialInspectPack: request<[], unknown>('social:inspect-pack', nothing),
  socialImportPack: request<[request: unknown], unknown>('social:import-pack', asIs),
  socialCancelPack: request<[token: string], unknown>('social:cancel-pack', asIs),
  socialCreate: request<[request: unknown], unknown>('social:create', asIs),
  socialRefine: request<[request: unknown], unknown>('social:refine', asIs),
  socialApprove: request<[id: string, reference: unknown], unknown>('social:approve', (id, reference) => [
    { id, reference },
  ]),
  socialFormats: request<[], unknown>('social:formats', nothing),
  socialSetFormatEnabled: request<[request: unknown], unknown>('social:set-format-enabled', asIs),
  socialAddCustomFormat: request<[request: unknown], unknown>('social:add-custom-format', asIs),
  socialDeleteCustomFormat: request<[id: string], unknown>('social:delete-custom-format', asIs),
  socialAddFormats: request<[request: unknown], unknown>('social:add-formats', asIs),
  socialSaveLayout: request<[request: unknown], unknown>('social:save-layout', asIs),
  socialDeleteCreation: request<[id: string], unknown>('social:delete-creation', asIs),
  socialDuplicate: request<[request: unknown], unknown>('social:duplicate', asIs),
  socialDismissRun: request<[id: string], unknown>('social:dismiss-run', asIs),
  socialSaveThumb: request<[hash: string, data: BinaryData], unknown>('social:save-thumb', (hash, data) => [
    { hash, data },
  ]),
  socialRender: request<[request: unknown], unknown>('social:render', asIs),
  socialCopyToFigma: request<[request: unknown], unknown>('social:copy-to-figma', asIs),
  onSocialChanged: subscription('social:changed'),
}
