import { randomUUID } from 'node:crypto'
import sharp from 'sharp'
import type { SocialRenderJob } from '#bridge/render-jobs.ts'
import type { SocialRenderRequest } from '#bridge/social-render.ts'
import { isPackaged } from '#desktop/app.ts'
import { openWindow } from '#desktop/browsers.ts'
import { onNote } from '#desktop/messages.ts'
import { capturePage, resizePage, type PageSize } from '#desktop/page-output.ts'
import { DEVELOPMENT_ORIGIN } from '#desktop/page-server.ts'
import { DesktopWindow } from '#desktop/windows.ts'
import { type PatternLogo, sanitizePatternLogo } from '#shared/brands/patterns/pattern-recipes.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { socialCanvasOf } from '#shared/social/social-canvas.ts'
import { registeredCustomSocialFormats } from '#shared/social/social-formats.ts'
import { SOCIAL_RENDER_MAX_WIDTH, type SocialTemplate } from '#shared/social/social-template.ts'

const START_TIMEOUT_MS = 30_000
const JOB_TIMEOUT_MS = 45_000
const MARK_TIMEOUT_MS = 20_000
const MIN_WIDTH = 64
const MIN_HEIGHT = 16
const JPEG_QUALITY = 86
const AGENT_JPEG_QUALITY = 80

let protectWindow: ((window: DesktopWindow) => void) | null = null
/** The page that draws, from its first picture on; `ready` when it listens. */
let renderer: { window: DesktopWindow; ready: Promise<void> } | null = null
let lastTurn: Promise<unknown> = Promise.resolve()

/** Nothing is drawn before this. The guard keeps the page where it is and lets it ask for media and fonts. */
export function setupSocialRaster(guard: (window: DesktopWindow) => void): void {
  protectWindow = guard
}

/** The next picture starts a new page; one that is being drawn fails. */
export function disposeSocialRaster(): void {
  const window = renderer?.window
  renderer = null
  window?.close()
}

export function socialRenderSize(template: SocialTemplate, width: number): PageSize {
  const across = Math.min(SOCIAL_RENDER_MAX_WIDTH, Math.max(MIN_WIDTH, Math.round(width)))
  return { width: across, height: Math.max(MIN_HEIGHT, Math.round(across * socialCanvasOf(template).ratio)) }
}

export function renderSocialPng(request: SocialRenderRequest): Promise<Buffer> {
  return onPage((window) => renderNow(window, request))
}

/** In the encoding that the request names. */
export async function renderSocialImage(request: SocialRenderRequest): Promise<Buffer> {
  const { format = 'png', quality = JPEG_QUALITY } = request
  const png = await renderSocialPng(request)
  if (format === 'png') return png
  return sharp(png)
    .flatten({ background: '#ffffff' })
    .jpeg({ quality: Math.min(100, Math.max(1, Math.round(quality))) })
    .toBuffer()
}

/** For work that can do without the picture. The label says in the log what it was for. */
export async function tryRenderSocialPng(
  request: SocialRenderRequest,
  label: string,
): Promise<Buffer | null> {
  return tryOnPage(() => renderSocialPng(request), label)
}

export async function tryRenderSocialJpeg(
  request: SocialRenderRequest,
  label: string,
  quality = AGENT_JPEG_QUALITY,
): Promise<Buffer | null> {
  return tryOnPage(() => renderSocialImage({ ...request, format: 'jpeg', quality }), label)
}

/** The symbol of a logo without its name, else the whole logo. Null for one that has no outlines. */
export async function tryExtractLogoMark(svg: string): Promise<PatternLogo | null> {
  return tryOnPage(() => onPage((window) => extractNow(window, svg)), 'logo mark')
}

async function tryOnPage<T>(work: () => Promise<T>, label: string): Promise<T | null> {
  if (!protectWindow) return null
  try {
    return await work()
  } catch (error) {
    console.error(`[social-raster] ${label}:`, error instanceof Error ? error.message : error)
    return null
  }
}

