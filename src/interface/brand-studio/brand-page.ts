/*
 * Builds the state of one brand's page and shares it with the components below through Vue's
 * provide and inject. The page calls provideBrandPage during its setup, and components under it
 * call useBrandPage to get that same object. Inside, the composables form a chain: the workspace
 * comes first, and later ones take earlier results as arguments, so their order can't be changed
 * freely.
 */
import { inject, type InjectionKey, provide } from 'vue'
import { useBoardActions } from './board/use-board-actions.ts'
import { useBrandRefinement } from './board/use-brand-refinement.ts'
import { useBrandSocialPreview } from './board/use-brand-social-preview.ts'
import { useBrandbookDrawer } from './board/use-brandbook-drawer.ts'
import { useBrandBrief } from './brief/use-brand-brief.ts'
import { useBrandWizard } from './brief/use-brand-wizard.ts'
import { useBrandBuild } from './guided-build/use-brand-build.ts'
import { useFailureNotice } from './guided-build/use-failure-notice.ts'
import { useLogoPicker } from './logos/use-logo-picker.ts'
import { usePatternDrawers } from './patterns/use-pattern-drawers.ts'
import { useBrandPrices } from './use-brand-prices.ts'
import { useBrandWorkspace } from './use-brand-workspace.ts'

/** What the parts of a brand's page know together; each takes from it what it shows and does. */
export type BrandPage = ReturnType<typeof createBrandPage>

const BRAND_PAGE: InjectionKey<BrandPage> = Symbol('brand page')

/** For the page itself, while it is set up. */
export function provideBrandPage(brandId: string): BrandPage {
  const page = createBrandPage(brandId)
  provide(BRAND_PAGE, page)
  // Returned as well, because in Vue a component can't inject what it has itself provided.
  return page
}

export function useBrandPage(): BrandPage {
  const page = inject(BRAND_PAGE)
  // Without a providing ancestor, inject gives undefined; throwing here names the cause.
  if (!page) throw new Error("This stands on a brand's page only.")
  return page
}

function createBrandPage(brandId: string) {
  const workspace = useBrandWorkspace(brandId)
  const brief = useBrandBrief(workspace)
  const wizard = useBrandWizard(workspace, brief)
  const build = useBrandBuild(workspace, brief, wizard)
  const board = useBoardActions(workspace, brief)
  // A getter, so the brand is read at each call instead of being fixed at setup.
  const post = useBrandSocialPreview(() => workspace.brand.value)
  const prices = useBrandPrices(workspace)
  useFailureNotice(workspace, build, prices)
  return {
    workspace,
    brief,
    wizard,
    build,
    board,
    post,
    refinement: useBrandRefinement(workspace, brief, board),
    brandbook: useBrandbookDrawer(workspace, build, board, post),
    logoPicker: useLogoPicker(workspace, brief, board),
    patterns: usePatternDrawers(workspace),
    prices,
  }
}
