import { computed, ref } from 'vue'
import type { BrandRefinementAnswer, BrandRefinementField } from '#bridge/brand-refinement.ts'
import { keptFailureText, useNotify } from '#interface/base/use-notify.ts'
import { waitingWords } from '#interface/base/waiting-words.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { translate } from '#interface/messages.ts'
import type { BoardActions } from './use-board-actions.ts'
import type { BrandBrief } from '#interface/brand-studio/brief/use-brand-brief.ts'
import { lastingRequests } from '../lasting-requests.ts'
import { isOfSameBuild } from '#shared/brands/brand-undo.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { undoSteps } from '../undo-steps.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'

const refinements = lastingRequests<BrandRefinementAnswer>()
const wishes = waitingWords('refineBrand')

interface RefinementOutcome {
  reply: string
  changedFields: BrandRefinementField[]
  restartSuggested: boolean
  /** Why the brand has kept its logo, though another was asked for. */
  logoError: string | null
  /** The one that it has kept. */
  logoFileName: string | null
  /** The pictures that no longer fit the brand. */
  outdated: string[]
}

/** Of those that worked. The last one shows until it is undone, or the brand is built anew. */
const outcomes = undoSteps<RefinementOutcome>()

/** A finished brand is changed by one sentence. */
export function useBrandRefinement(workspace: BrandWorkspace, brief: BrandBrief, board: BoardActions) {
  const { brandId, brand, flags, redrawing } = workspace
  const { isRefining } = board
  const api = useBrandsApi()
  const { notifyError } = useNotify()

  const isOpen = ref(false)
  const wish = wishes.field(() => brandId)
  const outcome = computed(() => {
    const latest = outcomes.last(brandId)
    if (!latest || !brand.value || !isOfSameBuild(latest.change, brand.value)) return null
    const shown = picturesOf(brand.value)
    return {
      ...latest,
      // It may have got another one since.
      logoFailure:
        latest.logoError && latest.logoFileName === brand.value.logoFileName
          ? logoFailureText(latest.logoError)
          : null,
      // Also after an order that failed: without the offer, it would take another refinement, which costs something.
      regenerateSuggested: latest.outdated.some((name) => shown.includes(name)),
    }
  })

  async function refine(): Promise<void> {
    const text = wish.value.trim()
    if (!text || isRefining.value || flags.value.brandBusy || redrawing.size > 0) return
    const request = refinements.follow(brandId, api.refine(brandId, text).then(keepOutcome))
    if (await showOutcome(request, notifyError)) wish.value = ''
  }

  // A failure is told by the page that asked.
  const earlier = refinements.underwayFor(brandId)
  if (earlier) void showOutcome(earlier, () => {})

  /** Once, whatever pages wait for it. */
  function keepOutcome(answer: BrandRefinementAnswer): BrandRefinementAnswer {
    if (!answer.ok) return answer
    const { reply, changedFields, regenerateSuggested, restartSuggested, logoError, change } = answer
    outcomes.add(brandId, change, {
      reply: reply || translate('brands.refine.done'),
      changedFields,
      restartSuggested,
      logoError,
      logoFileName: answer.brand.logoFileName,
      outdated: regenerateSuggested ? picturesOf(answer.brand) : [],
    })
    return answer
  }

  /** Answers whether the brand could be refined. */
  async function showOutcome(
    request: Promise<BrandRefinementAnswer>,
    tell: (failure: unknown) => void,
  ): Promise<boolean> {
    isRefining.value = true
    try {
      const answer = await request
      if (!answer.ok) {
        tell(answer)
        return false
      }
      brief.fillForm(answer.brand)
      if (answer.logoError) tell(logoFailureText(answer.logoError))
      return true
    } catch (error) {
      tell(error)
      return false
    } finally {
      isRefining.value = false
    }
  }

  const undoable = computed(() => brand.value && outcomes.undoable(brandId, brand.value))

  async function undo(): Promise<void> {
    const step = undoable.value
    const restored = step && (await workspace.run(() => api.undoRefinement(brandId, step.change)))
    if (!restored) return
    outcomes.remove(brandId, step)
    brief.fillForm(restored)
  }

  async function redoImages(): Promise<void> {
    if (await board.redoBoardImages()) isOpen.value = false
  }

  return { isOpen, wish, outcome, refine, canUndo: computed(() => Boolean(undoable.value)), undo, redoImages }
}

function logoFailureText(reason: string): string {
  return [...new Set([translate('brands.result.logoFailed'), keptFailureText(reason)])].join(' ')
}

function picturesOf(brand: Brand | null | undefined): string[] {
  return brand?.moodImages?.flatMap(({ fileName }) => fileName ?? []) ?? []
}
