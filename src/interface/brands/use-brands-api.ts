import type { BrandCustomImagesRequest } from '#bridge/brand-board.ts'
import type { BrandBrief, BrandPatch } from '#bridge/brands.ts'
import { bridge } from '../bridge.ts'

/** What screens ask about brands. Every answer comes as the main process gives it. */
export function useBrandsApi() {
  return {
    list: () => bridge.listBrands(),
    get: (id: string) => bridge.getBrand(id),
    create: (brief: BrandBrief) => bridge.createBrand(brief),
    /** Fields that the patch leaves out keep their value. */
    update: (id: string, patch: BrandPatch) => bridge.updateBrand(id, JSON.parse(JSON.stringify(patch))),
    remove: (id: string) => bridge.deleteBrand(id),
    exportPack: (id: string, options?: { includePosts?: boolean }) => bridge.exportBrand(id, options),
    /** The main process asks for the file. */
    importPack: () => bridge.importBrand(),

    generate: (id: string) => bridge.generateBrand({ id }),
    retryGeneration: (id: string) => bridge.retryBrandGeneration(id),
    stopBuild: (id: string) => bridge.stopBrandBuild(id),
    analyseInspiration: (id: string, locale: string) => bridge.analyseBrandInspiration({ id, locale }),
    acceptInspiration: (id: string, text: string) => bridge.acceptBrandInspiration({ id, text }),
    refine: (id: string, instruction: string) => bridge.refineBrand(id, instruction),
    /** In development builds only; elsewhere the call is refused. */
    replan: (id: string) => bridge.replanBrand(id),

    rerollPalette: (id: string) => bridge.rerollBrandPalette(id),
    selectPalette: (id: string, proposalId: string) => bridge.selectBrandPalette({ id, proposalId }),
    acceptPalette: (id: string) => bridge.acceptBrandPalette(id),

    setUploadedLogoCandidate: (id: string, fileName: string, svgFileName: string) =>
      bridge.setBrandUploadedLogoCandidate({ id, fileName, svgFileName }),
    selectLogoCandidate: (id: string, candidateId: string) =>
      bridge.selectBrandLogoCandidate({ id, candidateId }),
    retryLogoCandidate: (id: string, candidateId: string) =>
      bridge.retryBrandLogoCandidate({ id, candidateId }),
    moreLogos: (id: string, request: string) => bridge.moreBrandLogos(id, request),
    generateLogoCandidate: (id: string, request: string, baseCandidateId?: string | null) =>
      bridge.generateBrandLogoCandidate(id, request, baseCandidateId),
    acceptLogo: (id: string) => bridge.acceptBrandLogo(id),
    acceptPatterns: (id: string, patternIds: string[]) => bridge.acceptBrandPatterns(id, patternIds),
    morePatterns: (id: string) => bridge.moreBrandPatterns(id),

    generateMore: (id: string, request?: string | null) => bridge.generateMoreBrand(id, request),
    generateCustomImages: (id: string, payload: BrandCustomImagesRequest) =>
      bridge.generateBrandCustomImages(id, payload),
    imageModels: (id: string) => bridge.listBrandImageModels(id),
    imageFiles: (id: string) => bridge.listBrandbookImages(id),
    regenerateImage: (id: string, imageId: string, modelId: string) =>
      bridge.regenerateBrandImage(id, imageId, modelId),
    redoImages: (id: string) => bridge.regenerateBrandImages(id),

    socialDebug: (templateId: string) => bridge.brandSocialDebug(templateId),
    socialModels: () => bridge.brandSocialModels(),
  }
}
