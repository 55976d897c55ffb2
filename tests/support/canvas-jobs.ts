/*
 * Stands in for the window, the bridge and the main process, so that canvas code runs in plain
 * Node. Each order becomes a job in `studio.jobs`, settles on a timer or through `finish`, and is
 * then announced to the listeners, who read its record. Tests steer this by replacing functions
 * and values on `studio`, and `resetStudio` puts them back. Importing the module already sets
 * `window`, `fetch` and the load hooks, which is why it has to come first.
 */
import { registerHooks } from 'node:module'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import type { AdminRecipe } from '#shared/maker/admin-recipes.ts'
import type { Orchestration } from '#shared/canvas/canvas-document.ts'

/** One image that a canvas has ordered, from a model or from this computer. */
export interface Job {
  id: string
  /**
   * Work done without a model has a fixed word here: cutout, upscale or analysis.
   */
  modelId: string
  fileNames: readonly string[]
  request: Record<string, unknown>
}

/**
 * The main process behind a canvas that runs without a window. Import it before anything of the interface. It finishes
 * each job at once, unless a test decides otherwise.
 */
export const studio = {
  jobs: [] as Job[],
  /** Refuses a job with these words. */
  refuse: (_job: Job): string | null => null,
  // Asked each time the record of a finished job is read, not when the job is ordered.
  fails: (_job: Job): boolean => false,
  /** It stays under way until `finish`. */
  holds: (_job: Job): boolean => false,
  deleted: [] as string[],
  lost: [] as string[],
  recipes: [] as AdminRecipe[],
  customRecipes: [] as object[],
  logoModels: async (): Promise<AdminModel[]> => [],
  /** Until then scenes are being suggested. */
  suggesting: Promise.resolve(),
  sizes: {} as Record<string, [width: number, height: number]>,
  documents: new Map<number, Orchestration>(),
  /** What the question before a launch was about, and the answer. */
  asked: [] as object[],
  answers: () => true,
}
/**
 * A shallow copy: it keeps the original functions but shares the arrays and maps with `studio`.
 * Whatever is pushed into those lands here too, so the reset has to supply new ones.
 */
const AT_FIRST = { ...studio }

export function resetStudio(): void {
  // The object itself stays the same, because the functions below and the importing tests hold on
  // to it.
  Object.assign(studio, AT_FIRST, {
    jobs: [],
    deleted: [],
    lost: [],
    asked: [],
    recipes: [],
    customRecipes: [],
    sizes: {},
    documents: new Map(),
  })
  finished.clear()
}

const finished = new Set<Job>()
const listeners = new Set<(event: { id: string }) => void>()

export function finish(job: Job | undefined): void {
  // Lets a test pass the result of a lookup directly and fail at once when nothing was ordered.
  if (!job) throw new Error('There is no such job.')
  // This has to come before the listeners are told: one that reads the record straight away would
  // otherwise still find it processing.
  finished.add(job)
  for (const listener of listeners) listener({ id: job.id })
}

const supportedParameters: AdminModel['supportedParameters'] = { input_references: { max: 4 } }
export const model = (id: string, estimatedPriceCents: number | null, isEnabled = true) =>
  ({ id, name: id, estimatedPriceCents, isEnabled, supportedParameters }) as AdminModel
/**
 * "off" costs the same as "cheap", so only its being disabled tells the two apart.
 */
export const MODELS = [model('cheap', 4), model('fine', 10), model('off', 4, false)]

function order(modelId: string, fileNames: readonly string[], request: object) {
  const job: Job = { id: `job-${studio.jobs.length + 1}`, modelId, fileNames, request: { ...request } }
  // Recorded before the refusal is asked for, so a refused job is listed as well and uses up a
  // number: if job-1 is refused, the next is job-2.
  studio.jobs.push(job)
  const error = studio.refuse(job)
  if (error) return { ok: false, error }
  // The timer lets the caller receive the job's id before the job settles. A held job gets no
  // timer and waits for `finish`.
  if (!studio.holds(job)) setTimeout(() => finish(job))
  return { ok: true, jobId: job.id, jobIds: [job.id] }
}

function recordOf(id: string) {
  const job = studio.jobs.find((known) => known.id === id)
  // An id that nobody ordered reads as processing too, not as an error.
  if (!job || !finished.has(job)) return { id, status: 'processing', fileName: null, error: null }
  const settled = studio.fails(job)
    ? { status: 'failed', fileName: null, error: 'It went wrong.' }
    : { status: 'completed', fileName: `${id}.png`, error: null }
  return { id, outputFormat: 'png', aspectRatio: '1:1', ...settled }
}

