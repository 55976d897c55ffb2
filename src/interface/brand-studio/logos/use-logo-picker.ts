import { computed, ref, shallowRef, watch } from 'vue'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import type { Brand, LogoCandidate } from '#shared/brands/brands.ts'
import type { BoardActions } from '#interface/brand-studio/board/use-board-actions.ts'
import type { BrandBrief } from '#interface/brand-studio/brief/use-brand-brief.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'

/** Another logo for a finished brand: one that it had before, or a new one. */
export function useLogoPicker(workspace: BrandWorkspace, brief: BrandBrief, { isRefining }: BoardActions) {
  const { brandId, brand, flags, run, logoRequested } = workspace
  const api = useBrandsApi()
  const isOpen = ref(false)
  const isPicking = ref(false)
  /** A refinement is thought up for the logo that the brand has: with another one it would be lost. */
  const isHeld = computed(() => isPicking.value || isRefining.value || flags.value.brandBusy)
  /** They are read when somebody opens the list: the page itself does without them. */
  const logos = shallowRef<LogoCandidate[] | null>(null)
  const candidates = computed(() => logos.value ?? (brand.value ? knownLogos(brand.value) : []))
  watch([isOpen, brand], async ([open, shown]) => {
    if (!open || !shown) return
    const answer = await api.logos(brandId).catch(() => null)
    if (answer?.ok && brand.value === shown) logos.value = answer.logos
  })

  async function generate(wish: string, baseCandidateId: string | null): Promise<boolean> {
    if (flags.value.logoGenerating || isHeld.value) return false
    logoRequested.value = true
    try {
      const ordered = await run(() => api.generateLogoCandidate(brandId, wish, baseCandidateId))
      if (ordered) workspace.startPolling()
      return ordered !== null
    } finally {
      logoRequested.value = false
    }
  }

  async function pick({ fileName, svgFileName, logoIdea, logoSummary }: LogoCandidate): Promise<void> {
    if (!fileName || isHeld.value || flags.value.logoGenerating) return
    if (fileName === brand.value?.logoFileName) {
      isOpen.value = false
      return
    }
    isPicking.value = true
    const logo = { logoFileName: fileName, logoSvgFileName: svgFileName, logoIdea, logoSummary }
    const saved = await brief.saving(() => run(() => api.update(brandId, logo)))
    isPicking.value = false
    if (!saved) return
    brief.takeLogo(saved)
    isOpen.value = false
  }

  return { isOpen, isHeld, candidates, generate, pick }
}

/** Until the list is read. With the logo in use: whoever types a wish at once means that one. */
function knownLogos(brand: Brand): LogoCandidate[] {
  const { buildState, logoFileName: fileName, logoSvgFileName: svgFileName, logoIdea, logoSummary } = brand
  const drawn = buildState?.logoCandidates ?? []
  if (!fileName || drawn.some((logo) => logo.fileName === fileName)) return drawn
  const inUse = { id: `current:${fileName}`, fileName, svgFileName, logoIdea, logoSummary }
  return [{ ...inUse, source: 'uploaded', status: 'completed', error: null, createdAt: 0 }, ...drawn]
}
