/*
 * Passes what a screen asks on to the bridge and hands the answer back unchanged. Requests wrapped
 * in `heard` also put the brand of a successful answer into the shared list, so that other screens
 * see the change without a refresh. Those that go straight to the bridge, such as the ones for
 * logos, image files or models, leave that list alone. Nothing is caught here: a rejected request
 * rejects for the caller too.
 */
import type { BrandCustomImagesRequest } from '#bridge/brand-board.ts'
import type { BrandBrief, BrandPatch } from '#bridge/brands.ts'
import type { BrandChange } from '#shared/brands/brand-undo.ts'
import { bridge } from '../bridge.ts'
import { forgetBrand, heard } from './use-brands.ts'

/** What screens ask about brands. Every answer comes as the main process gives it, and the list of brands hears of it. */
export function useBrandsApi() {
  return {
    // The answer goes to the caller alone; the shared list in `useBrands` fills itself through its
    // own request.
    list: () => bridge.listBrands(),
    get: (id: string) => heard(bridge.getBrand(id)),
    create: (brief: BrandBrief) => heard(bridge.createBrand(brief)),
    /** Fields that the patch leaves out keep their value. */
    update: (id: string, patch: BrandPatch) =>
      heard(bridge.updateBrand(id, JSON.parse(JSON.stringify(patch)))),
    // The brand leaves the shared list only after the deletion succeeded. A refused one stays
    // listed, and the caller gets the refusal.
    remove: async (id: string) => {
      const answer = await bridge.deleteBrand(id)
      if (answer.ok) forgetBrand(id)
      return answer
    },
    exportPack: (id: string, options?: { includePosts?: boolean }) => bridge.exportBrand(id, options),
    /** The main process asks for the file. */
    importPack: () => heard(bridge.importBrand()),

    // Some bridge methods take one object, others separate arguments; callers here needn't know
    // which.
    generate: (id: string) => heard(bridge.generateBrand({ id })),
    retryGeneration: (id: string) => heard(bridge.retryBrandGeneration(id)),
    stopBuild: (id: string) => heard(bridge.stopBrandBuild(id)),
    analyseInspiration: (id: string, locale: string) => heard(bridge.analyseBrandInspiration({ id, locale })),
    acceptInspiration: (id: string, text: string) => heard(bridge.acceptBrandInspiration({ id, text })),
    refine: (id: string, instruction: string) => heard(bridge.refineBrand(id, instruction)),
    // The caller has to keep the `change` and hand it back, since nothing here remembers it.
    undoRefinement: (id: string, change: BrandChange) => heard(bridge.undoBrandRefinement(id, change)),
    /** In development builds only; elsewhere the call is refused. */
    replan: (id: string) => heard(bridge.replanBrand(id)),

    rerollPalette: (id: string) => heard(bridge.rerollBrandPalette(id)),
    selectPalette: (id: string, proposalId: string) => heard(bridge.selectBrandPalette({ id, proposalId })),
    acceptPalette: (id: string) => heard(bridge.acceptBrandPalette(id)),

    setUploadedLogoCandidate: (id: string, fileName: string, svgFileName: string) =>
      heard(bridge.setBrandUploadedLogoCandidate({ id, fileName, svgFileName })),
    selectLogoCandidate: (id: string, candidateId: string) =>
      heard(bridge.selectBrandLogoCandidate({ id, candidateId })),
    retryLogoCandidate: (id: string, candidateId: string) =>
      heard(bridge.retryBrandLogoCandidate({ id, candidateId })),
    logos: (id: string) => bridge.listBrandLogos(id),
    moreLogos: (id: string, request: string) => heard(bridge.moreBrandLogos(id, request)),
    generateLogoCandidate: (id: string, request: string, baseCandidateId?: string | null) =>
      heard(bridge.generateBrandLogoCandidate(id, request, baseCandidateId)),
    acceptLogo: (id: string) => heard(bridge.acceptBrandLogo(id)),
    acceptPatterns: (id: string, patternIds: string[]) => heard(bridge.acceptBrandPatterns(id, patternIds)),
    morePatterns: (id: string) => heard(bridge.moreBrandPatterns(id)),

    generateMore: (id: string, request: string | null, repetition: number) =>
      heard(bridge.generateMoreBrand(id, request, repetition)),
    generateCustomImages: (id: string, payload: BrandCustomImagesRequest) =>
      heard(bridge.generateBrandCustomImages(id, payload)),
    imageModels: (id: string) => bridge.listBrandImageModels(id),
    // `useBrandRecentImages` takes its names from the front of this answer, so their order matters
    // there.
    imageFiles: (id: string) => bridge.listBrandbookImages(id),
    regenerateImage: (id: string, imageId: string, modelId?: string) =>
      heard(bridge.regenerateBrandImage(id, imageId, modelId)),
    redoImages: (id: string) => heard(bridge.regenerateBrandImages(id)),

    // Takes the id of a template, not of a brand.
    socialDebug: (templateId: string) => bridge.brandSocialDebug(templateId),
    socialModels: () => bridge.brandSocialModels(),
  }
}
