/*
 * Decides what the brand page shows first: result or edit mode, the step of the brief, and which
 * drawer is open. The brand comes from a record that was read ahead, or else from `load`, and both
 * end in `show`. That fills the form, picks the place, and takes up work that is still running by
 * restoring placeholders and polling. When the brand is opened again while the page is up, it is
 * read and placed anew.
 */
import { ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useNotify } from '#interface/base/use-notify.ts'
import { useBrandDiscoveryFocus } from '#interface/brands/use-brand-discovery-focus.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { MORE_IMAGES } from './board/use-board-actions.ts'
import { fetchPictures, takeBrandAhead } from './brand-ahead.ts'
import type { BrandBrief } from './brief/use-brand-brief.ts'
import type { BrandBuild } from './guided-build/use-brand-build.ts'
import type { BrandWizard } from './brief/use-brand-wizard.ts'
import type { BrandWorkspace } from './use-brand-workspace.ts'

/** The step that shows what an assistant has asked the user to look at. */
const FOCUS_STEPS: Record<string, number> = { brief: 1, visual: 2, personality: 3, direction: 2 }

/** Opens the page where the brand stands. */
export function useBrandOpening(
  workspace: BrandWorkspace,
  brief: BrandBrief,
  wizard: BrandWizard,
  build: BrandBuild,
) {
  const { isNew, brand, flags, runningOp, redrawing } = workspace
  const { notifyError } = useNotify()
  const route = useRoute()
  const router = useRouter()
  const { focus, openedAgain } = useBrandDiscoveryFocus()
  const isLoading = ref(!isNew)

  const ahead = takeBrandAhead(route)
  if (ahead) show(ahead)
  else void load()
  watch(openedAgain, load)

  async function load(): Promise<void> {
    if (isNew) return
    // A brand that is already held stays visible while it is read again.
    isLoading.value = brand.value === null
    try {
      const record = await workspace.readBrand({ report: true })
      if (!record) return
      fetchPictures(record)
      show(record)
    } catch (error) {
      notifyError(error)
    } finally {
      isLoading.value = false
    }
  }

  // The form is filled first, because `defaultStep` looks at the company description in it.
  function show(record: Brand): void {
    brief.fillForm(record)
    openWhereItStands()
    followRunningWork()
    void forgetAskedStep()
    isLoading.value = false
  }

  function openWhereItStands(): void {
    const asked = focus.value
    // Used up at once, so that a later `show` doesn't jump to the same place again.
    focus.value = null
    const askedStep = brief.askedStep()
    build.mode.value = flags.value.hasResults && !asked ? 'result' : 'edit'
    // A focus that is known wins, then the asked step, then the default. 'personality' opens step
    // 3; a focus without an entry falls through to the others.
    const step = (asked && FOCUS_STEPS[asked]) || (askedStep ?? defaultStep())
    // Steps 2 and 3 wait for the review of the inspiration. If the blocked step was the asked one,
    // the review opens with that step as its target; otherwise the brief opens at step 1.
    const isBlocked = build.mode.value === 'edit' && step > 1 && brief.needsInspirationReview.value
    if (!isBlocked) brief.step.value = step
    else if (askedStep === step) wizard.openInspirationReview(step)
    else brief.step.value = 1
    if (flags.value.drawerOwnsScreen) build.showRunningBuild()
    // That of a finished build would cover what the brand was opened for.
    else build.closeDrawer(build.mode.value)
  }

  async function forgetAskedStep(): Promise<void> {
    if (route.query['step'] === undefined) return
    // Replaces the history entry and keeps the rest of the query, so going back doesn't lead to
    // the same page with its step.
    const { step: _, ...query } = route.query
    await router.replace({ query })
  }

  function defaultStep(): number {
    return flags.value.hasResults || brief.form.companyDescription.trim() ? 1 : 0
  }

  function followRunningWork(): void {
    const { brandBusy, drawerOwnsScreen, logoGenerating, boardRebuilding } = flags.value
    workspace.clearPlaceholders()
    // Must run before the next check: it fills `redrawing`, and one picture in the works is enough
    // to keep polling.
    if (!brandBusy) followRedrawnPictures()
    if (!brandBusy && !drawerOwnsScreen && !logoGenerating && redrawing.size === 0) {
      // Nothing runs any more, so an operation remembered from earlier is forgotten.
      runningOp.value = null
      return
    }
    if (boardRebuilding) workspace.showPlaceholders('replace')
    else if (brand.value?.status === 'generating' && runningOp.value === 'more') {
      workspace.showPlaceholders('append', MORE_IMAGES)
    }
    workspace.startPolling()
  }

  /** A single picture that is drawn again doesn't make the brand busy. */
  function followRedrawnPictures(): void {
    for (const { id, status } of brand.value?.moodImages ?? []) if (status === 'processing') redrawing.add(id)
  }

  return { isLoading }
}