/** One piece of work at a time, in the order in which they were asked for. */
function onPage<T>(work: (window: DesktopWindow) => Promise<T>): Promise<T> {
  const turn = lastTurn.then(async () => {
    const window = await readyWindow()
    try {
      return await work(window)
    } catch (error) {
      const closed = window.isClosed()
      // A page that hangs would hold up all work after this.
      if (renderer?.window === window) disposeSocialRaster()
      throw closed ? failure('errors.render.closed') : error
    }
  })
  lastTurn = turn.catch(() => {})
  return turn
}

async function renderNow(
  window: DesktopWindow,
  { template, pool, look, width }: SocialRenderRequest,
): Promise<Buffer> {
  const size = socialRenderSize(template, width)
  const customFormats = registeredCustomSocialFormats()
  const job: SocialRenderJob = { id: randomUUID(), template, pool, look, ...size, customFormats }
  await Promise.all([resizePage(window, size), drawn(window, job)])
  const png = await capturePage(window, size)
  assertSize(png, size)
  return png
}

async function extractNow(window: DesktopWindow, svg: string): Promise<PatternLogo | null> {
  const id = randomUUID()
  const found = told(window, 'social-render:logo-result', {
    id,
    timeoutMs: MARK_TIMEOUT_MS,
    tooLate: failureSentence('errors.render.symbolTooLong'),
  })
  window.send('social-render:logo-job', { id, svg })
  return sanitizePatternLogo(await found)
}

/** A picture of another size was taken of something else: stretched it would look right and be wrong. */
function assertSize(png: Buffer, { width, height }: PageSize): void {
  // Both stand at the same place in every PNG.
  const [across, down] = png.length < 24 ? [0, 0] : [png.readUInt32BE(16), png.readUInt32BE(20)]
  if (across === 0 || down === 0) throw failure('errors.render.empty')
  if (across !== width || down !== height) {
    throw failure('errors.render.size', { across, down, width, height })
  }
}

async function readyWindow(): Promise<DesktopWindow> {
  renderer ??= startRenderer()
  const { window, ready } = renderer
  try {
    await ready
  } catch (error) {
    if (renderer?.window === window) disposeSocialRaster()
    throw error
  }
  return window
}

function startRenderer(): { window: DesktopWindow; ready: Promise<void> } {
  if (!protectWindow) throw new Error('The post renderer is not set up.')
  const window = new DesktopWindow({ width: 1080, height: 1350, offScreen: true })
  protectWindow(window)
  window.once('closed', () => {
    if (renderer?.window === window) renderer = null
  })
  window.once('crashed', (reason) => {
    console.error('[social-raster] render window gone:', reason)
    window.close()
  })
  return { window, ready: openPage(window) }
}

async function openPage(window: DesktopWindow): Promise<void> {
  const page = isPackaged() ? 'app://./index.html' : `${DEVELOPMENT_ORIGIN}/`
  const failed = new Promise<never>((_resolve, reject) => {
    window.once('loadFailed', (reason) => reject(failure('errors.render.failed', { reason })))
  })
  const listening = told(window, 'social-render:mounted', {
    timeoutMs: START_TIMEOUT_MS,
    tooLate: failureSentence('errors.render.notStarted'),
  })
  await Promise.race([Promise.all([listening, openWindow(window, `${page}#/render/social`)]), failed])
}

async function drawn(window: DesktopWindow, job: SocialRenderJob): Promise<void> {
  const ready = told(window, 'social-render:ready', {
    id: job.id,
    timeoutMs: JOB_TIMEOUT_MS,
    tooLate: failureSentence('errors.render.tooLong'),
  })
  window.send('social-render:job', job)
  await ready
}

/** What the page tells, of the job with this id where it has one. */
function told(
  window: DesktopWindow,
  channel: string,
  { id, timeoutMs, tooLate }: { id?: string; timeoutMs: number; tooLate: string },
): Promise<unknown> {
  const { promise, resolve, reject } = Promise.withResolvers<unknown>()
  const timer = setTimeout(() => reject(new Error(tooLate)), timeoutMs)
  const closed = (): void => reject(failure('errors.render.closed'))
  const stopListening = onNote(channel, (sender, jobId, answer) => {
    if (sender.window === window && jobId === id) resolve(answer)
  })
  window.once('closed', closed)
  return promise.finally(() => {
    clearTimeout(timer)
    stopListening()
    window.off('closed', closed)
  })
}
