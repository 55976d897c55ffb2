import type { Brand } from '#shared/brands.ts'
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
  exportBrand: request<[id: string, options?: { includePosts?: unknown }], unknown>(
    'brands:export',
    (id, options) => [{ id, includePosts: Boolean(options?.includePosts) }],
  ),
  importBrand: request<[], unknown>('brands:import', nothing),
  generateBrand: request<[request: unknown], unknown>('brands:generate', asIs),
  retryBrandGeneration: request<[id: string], unknown>('brands:retry', (id) => [{ id }]),
  analyseBrandInspiration: request<[request: unknown], unknown>('brands:inspiration-analyse', asIs),
  acceptBrandInspiration: request<[request: unknown], unknown>('brands:inspiration-accept', asIs),
  rerollBrandPalette: request<[id: string], unknown>('brands:guided-palette-reroll', (id) => [{ id }]),
  selectBrandPalette: request<[request: unknown], unknown>('brands:guided-palette-select', asIs),
  acceptBrandPalette: request<[id: string], unknown>('brands:guided-palette-accept', (id) => [{ id }]),
  stopBrandBuild: request<[id: string], unknown>('brands:guided-stop', (id) => [{ id }]),
  setBrandUploadedLogoCandidate: request<[request: unknown], unknown>('brands:guided-logo-upload', asIs),
  selectBrandLogoCandidate: request<[request: unknown], unknown>('brands:guided-logo-select', asIs),
  retryBrandLogoCandidate: request<[request: unknown], unknown>('brands:guided-logo-retry', asIs),
  moreBrandLogos: request<[id: string, request: string], unknown>('brands:guided-logo-more', (id, wish) => [
    { id, request: wish },
  ]),
  generateBrandLogoCandidate: request<
    [id: string, request: string, baseCandidateId?: string | null],
    unknown
  >('brands:logo-generate', (id, wish, baseCandidateId) => [
    { id, request: wish, baseCandidateId: baseCandidateId ?? null },
  ]),
  acceptBrandLogo: request<[id: string], unknown>('brands:guided-logo-accept', (id) => [{ id }]),
  acceptBrandPatterns: request<[id: string, selection: unknown], unknown>(
    'brands:guided-patterns-accept',
    (id, selection) => [{ id, selection }],
  ),
  moreBrandPatterns: request<[id: string], unknown>('brands:guided-patterns-more', (id) => [{ id }]),
  suggestBrandPatterns: request<[id: string, count?: number | null], unknown>(
    'brands:patterns-suggest',
    (id, count) => [{ id, count: count ?? null }],
  ),
  cloneBrandPattern: request<
    [id: string, parentId: string, recipe: unknown, name?: string | null, replaceKept?: boolean],
    unknown
  >('brands:pattern-clone', (id, parentId, recipe, name, replaceKept) => [
    { id, parentId, recipe, name: name ?? null, replaceKept: replaceKept === true },
  ]),
  createBrandPattern: request<[id: string, recipe: unknown, name: string], unknown>(
    'brands:pattern-create',
    (id, recipe, name) => [{ id, recipe, name }],
  ),
  exportBrandPattern: request<[id: string, patternId: string, format: string, edit: object], unknown>(
    'brands:pattern-export',
    (id, patternId, format, edit) => [{ ...edit, id, patternId, format }],
  ),
  selectBrandPatterns: request<[id: string, selection: unknown], unknown>(
    'brands:patterns-select',
    (id, selection) => [{ id, selection }],
  ),
  generateBrandPatternShots: request<[id: string], unknown>('brands:pattern-shots', (id) => [{ id }]),
  generateMoreBrand: request<[id: string, request?: string | null], unknown>(
    'brands:generate-more',
    (id, wish) => [{ id, request: wish ?? null }],
  ),
  generateBrandCustomImages: request<[id: string, request: object], unknown>(
    'brands:generate-custom-images',
    (id, order) => [{ ...order, id }],
  ),
  regenerateBrandImages: request<[id: string], unknown>('brands:regenerate-images', (id) => [{ id }]),
  /** Registered in development builds only. */
  replanBrand: request<[id: string], unknown>('brands:replan', (id) => [{ id }]),
  listBrandImageModels: request<[id: string], unknown>('brands:image-models', (id) => [{ id }]),
  regenerateBrandImage: request<[id: string, imageId: string, modelId: string], unknown>(
    'brands:regenerate-image',
    (id, imageId, modelId) => [{ id, imageId, modelId }],
  ),
  refineBrand: request<[id: string, instruction: string], unknown>('brands:refine', (id, instruction) => [
    { id, instruction },
  ]),
  brandSocialDebug: request<[templateId: string], unknown>('brands:social-debug', asIs),
  brandSocialModels: request<[], unknown>('brands:social-models', nothing),
  onOpenBrand: subscription('brand:open', (id, focus) => [id, focus ?? null]),
  onBrandSettled: subscription('brand:settled'),
}
