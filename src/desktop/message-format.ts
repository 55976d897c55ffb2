import { Packr } from 'msgpackr/index-no-eval'

/** What travels between a page and the main process, in both directions. */
export type PageMessage =
  | { kind: 'request'; id: number; channel: string; args: unknown[] }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; message: string }
  /** Told without an answer: the page's one-way messages, the main process's events. */
  | { kind: 'note'; channel: string; args: unknown[] }

/** JSON, also as its bytes, or packed values and bytes. */
export type Frame = string | Uint8Array

/** Where in a message a byte array belongs that travels in a frame of its own. */
interface BytesPlace {
  path: string[]
  asArrayBuffer: boolean
}

const packr = new Packr({ useRecords: false, moreTypes: true, structuredClone: true })
const utf8 = new TextDecoder()
/** Packed values begin with the mark of a list. */
const JSON_BEGINS = '{'.charCodeAt(0)

/** A longer frame would end the connection. */
export const MAX_FRAME_BYTES = 256 * 1024 * 1024

/** Packing a large byte array would copy it; in a frame of its own it crosses as it is. */
const OWN_FRAME_BYTES = 64 * 1024
/** File contents lie directly in an argument or an answer. */
const MAX_DEPTH = 4
/** Nothing of ours lies deeper. */
const MAX_JSON_DEPTH = 20

/**
 * The frames that carry a message, to be sent one right after the other. Dates, errors, byte arrays and `undefined`
 * arrive as they were; functions arrive as `undefined`.
 */
export function packMessage(message: PageMessage): Frame[] {
  // A page reads it in half the time, which shows in long lists.
  if (isJson(message)) return [JSON.stringify(message)]
  const places: BytesPlace[] = []
  const frames: Uint8Array[] = []
  const light = takeBytesOut(message, [], (path, bytes) => {
    places.push({ path, asArrayBuffer: bytes instanceof ArrayBuffer })
    frames.push(bytes instanceof ArrayBuffer ? new Uint8Array(bytes) : bytes)
  })
  return [packr.pack(frames.length > 0 ? [light, places] : [message]), ...frames]
}

/** Takes the frames of a connection as they come in. Answers each message with its last frame, before that null. */
export function messageReader(): (frame: Frame) => PageMessage | null {
  let waiting: { message: PageMessage; places: BytesPlace[] } | null = null
  return (frame) => {
    if (typeof frame === 'string') return whole(JSON.parse(frame) as PageMessage)
    if (waiting) {
      const place = waiting.places.shift()
      if (place) putBytesBack(waiting.message, place, frame)
    } else if (frame[0] === JSON_BEGINS) {
      return whole(JSON.parse(utf8.decode(frame)) as PageMessage)
    } else {
      const [message, places = []] = packr.unpack(frame) as [PageMessage, BytesPlace[]?]
      waiting = { message: whole(message), places }
    }
    if (waiting.places.length > 0) return null
    const { message } = waiting
    waiting = null
    return message
  }
}

function whole(message: PageMessage): PageMessage {
  const { kind, args } = Object(message) as { kind?: unknown; args?: unknown }
  if (kind === 'answer' || kind === 'failure' || Array.isArray(args)) return message
  throw new Error('This is no message.')
}

/** Whether JSON gives back exactly this. */
function isJson(value: unknown, depth = 0): boolean {
  if (typeof value === 'string' || typeof value === 'boolean' || value === null) return true
  if (typeof value !== 'object') return Number.isFinite(value)
  const isPlain = Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype
  if (!isPlain || depth === MAX_JSON_DEPTH) return false
  for (const part of Array.isArray(value) ? value : Object.values(value)) {
    if (!isJson(part, depth + 1)) return false
  }
  return true
}

/** Leaves the caller's own objects as they are: only those on the way to the bytes are copied. */
function takeBytesOut<T>(
  value: T,
  path: string[],
  take: (path: string[], bytes: Uint8Array | ArrayBuffer) => void,
): T {
  if (typeof value !== 'object' || value === null) return value
  if (value instanceof Uint8Array || value instanceof ArrayBuffer) {
    if (value.byteLength < OWN_FRAME_BYTES) return value
    take(path, value)
    return null as T
  }
  const plain = Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype
  if (!plain || path.length === MAX_DEPTH) return value
  let copy: T | null = null
  for (const [key, part] of Object.entries(value)) {
    const light = takeBytesOut(part, [...path, key], take)
    if (light === part) continue
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as T
    Object.assign(copy as object, { [key]: light })
  }
  return copy ?? value
}

/** The place comes from the other side, which may be lying: only what is there already can be replaced. */
function putBytesBack(message: PageMessage, { path, asArrayBuffer }: BytesPlace, frame: Uint8Array): void {
  let holder: Record<string, unknown> = message
  for (const key of path.slice(0, -1)) {
    const next = Object.hasOwn(holder, key) ? holder[key] : null
    if (typeof next !== 'object' || next === null) return
    holder = next as Record<string, unknown>
  }
  const last = path.at(-1)
  if (last === undefined || !Object.hasOwn(holder, last)) return
  holder[last] = asArrayBuffer ? frame.slice().buffer : frame
}