type Request = { modelId: string; referenceFileNames: string[]; fileName: string }
const appBridge = {
  startGenerationBatch: async (request: Request) =>
    order(request.modelId, request.referenceFileNames, request),
  startCutout: async (request: Request) => order('cutout', [request.fileName], request),
  startUpscale: async (request: Request) => order('upscale', [request.fileName], request),
  getGeneration: async (id: string) => ({ ok: true, image: recordOf(id) }),
  onGenerationSettled: (listener: (event: { id: string }) => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
  getGenerationPaused: async () => ({ ok: true, paused: false }),
  getOpenRouterCredits: async () => ({ ok: false, error: '' }),
  mediaImageInfo: async (name: string) => {
    const [width, height] = studio.sizes[name] ?? []
    // A file without an entry in `studio.sizes` has no width and counts as not found.
    return width ? { ok: true, width, height, size: 1 } : { ok: false, error: 'File not found.' }
  },
  // Files exist unless a test lists them as lost. Deleting one only records its name and does not
  // change this answer.
  mediaFileExists: async (name: string) => ({ exists: !studio.lost.includes(name) }),
  deleteMediaFile: async (name: string) => {
    studio.deleted.push(name)
    return { ok: true }
  },
  analyzeMockup: async (request: object) => {
    const answer = order('analysis', [], request)
    // The job is already listed by now, so a test can look at the canvas while suggestions are
    // pending. A refusal is held back just as long.
    await studio.suggesting
    if (!answer.ok) return answer
    return { ok: true, suggestions: { options: [], generalPrompt: '', fidelity: '', textRisk: 0 } }
  },
  // The text of the drawing becomes the file name. Since the `fetch` below answers leaf.svg with
  // "leaf", flattening that text gives leaf.jpg, and a result can be traced to its source.
  flattenSvg: async (svg: string) => ({ ok: true, fileName: `${svg}.jpg` }),
  listAdminModels: async () => ({ ok: true, models: MODELS }),
  listAdminRecipes: async () => ({ ok: true, recipes: studio.recipes }),
  refreshAdminRecipes: async () => ({ ok: true, recipes: studio.recipes }),
  listCustomRecipes: async () => ({ ok: true, recipes: studio.customRecipes }),
  listBrandLogoModels: async () => ({ ok: true, models: await studio.logoModels() }),
  getAdminModelById: async () => ({ ok: true, model: null }),
  getOrchestration: async (id: number) => ({ ok: true, orchestration: studio.documents.get(id) }),
  // Accepts the document without storing it; `studio.documents` changes only by a test's hand.
  updateOrchestration: async () => ({ ok: true }),
}
Object.defineProperty(globalThis, 'window', { value: { appBridge, addEventListener: () => {} } })
// A drawing's content is its name without the ending.
globalThis.fetch = (async (address: string) =>
  new Response(decodeURIComponent(address.split('/').at(-1) ?? '').replace('.svg', ''))) as typeof fetch

/** What needs a window: effects are drawn on a graphics card, and questions are asked in a dialog. */
const WITHOUT_WINDOW: Record<string, string> = {
  'shader-results.ts': 'export const saveShaderResult = async (file, { id }) => `${id}-${file}`',
  'launch-confirmation.ts':
    'export const confirmLaunch = (_canvas, _nodeId, launch) => globalThis.askBeforeLaunch(launch)',
}
// Modules are matched by file name alone, whatever their folder. `shortCircuit` ends the chain, so
// the real file is not loaded. Modules loaded before this point are not affected.
registerHooks({
  load: (url, context, next) => {
    const source = WITHOUT_WINDOW[url.split('/').at(-1) ?? '']
    return source ? { format: 'module', source, shortCircuit: true } : next(url, context)
  },
})
// The replaced module is made from a string and cannot reach `studio` by itself, so it calls this
// global.
Object.assign(globalThis, {
  askBeforeLaunch: async (launch: object) => {
    studio.asked.push(launch)
    return studio.answers()
  },
})

/**
 * The default model is "fine" from `MODELS`. Fields in `more` win over all the defaults.
 */
export function publishedRecipe(id: string, more: Partial<AdminRecipe> = {}): AdminRecipe {
  return {
    id,
    remoteDbId: null,
    imageUrl: null,
    title: { en: id, pl: id },
    description: { en: '', pl: '' },
    prompt: `Make it ${id}.`,
    inputMode: 'per-image',
    allowUserPrompt: false,
    userPromptPlaceholder: null,
    sortOrder: 1,
    enabled: true,
    chainable: true,
    modelId: 'fine',
    analyzer: null,
    clientRecipeId: null,
    tasks: [],
    ...more,
  }
}
