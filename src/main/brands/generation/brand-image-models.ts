import { notBuilt } from './not-built.ts'

export interface BrandImageModel {
  id: string
  label: string
  /** The aspect ratios that the model declares. */
  aspects: string[] | null
  declared: boolean
}

export const brandImageModels: () => BrandImageModel[] = notBuilt
export const adminBrandImageModel: (id: string) => BrandImageModel | null = notBuilt
export const pickBatchModels: (count: number) => BrandImageModel[] = notBuilt
export const allowedAspects: (models: readonly BrandImageModel[]) => string[] = notBuilt
export const slotAspect: (slot: number, allowed: readonly string[]) => string = notBuilt
export const resolveAspect: (wanted: string, model: BrandImageModel) => string = notBuilt
export const brandPatternShotModelId: () => string = notBuilt
export const listBrandRerollModels: () => { id: string; label: string }[] = notBuilt
