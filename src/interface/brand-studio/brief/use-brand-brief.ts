import { useToast } from '@nuxt/ui/composables'
import { useEventListener, watchDebounced } from '@vueuse/core'
import { computed, reactive, ref, watch } from 'vue'
import { onBeforeRouteLeave, onBeforeRouteUpdate, useRoute, useRouter } from 'vue-router'
import type { BrandPatch } from '#bridge/brands.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { scoreArchetypes } from '#shared/brands/brand-archetypes.ts'
import { type Brand, inspirationNeedsReview } from '#shared/brands/brands.ts'
import { translate } from '#interface/messages.ts'
import {
  type BrandForm,
  briefIssues,
  briefOf,
  brandFormOf,
  changesSince,
  copyOf,
  editedBrief,
  emptyBrandForm,
  newsFor,
} from './brand-form.ts'
import { useChosenLogo } from './use-chosen-logo.ts'
import { newBrandForm } from './new-brand-form.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'

/** From the first change that isn't stored yet. */
const MAX_UNSAVED_MS = 3000

/** The brief of the brand on the page: what the user edits, and how it reaches the stored brand. */
export function useBrandBrief(workspace: BrandWorkspace) {
  const { brandId, isNew, brand, acceptBrand } = workspace
  const api = useBrandsApi()
  const route = useRoute()
  const router = useRouter()
  const toast = useToast()
  const { notifyError, notifySuccess } = useNotify()
  const chosenLogo = useChosenLogo()
  const pendingLogo = chosenLogo.file

  const isResumed = isNew && newBrandForm.isBegun()
  const form = isNew ? newBrandForm.open() : reactive(emptyBrandForm())
  const scoring = computed(() => scoreArchetypes(form.sliders))
  const isArchetypePicked = ref(isResumed && form.archetype !== scoring.value.primary)
  watch(
    () => scoring.value.primary,
    (primary) => {
      if (!isArchetypePicked.value) form.archetype = primary
    },
    { immediate: true },
  )

  /** Texts that models write are taken over as long as the user hasn't changed them. */
  watch(brand, (record, held) => {
    if (record && (!held || form.description === (held.description ?? ''))) {
      form.description = record.description ?? ''
    }
  })
  // A logo that was drawn meanwhile belongs into a form that has none.
  workspace.onPolled((record) => {
    if (!form.logoFileName) takeLogo(record)
  })

  function takeLogo({
    logoFileName,
    logoSvgFileName,
  }: Pick<Brand, 'logoFileName' | 'logoSvgFileName'>): void {
    take({ logoFileName: logoFileName ?? '', logoSvgFileName: logoSvgFileName ?? '' })
  }

  /** What was stored from elsewhere. */
  function take(stored: Partial<BrandForm>): void {
    Object.assign(form, stored)
    if (savedForm) Object.assign(savedForm, stored)
  }

  /** The form as it was saved last, to tell what the user has typed since. Null until the brand has been read. */
  let savedForm: BrandForm | null = null
  /** How the brand held it then, to tell what was stored from elsewhere since. */
  let knownForm: BrandForm | null = null

  /** What the user has typed stays: an assistant may be filling in the rest. */
  function fillForm(record: Brand): void {
    if (!acceptBrand(record)) return
    const stored = brandFormOf(record)
    const news = knownForm ? changesSince(knownForm, stored) : copyOf(stored)
    Object.assign(form, savedForm ? newsFor(form, savedForm, news) : copyOf(news))
    savedForm = { ...(savedForm ?? stored), ...news }
    knownForm = stored
    if (!('archetype' in news || 'sliders' in news)) return
    isArchetypePicked.value = Boolean(form.archetype) && form.archetype !== scoring.value.primary
  }

  function pickArchetype(key: string | null): void {
    isArchetypePicked.value = key !== null
    form.archetype = key ?? scoring.value.primary
  }

  const issues = computed(() => briefIssues(form))
  const needsInspirationReview = computed(() =>
    inspirationNeedsReview({
      referenceFileNames: form.referenceFileNames,
      inspiration: brand.value?.inspiration ?? null,
    }),
  )

  const savesUnderway = ref(0)

  async function saving<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    savesUnderway.value += 1
    try {
      return await work()
    } finally {
      savesUnderway.value -= 1
    }
  }

  /** Shows a refusal, unless nobody has asked for the call; null then. */
  async function send<Answer extends IpcResult>(
    call: () => Promise<Answer>,
    { unnoticed = false } = {},
  ): Promise<Extract<Answer, { ok: true }> | null> {
    const refuse = (reason: unknown) => unnoticed || workspace.isMissing.value || notifyError(reason)
    try {
      const answer = await call()
      if (answer.ok) return answer as Extract<Answer, { ok: true }>
      refuse(answer)
    } catch (error) {
      refuse(error)
    }
    return null
  }

  /** Answers whether everything is stored now. */
  function saveBrief({ quiet = false } = {}): Promise<boolean> {
    return saving(async () => {
      if (!(await storePendingLogo())) return false
      if (isNew) return createOnce()
      if (!(await storeInTurn())) return false
      if (!quiet) notifySuccess(translate('common.saved'))
      return true
    })
  }

  /** One after the other: each stores what has changed since the last that was stored. */
  let briefSaves: Promise<boolean> = Promise.resolve(true)

  function storeInTurn(options?: { unnoticed?: boolean }): Promise<boolean> {
    briefSaves = briefSaves.then(() => storeEdits(options))
    return briefSaves
  }

  async function storeEdits({ unnoticed = false } = {}): Promise<boolean> {
    // The form is empty until the brand has been read, and would wipe it.
    if (!savedForm) return false
    const latest = await send(workspace.ask, { unnoticed })
    if (!latest) return false
    fillForm(latest.brand)
    const sent = unnoticed ? namedForm(savedForm) : copyOf(form)
    const edits = editedBrief(savedForm, sent)
    const answer = await send(() => api.update(brandId, edits), { unnoticed })
    if (!answer) return false
    savedForm = sent
    knownForm = brandFormOf(answer.brand)
    acceptBrand(answer.brand)
    return true
  }

  /** Whoever has emptied the name is about to write another one. */
  function namedForm({ name }: BrandForm): BrandForm {
    return { ...copyOf(form), ...(!form.name.trim() && { name }) }
  }

  /** At a kill, what was typed last is all that is lost. */
  async function storeUnnoticed(): Promise<void> {
    if (unsavedEdits(namedForm)) await storeInTurn({ unnoticed: true })
  }
  if (!isNew) {
    watchDebounced(form, storeUnnoticed, { debounce: MAX_UNSAVED_MS, maxWait: MAX_UNSAVED_MS })
  }

  /** What would be stored now; null when there is nothing. */
  function unsavedEdits(edited: (saved: BrandForm) => BrandForm = () => form): BrandPatch | null {
    if (!savedForm || workspace.isDeleted.value || workspace.isMissing.value) return null
    const edits = { ...editedBrief(savedForm, edited(savedForm)), ...chosenLogo.arrived() }
    return Object.keys(edits).length > 0 ? edits : null
  }

  /** Every step of the brief stores what was typed in it; so does the way out. */
  async function saveEdits(): Promise<void> {
    if (!isNew && (pendingLogo.value || unsavedEdits())) await saveBrief({ quiet: true })
  }
  onBeforeRouteLeave(saveEdits)
  // To another brand.
  onBeforeRouteUpdate(saveEdits)

  function saveAtTheEnd(): void {
    const edits = unsavedEdits(namedForm)
    // Nobody is left to hear the answer.
    if (edits) api.update(brandId, edits).catch(() => {})
  }
  useEventListener(window, ['beforeunload', 'pagehide'], saveAtTheEnd)

  let creation: Promise<boolean> | undefined

  /** The page opens anew with the brand that this creates. */
  function createOnce(): Promise<boolean> {
    creation ??= create().finally(() => (creation = undefined))
    return creation
  }

  async function create(): Promise<boolean> {
    if (issues.value.length > 0) return false
    const answer = await send(() =>
      api.create({
        ...briefOf(form, scoring.value),
        logoFileName: form.logoFileName || null,
        logoSvgFileName: form.logoSvgFileName || null,
      }),
    )
    if (!answer) return false
    newBrandForm.drop()
    await router.replace({ path: `/brands/${answer.brand.id}`, query: { step: step.value } })
    return true
  }

  let upload: Promise<boolean> | undefined

  function storePendingLogo(): Promise<boolean> {
    upload ??= uploadLogo().finally(() => (upload = undefined))
    return upload
  }

  async function uploadLogo(): Promise<boolean> {
    const file = pendingLogo.value
    if (!file) return true
    const answer = await send(() => chosenLogo.finish(file))
    if (!answer) return false
    // Another one was chosen while this one was being stored.
    if (pendingLogo.value !== file) return true
    pendingLogo.value = null
    takeLogo({ logoFileName: answer.fileName, logoSvgFileName: answer.logoSvgFileName ?? null })
    return saveLogo()
  }

  let logoSaves: Promise<boolean> = Promise.resolve(true)

  /** One after the other, so that the logo chosen last is the one that stays. */
  function saveLogo(): Promise<boolean> {
    // The first save of a new brand takes the logo along.
    if (isNew) return Promise.resolve(true)
    const { logoFileName, logoSvgFileName } = form
    const logo = { logoFileName: logoFileName || null, logoSvgFileName: logoSvgFileName || null }
    logoSaves = logoSaves.then(() =>
      saving(async () => {
        const answer = await send(() => api.update(brandId, logo))
        if (!answer) return false
        acceptBrand(answer.brand)
        if (savedForm) Object.assign(savedForm, { logoFileName, logoSvgFileName })
        return true
      }),
    )
    return logoSaves
  }

  const step = ref(isResumed ? 1 : 0)
  /** How often the way on was refused for what is missing. */
  const refusals = ref(0)

  function showBriefIssues(): void {
    toast.add({
      title: translate('brands.brief.tooShort'),
      description: issues.value.join(', '),
      icon: 'i-ph-warning-circle',
      color: 'warning',
    })
    step.value = 1
    refusals.value += 1
  }

  return {
    form,
    scoring,
    isArchetypePicked,
    pickArchetype,
    issues,
    needsInspirationReview,
    fillForm,
    take,
    takeLogo,
    isSaving: computed(() => savesUnderway.value > 0),
    saving,
    saveBrief,
    pendingLogo,
    saveLogo,
    logoSaved: () => logoSaves,
    step,
    showBriefIssues,
    refusals,
    /** An assistant or a link may ask for a step. */
    askedStep(): number | null {
      const asked = Number(route.query['step'] ?? Number.NaN)
      return Number.isInteger(asked) && asked >= 0 && asked < WIZARD_STEPS.length ? asked : null
    },
  }
}

export type BrandBrief = ReturnType<typeof useBrandBrief>

export const WIZARD_STEPS = [
  { key: 'intro', icon: 'i-ph-book-open' },
  { key: 'brief', icon: 'i-ph-note-pencil' },
  { key: 'visual', icon: 'i-ph-palette' },
  { key: 'personality', icon: 'i-ph-sliders' },
  { key: 'archetype', icon: 'i-ph-mask-happy' },
] as const
