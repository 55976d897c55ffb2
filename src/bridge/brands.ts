import type { Brand } from '#shared/brands/brands.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request, subscription } from './members.ts'

type BriefField =
  | 'name'
  | 'companyDescription'
  | 'preferredColors'
  | 'referenceFileNames'
  | 'logoFileName'
  | 'logoSvgFileName'
  | 'sliders'
  | 'typographyStyle'
  | 'imageryStyle'
  | 'illustrationLevel'
  | 'imageryNote'
  | 'archetype'
  | 'archetypeScores'
  | 'targetAudience'
  | 'ageRange'
  | 'industry'
  | 'avoidList'
  | 'patternMode'
  | 'preferredFonts'

type ResultField =
  | 'logoIdea'
  | 'logoSummary'
  | 'illustrationSystem'
  | 'language'
  | 'logoVariants'
  | 'creativePlatform'
  | 'colors'
  | 'moodImages'
  | 'imagePrompts'
  | 'fonts'
  | 'brandSummary'
  | 'description'

/** The brief of a new brand. */
export type BrandBrief = Partial<Pick<Brand, BriefField>> & { productFileNames?: string[] }

/** Fields that are missing keep their value; null empties them. */
export type BrandPatch = { [Field in BriefField | ResultField]?: Brand[Field] | null } & {
  productFileNames?: string[]
}

export type BrandAnswer = IpcResult<{ brand: Brand }>

/** The style layer for image prompts, and the logo that may go with it. */
export type BrandEssenceAnswer = IpcResult<{ essence: string; logoFileName: string | null }>

/** The brand as a record: what needs no build. */
export const brandRecordsMembers = {
  listBrands: request<[], IpcResult<{ brands: Brand[] }>>('brands:list', nothing),
  getBrand: request<[id: string], BrandAnswer>('brands:get', asIs),
  brandStyleEssence: request<[id: string], BrandEssenceAnswer>('brands:style-essence', asIs),
  createBrand: request<[brief: BrandBrief], BrandAnswer>('brands:create', asIs),
  updateBrand: request<[id: string, body: BrandPatch], BrandAnswer>('brands:update', (id, body) => [
    { id, body },
  ]),
  deleteBrand: request<[id: string], IpcResult>('brands:delete', asIs),
}

export const brandsMembers = {
  onOpenBrand: subscription('brand:open', (id, focus) => [id, focus ?? null]),
  onBrandSettled: subscription('brand:settled'),
}

export const boardPlanMembers = {
  /** Registered in development builds only. */
  replanBrand: request<[id: string], BrandAnswer>('brands:replan', (id) => [{ id }]),
}
