import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { usualUserData } from '#desktop/application-data.ts'
import { type ControlChannel, type ControlHandshake, HANDSHAKE_FILES } from '#shared/control/handshake.ts'
import { CONTROL_BODY_MAX_BYTES } from '#shared/control/request-limits.ts'
import { parseRecordOrNull, trimmedText } from '#shared/records.ts'

export type Facts = Record<string, unknown>

/** The studio counts an assistant as connected for a little longer than this. */
const PRESENCE_MS = 20_000
const FIRST_PRESENCE_MS = 1_000

const NOT_RUNNING =
  'Lunet is not running on this computer. Ask the user to open it (it may also be called Vellumtide or Corvane), then try again.'
const NOT_ANSWERED =
  'Lunet ended the connection before it answered: it may have been closed. The work may have begun, and may have been paid for: look at what is there before you ask for it again.'
/** The studio whose word this was has gone, and another one listens in its place. */
const NOT_ACCEPTED =
  'Lunet did not accept this connection. It may just have been restarted: try again. If that does not help, ask the user to restart Lunet.'

/** Reads something. The path begins with a slash. */
export async function askStudio(path: string): Promise<Facts> {
  return readAnswer(await request('GET', path))
}

/** The same for what may not exist: then null. */
export async function findInStudio(path: string): Promise<Facts | null> {
  const answer = await request('GET', path)
  return answer.status === 404 ? null : readAnswer(answer)
}

/** Has something done. Nothing is ever sent twice: it may have been paid for. */
export async function tellStudio(path: string, body: object): Promise<Facts> {
  const text = JSON.stringify(body)
  const size = Buffer.byteLength(text)
  if (size > CONTROL_BODY_MAX_BYTES) {
    const [mb, limit] = [size, CONTROL_BODY_MAX_BYTES].map((bytes) => Math.ceil(bytes / 100_000) / 10)
    throw new Error(`This is ${mb} MB, and Lunet takes at most ${limit} MB at once. Send less.`)
  }
  return readAnswer(await request('POST', path, text))
}

/** A preview of a library file, in the form in which assistants receive pictures. */
export async function getPicture(
  fileName: string,
  longestSide: number,
): Promise<{ mimeType: string; data: string }> {
  const answer = await request('GET', `/preview/${encodeURIComponent(fileName)}?max=${longestSide}`)
  if (answer.status !== 200) readAnswer(answer)
  return { mimeType: answer.type, data: answer.body.toString('base64') }
}

/** Shows in the studio's settings that an assistant is connected. */
export function showPresence(): void {
  const show = () => void request('GET', '/health').catch(() => {})
  const timers = [setTimeout(show, FIRST_PRESENCE_MS), setInterval(show, PRESENCE_MS)]
  for (const timer of timers) timer.unref()
  // Some assistants keep the process when they no longer talk to it.
  process.stdin.once('close', () => timers.forEach(clearTimeout))
}

/** Looked up for each request: the studio may have been closed, started, updated, or listen elsewhere. */
export async function findStudio(): Promise<ControlHandshake> {
  const channel: ControlChannel = process.env['CORVANE_CHANNEL'] === 'dev' ? 'dev' : 'release'
  const folder = trimmedText(process.env['CORVANE_DATA_FOLDER']) ?? usualUserData(channel === 'release')
  const text = await readFile(join(folder, HANDSHAKE_FILES[channel]), 'utf8').catch(() => null)
  const handshake = parseRecordOrNull(text)
  if (!handshake) throw new Error(NOT_RUNNING)
  return handshake as unknown as ControlHandshake
}

interface Answer {
  status: number
  type: string
  body: Buffer
}

async function request(method: string, path: string, body = ''): Promise<Answer> {
  const { port, token } = await findStudio()
  // Loaded late: an assistant waits for the first word of this program, not for the studio's.
  const http = await import('node:http')
  return new Promise((resolve, reject) => {
    const sent = http.request({
      host: '127.0.0.1',
      port,
      method,
      path,
      // One that is kept could have been closed by the studio just when it is used again.
      agent: false,
      headers: { authorization: `Bearer ${token}`, 'content-length': Buffer.byteLength(body) },
    })
    sent.on('error', (error: NodeJS.ErrnoException) => {
      reject(new Error(error.code === 'ECONNREFUSED' ? NOT_RUNNING : NOT_ANSWERED))
    })
    sent.on('response', (response) => {
      const chunks: Buffer[] = []
      response.on('data', (chunk: Buffer) => chunks.push(chunk))
      response.on('error', () => reject(new Error(NOT_ANSWERED)))
      response.on('end', () => {
        const { statusCode = 0, headers } = response
        resolve({ status: statusCode, type: headers['content-type'] ?? '', body: Buffer.concat(chunks) })
      })
    })
    sent.end(body)
  })
}

/** The payload beside `ok`, or the refusal as an error in its own words. */
function readAnswer({ status, body }: Answer): Facts {
  const { ok, error, ...facts } = parseRecordOrNull(body.toString('utf8')) ?? {}
  if (ok === true) return facts
  if (error === 'Unauthorized.') throw new Error(NOT_ACCEPTED)
  const reason = trimmedText(error) ?? `Lunet answered with status ${status}.`
  // Some refusals bring what is missing along.
  throw new Error(Object.keys(facts).length > 0 ? `${reason}\n${JSON.stringify(facts)}` : reason)
}
