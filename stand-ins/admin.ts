import { createHmac } from 'node:crypto'
import { ADMIN_MODELS, ADMIN_RECIPES, ADMIN_TIERS, EXPERIMENTAL_MODEL } from './admin-catalogue.ts'
import { startStandIn, type Answer, type ReceivedRequest, type StandIn } from './stand-in.ts'

export interface AdminService extends StandIn {
  /** What the studio's environment must hold to talk to this service. */
  environment: { VELLUMTIDE_ADMIN_API_ORIGIN: string; VELLUMTIDE_HEARTBEAT_SECRET: string }
}

const SIGNING_SECRET = 'stand-in-signing-secret'
/**
 * Ten minutes in milliseconds, allowed in either direction from this machine's clock.
 */
const MAX_CLOCK_SKEW_MS = 10 * 60_000

/** The maker's own service: catalogues, messages and versions to read; feedback and usage counts to send. */
export async function startAdminService(port = 0): Promise<AdminService> {
  const service = await startStandIn(
    {
      'GET /api/models': ({ query }) => {
        // Only the exact text `true` adds the experimental model, and it comes after the regular
        // ones.
        const experimental = query.get('includeExperimental') === 'true' ? [EXPERIMENTAL_MODEL] : []
        return { body: { success: true, models: [...ADMIN_MODELS, ...experimental], tiers: ADMIN_TIERS } }
      },
      'GET /api/function-recipes': { body: { success: true, recipes: ADMIN_RECIPES } },
      'GET /api/messages/latest': { body: { success: true, message: LATEST_MESSAGE } },
      'GET /api/app-versions': ({ query }) => {
        // Pages count from 1. With `limit=2` and `page=2`, `first` is 2 and the slice holds just
        // version 0.9.0; without parameters, `first` is 0 and all three versions come back. A page
        // past the end gives an empty list, not an error.
        const limit = Number(query.get('limit') ?? 20)
        const first = (Number(query.get('page') ?? 1) - 1) * limit
        return { body: { success: true, versions: APP_VERSIONS.slice(first, first + limit) } }
      },
      'POST /api/device/ideas': (request) => acceptSigned(request, 'content'),
      'POST /api/device/telemetry': (request) => acceptSigned(request, 'payload'),
      'POST /api/signups': ({ json }) => {
        // A request without a JSON body is read as an empty object, so it ends in the 400 below
        // instead of throwing.
        const { email } = (json ?? {}) as { email?: unknown }
        const valid = typeof email === 'string' && /^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(email)
        return valid ? { status: 201, body: { success: true } } : refusal(400, 'Invalid e-mail address')
      },
      'GET /media/*': { headers: { 'content-type': 'image/svg+xml' }, body: RECIPE_PICTURE },
    },
    port,
  )
  // Built only after the start, since the origin is taken from the running service.
  const environment = {
    VELLUMTIDE_ADMIN_API_ORIGIN: service.origin,
    VELLUMTIDE_HEARTBEAT_SECRET: SIGNING_SECRET,
  }
  return { ...service, environment }
}

/** Content of a device counts only with a fresh signature over exactly what was sent. */
function acceptSigned({ json }: ReceivedRequest, member: 'content' | 'payload'): Answer {
  const body = (json ?? {}) as Record<string, unknown>
  const { deviceId, timestamp, signature } = body
  // Device `d1` at time `1000` with content `hi` signs `d1.1000.hi`. The order and the dots must
  // match the sender's exactly, while a timestamp sent as a number or as a string signs alike.
  const signed = `${String(deviceId)}.${String(timestamp)}.${String(body[member])}`
  const expected = createHmac('sha256', SIGNING_SECRET).update(signed).digest('hex')
  // A missing member would be signed as the word `undefined`, so its type is checked as well. This
  // comes before the clock: a request both wrongly signed and old is told `Invalid signature`.
  if (typeof body[member] !== 'string' || signature !== expected) return refusal(401, 'Invalid signature')
  if (Math.abs(Date.now() - Number(timestamp)) > MAX_CLOCK_SKEW_MS) return refusal(401, 'Stale signature')
  return { body: { success: true } }
}

function refusal(status: number, error: string): Answer {
  return { status, body: { success: false, error } }
}

const LATEST_MESSAGE = {
  id: 'welcome-1',
  content:
    '<p><strong>Welcome to Lunet.</strong> New recipes arrive every month. <a href="https://lunet.invalid/news">What is new</a></p>',
  createdAt: '2026-11-02T09:00:00.000Z',
  version: null,
}

/**
 * The route slices this list as it stands, so its order, newest first, is the order of the pages.
 */
const APP_VERSIONS = [
  {
    id: 3,
    version: '1.0.0',
    downloadUrl: 'https://lunet.invalid/download/1.0.0',
    changelog: '- Brand studio and social posts\n- Cut-out and upscaling on your own computer',
    createdAt: '2026-12-01T08:00:00.000Z',
  },
  {
    id: 2,
    version: '0.9.4',
    downloadUrl: 'https://lunet.invalid/download/0.9.4',
    changelog: '- Faster library search',
    createdAt: '2026-10-14T08:00:00.000Z',
  },
  { id: 1, version: '0.9.0', downloadUrl: null, changelog: null, createdAt: '2026-09-01T08:00:00.000Z' },
]

const RECIPE_PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 120"><rect width="160" height="120" fill="#e8e6ff"/><circle cx="56" cy="64" r="26" fill="#6c5ce7"/><circle cx="104" cy="64" r="26" fill="#a29bfe"/></svg>'
