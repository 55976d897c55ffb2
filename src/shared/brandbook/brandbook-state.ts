import { isRecord } from '../records.ts'

/** What the user has chosen in a brand's book. */
export interface BrandbookState {
  /** The book without written texts has been on screen. */
  basicSeen: boolean
  /** The look of each page by its id. */
  variants: Record<string, number>
  /** The pictures asked for in each slot, newest first: ids of board images, or file references. */
  images: Record<string, string[]>
  /** Printed on dark paper. */
  dark: boolean
  /** Which pictures the book placed by itself, so that it keeps them. */
  layout?: BrandbookLayout
}

export interface BrandbookLayout {
  slots: Record<string, string>
  gallery: string[]
}

export const EMPTY_BRANDBOOK_STATE: Readonly<BrandbookState> = {
  basicSeen: false,
  variants: {},
  images: {},
  dark: false,
}

export const SLOT_IMAGES_MAX = 3
const ENTRIES_MAX = 80
const VARIANT_MAX = 9
const IMAGE_ID_MAX = 300
const FILE_PREFIX = 'file:'
const STATE_KEY = /^[a-z0-9:-]{1,40}$/

/** Of a page or a slot. */
export function isBrandbookKey(value: unknown): value is string {
  return typeof value === 'string' && STATE_KEY.test(value)
}

/** Names a media file where an image id could stand. */
export function brandbookFileRef(fileName: string): string {
  return `${FILE_PREFIX}${fileName}`
}

/** Null for anything but a file reference. */
export function fileOfRef(reference: string): string | null {
  return reference.startsWith(FILE_PREFIX) ? reference.slice(FILE_PREFIX.length) || null : null
}

/** Whatever comes in, a valid state comes out. */
export function sanitizeBrandbookState(value: unknown): BrandbookState {
  const { basicSeen, variants, images, dark, layout } = isRecord(value) ? value : {}
  return {
    basicSeen: basicSeen === true,
    variants: readEntries(variants, (look) =>
      Number.isInteger(look) && Number(look) >= 0 && Number(look) <= VARIANT_MAX ? Number(look) : null,
    ),
    images: readEntries(images, readImageIds),
    dark: dark === true,
    ...(isRecord(layout) && {
      layout: {
        slots: readEntries(layout['slots'], (reference) => (isFileRef(reference) ? reference : null)),
        gallery: (Array.isArray(layout['gallery']) ? layout['gallery'] : [])
          .filter(isFileRef)
          .slice(0, ENTRIES_MAX),
      },
    }),
  }
}

function readEntries<Value>(value: unknown, read: (entry: unknown) => Value | null): Record<string, Value> {
  const entries = Object.entries(isRecord(value) ? value : {}).slice(0, ENTRIES_MAX)
  return Object.fromEntries(
    entries.flatMap(([key, entry]) => {
      const kept = isBrandbookKey(key) ? read(entry) : null
      return kept === null ? [] : [[key, kept]]
    }),
  )
}

function readImageIds(value: unknown): string[] | null {
  const ids = (Array.isArray(value) ? value : []).filter(
    (id): id is string => typeof id === 'string' && id !== '' && id.length <= IMAGE_ID_MAX,
  )
  return ids.length > 0 ? ids.slice(0, SLOT_IMAGES_MAX) : null
}

function isFileRef(value: unknown): value is string {
  return typeof value === 'string' && value.length <= IMAGE_ID_MAX && fileOfRef(value) !== null
}
