/*
 * Runs a brand's build from the page: it starts one, sends the user's choices to the API and keeps
 * the drawer and the page's mode in step with them. Requests pass through the workspace's `run`,
 * whose null answer is treated here as failure; most decisions go on through `decide`, which also
 * starts the polling after an answer. `isDeciding` is shared by the decisions, the upload, the
 * stop and the retry. Closing the drawer has two meanings, kept apart by one flag: the user leaves
 * for the list of brands, while `closeDrawer` stays on the page in another mode.
 */
import { ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { BrandAnswer } from '#bridge/brands.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import { GUIDED_ROUND_LIMIT } from '#shared/brands/brand-fields.ts'
import { retryOf } from '#shared/brands/brand-retry.ts'
import { stageAfterPalette } from '#shared/brands/brands.ts'
import { translate } from '#interface/messages.ts'
import type { BrandBrief } from '#interface/brand-studio/brief/use-brand-brief.ts'
import type { BrandWizard } from '#interface/brand-studio/brief/use-brand-wizard.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'

/** The build of a brand and the user's decisions in it. */
export function useBrandBuild(workspace: BrandWorkspace, brief: BrandBrief, wizard: BrandWizard) {
  const { brandId, isNew, brand, flags, run, runningOp, showPlaceholders, clearPlaceholders } = workspace
  const api = useBrandsApi()
  const router = useRouter()
  const { notifyError } = useNotify()
  const { saveLogoUpload } = useMediaFiles()

  const mode = ref<'edit' | 'result'>('edit')
  const isStarting = ref(false)
  /** The user has decided something, and the answer is awaited. */
  const isDeciding = ref(false)

  const drawerOpen = ref(false)
  // True except between a call of `closeDrawer` and the watcher below, which sets it back after
  // each closing.
  let leavesPage = true
  // Closing the drawer leaves the brand to its build; only its own buttons stay on the page.
  watch(drawerOpen, (isOpen) => {
    if (isOpen) return
    if (leavesPage) void router.push('/brands')
    leavesPage = true
  })

  function closeDrawer(next: 'edit' | 'result'): void {
    // With the drawer already closed the watcher won't run, so the flag has to stay true.
    // Otherwise the next closing by the user would keep them on the page.
    leavesPage = !drawerOpen.value
    drawerOpen.value = false
    mode.value = next
  }

  /** Without a palette a finished brand is back, with the reason above it. */
  watch(brand, (record, held) => {
    const wasBuilding = held?.buildState?.stage === 'identity_generating'
    // A different start time, or none at all, means that the record no longer holds the build that
    // was finding the palette.
    const isAnother = record?.buildState?.startedAt !== held?.buildState?.startedAt
    if (drawerOpen.value && wasBuilding && isAnother && record?.generationError) closeDrawer('result')
  })

  function editBrief(): void {
    brief.step.value = 1
    mode.value = 'edit'
  }

  async function startBuild(): Promise<void> {
    if (isStarting.value) return
    if (brief.issues.value.length > 0) return brief.showBriefIssues()
    // The brief is saved before the inspiration review opens, and this click starts no build.
    if (brief.needsInspirationReview.value) {
      if (await brief.saveBrief({ quiet: true })) wizard.openInspirationReview()
      return
    }
    isStarting.value = true
    try {
      if (!(await saveForBuild())) return clearPlaceholders()
      const started = await run(() => api.generate(brandId))
      if (!started) return clearPlaceholders()
      runningOp.value = 'generate'
      // Opened only after the order was accepted, so a refused start leaves the user in the brief.
      drawerOpen.value = true
      workspace.startPolling()
    } finally {
      isStarting.value = false
    }
  }

  /** A new brand is only created: the page opens anew with it, and the next click starts the build. */
  async function saveForBuild(): Promise<boolean> {
    // A logo that couldn't be stored when it was chosen gets another try.
    const hasLogo = (await brief.logoSaved()) || (await brief.saveLogo())
    // `isNew` is asked last on purpose: a new brand has to be saved before this answers false.
    return hasLogo && (await brief.saveBrief({ quiet: true })) && !isNew
  }

  // True when the request got an answer. The flag is cleared even if the call throws.
  async function decide(call: () => Promise<BrandAnswer>): Promise<boolean> {
    isDeciding.value = true
    try {
      const answered = await run(call)
      if (answered) workspace.startPolling()
      return answered !== null
    } finally {
      isDeciding.value = false
    }
  }

  // Shows the next stage before the server has answered, and takes that back if the request fails.
  async function acceptPalette(): Promise<void> {
    const before = brand.value
    if (!before?.buildState || isDeciding.value) return
    const stage = stageAfterPalette(before)
    const shown = { ...before, status: 'generating' as const, buildState: { ...before.buildState, stage } }
    brand.value = shown
    if (stage === 'moodboard_generating') showPlaceholders('replace')
    if (await decide(() => api.acceptPalette(brandId))) return
    clearPlaceholders()
    // Put back only while the assumed record is still the one shown. A newer one that came in
    // meanwhile is kept.
    if (brand.value === shown) brand.value = before
  }

  async function acceptLogo(): Promise<void> {
    // Worked out before the request, from the brand that the user decided on. Placeholders for the
    // board would be too early if patterns still have to be chosen.
    const patternsComeNext = brand.value?.patternMode === 'suggest' && brand.value.patternSelection === null
    if ((await decide(() => api.acceptLogo(brandId))) && !patternsComeNext) showPlaceholders('replace')
  }

  async function acceptPatterns(patternIds: string[]): Promise<void> {
    if (await decide(() => api.acceptPatterns(brandId, patternIds))) showPlaceholders('replace')
  }

  async function uploadLogo(event: Event): Promise<void> {
    const input = event.target as HTMLInputElement
    // Taken out first, because clearing the input also empties its list of files.
    const [file] = input.files ?? []
    // So that the same file can be chosen again.
    input.value = ''
    if (!file) return
    // Either sign is enough: `mark.SVG` without a type passes, and so does a file typed as SVG
    // under another name.
    if (!/\.svg$/i.test(file.name) && file.type !== 'image/svg+xml') {
      return notifyError(translate('brands.guided.svgOnly'))
    }
    isDeciding.value = true
    try {
      const saved = await saveLogoUpload(file)
      if (!saved.ok) return notifyError(saved)
      if (!saved.logoSvgFileName) return notifyError(translate('brands.guided.svgOnly'))
      // Calls `run` directly, since the flag already covers the storing of the file as well.
      await run(() => api.setUploadedLogoCandidate(brandId, saved.fileName, saved.logoSvgFileName))
    } catch (error) {
      notifyError(error)
    } finally {
      isDeciding.value = false
    }
  }

  async function leaveForBrief(): Promise<void> {
    const build = brand.value?.buildState
    // One that has failed can be tried again from the brief, unless it has taken a finished brand apart.
    const isToStop = build?.mode === 'guided' && (build.stage !== 'error' || flags.value.isHalfRebuilt)
    // If the stop fails, the drawer stays open and the brief is left as it was.
    if (isToStop && !(await stopBuild())) return
    brief.step.value = 1
    closeDrawer('edit')
  }

  async function stopBuild(): Promise<boolean> {
    isDeciding.value = true
    try {
      const stopped = await run(() => api.stopBuild(brandId))
      if (!stopped) return false
      workspace.stopPolling()
      runningOp.value = null
      // The form takes its values from the record that the stop answered with.
      brief.fillForm(stopped)
      return true
    } finally {
      isDeciding.value = false
    }
  }

  async function retry(): Promise<void> {
    const held = brand.value
    // Read before the request, so that the steps after it follow the order that was retried and
    // not a record that has changed since.
    const order = held && retryOf(held)
    if (isDeciding.value || !order) return
    if (!(await decide(() => api.retryGeneration(brandId)))) return
    if (order.kind === 'redo' || order.kind === 'packshots') {
      runningOp.value = 'regen'
      workspace.patternShotsOrdered.value = order.kind === 'packshots'
      return
    }
    // A finished brand that is generated again stays on its page; only an unfinished build brings
    // the drawer back.
    const isUnfinished = held.buildState !== null && held.buildState.stage !== 'complete'
    runningOp.value = 'generate'
    if (isUnfinished) drawerOpen.value = true
  }

  return {
    mode,
    isStarting,
    isDeciding,
    drawerOpen,
    closeDrawer,
    startBuild,
    editBrief,
    retry,
    /** The page shows the brief before the drawer is closed by the user, who then leaves it. */
    showRunningBuild(): void {
      // Sets the mode without `closeDrawer`, so closing the drawer later still leads to the list
      // of brands.
      editBrief()
      drawerOpen.value = true
    },
    /** What the drawer asks for, by the names of its events. */
    decisions: {
      reroll: () => {
        // Once the proposals reach the limit, the event is ignored and no request goes out.
        if ((brand.value?.buildState?.paletteProposals.length ?? 0) < GUIDED_ROUND_LIMIT) {
          void decide(() => api.rerollPalette(brandId))
        }
      },
      choosePalette: (id: string) => void decide(() => api.selectPalette(brandId, id)),
      acceptPalette,
      chooseLogo: (id: string) => void decide(() => api.selectLogoCandidate(brandId, id)),
      retryLogo: (id: string) => void decide(() => api.retryLogoCandidate(brandId, id)),
      uploadLogo,
      moreLogos: (wish: string | null) => void decide(() => api.moreLogos(brandId, wish ?? '')),
      acceptLogo,
      morePatterns: () => void decide(() => api.morePatterns(brandId)),
      acceptPatterns,
      retry,
      edit: leaveForBrief,
      showMoodboard: () => closeDrawer('result'),
    },
  }
}

export type BrandBuild = ReturnType<typeof useBrandBuild>
