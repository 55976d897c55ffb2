import { shallowReactive } from 'vue'
import type { UnsentChange } from '#bridge/unsent.ts'
import { parseJsonOrNull } from '#shared/records.ts'
import { optionalBridge } from '../bridge.ts'
import { readStored } from './kept-twice.ts'

// What somebody has begun and not sent yet is there again after the next start, also when the studio was killed. The
// main process keeps it, a row for each thing that it was begun for. The page reads all rows before its first screen,
// answers at once from then on, and writes only those that change.

/** Whoever types on writes this often. */
const SAVE_EVERY_MS = 500
const TRY_AGAIN_MS = 5000

/** As the page found them, by `rowKey`. */
const found = new Map<string, string>()
/** Those that are still to be written. */
const changed = new Map<string, Pick<UnsentChange, 'place' | 'subject'> & { value: () => unknown }>()
let timer: ReturnType<typeof setTimeout> | undefined

const rowKey = (place: string, subject: string) => `${place}\n${subject}`

export async function readUnsent(): Promise<void> {
  const answer = await optionalBridge.listUnsent?.().catch(() => null)
  if (!answer?.ok) return
  for (const { place, subject, value } of answer.rows) found.set(rowKey(place, subject), value)
  void takeOverStorage()
}

/**
 * The inputs of one place, by what they are for: the id of a record, or an id that holds the record's. They go with the
 * record. `read` gives null for what makes no sense any more.
 */
export function unsentTable<Value>(place: string, read: (stored: unknown, subject: string) => Value | null) {
  const current = shallowReactive(new Map<string, Value | undefined>())
  const earlier = new Map<string, Value | undefined>()

  /** Read when somebody asks for it, and only once: whoever asks twice gets the same. */
  function earlierOne(subject: string): Value | undefined {
    const text = found.get(rowKey(place, subject))
    if (!earlier.has(subject) && text !== undefined) {
      earlier.set(subject, read(parseJsonOrNull(text), subject) ?? undefined)
    }
    return earlier.get(subject)
  }

  function set(subject: string, value: Value | undefined): void {
    current.set(subject, value)
    changed.set(rowKey(place, subject), { place, subject, value: () => current.get(subject) })
    timer ??= setTimeout(() => void save(), SAVE_EVERY_MS)
  }

  const get = (subject: string) => (current.has(subject) ? current.get(subject) : earlierOne(subject))
  return {
    get,
    set: (subject: string, value: Value): void => set(subject, value),
    /** It was sent, or nobody wants it any more. */
    delete(subject: string): void {
      if (get(subject) !== undefined) set(subject, undefined)
    },
  }
}

/** Answers whether everything is stored. */
async function save(): Promise<boolean> {
  clearTimeout(timer)
  timer = undefined
  if (changed.size === 0) return true
  const sent = new Map(changed)
  changed.clear()
  const rows = [...sent.values()].map(({ place, subject, value }) => ({
    place,
    subject,
    value: JSON.stringify(value()) ?? null,
  }))
  const answer = await optionalBridge.keepUnsent?.(rows).catch(() => null)
  if (answer?.ok) return true
  // The disk may be full for a while.
  for (const [key, row] of sent) if (!changed.has(key)) changed.set(key, row)
  timer ??= setTimeout(() => void save(), TRY_AGAIN_MS)
  return false
}

if (typeof window !== 'undefined') {
  // Of a window that closes, the page may hear one or the other.
  for (const end of ['beforeunload', 'pagehide']) window.addEventListener(end, () => void save())
}

/** Earlier versions used the page's own storage, which the browser writes to disk about once a minute. */
async function takeOverStorage(): Promise<void> {
  const isOurs = /^vellumtide\.(words\..+|photoEdit\..+|brandbookOrders|newBrand)\.v1$/
  const keys = Object.keys(localStorage).filter((key) => isOurs.test(key))
  for (const key of keys) {
    const name = key.slice('vellumtide.'.length, -'.v1'.length)
    const place = name === 'words.brandPicture' ? 'prompt' : name
    const stored = readStored(key)
    for (const [subject, value] of Object.entries(place === 'newBrand' ? { '': stored } : stored)) {
      if (found.has(rowKey(place, subject))) continue
      found.set(rowKey(place, subject), JSON.stringify(value))
      changed.set(rowKey(place, subject), { place, subject, value: () => value })
    }
  }
  if (await save()) for (const key of keys) localStorage.removeItem(key)
}
