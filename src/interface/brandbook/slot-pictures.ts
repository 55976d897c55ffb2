import { type BrandbookState, brandbookFileRef, fileOfRef } from '#shared/brandbook/brandbook-state.ts'
import type { MoodImage } from '#shared/brands/brands.ts'

export type BookImage = MoodImage & { fileName: string }

export interface BookPictures {
  images: readonly MoodImage[]
  state: BrandbookState | null
  patternShots?: readonly MoodImage[]
}

/** Stands for a media file where an image of the board is expected. */
export function fileRefImage(reference: string): BookImage | null {
  const fileName = fileOfRef(reference)
  if (!fileName) return null
  return {
    id: reference,
    status: 'completed',
    fileName,
    model: '',
    modelLabel: '',
    title: '',
    prompt: '',
    error: null,
  }
}

/** Which picture goes where. The order of asking decides: each one is used only once while there are others. */
export function createSlotPictures(images: readonly MoodImage[], state: BrandbookState | null) {
  const usable = images.filter(({ disliked, purpose }) => !disliked && purpose !== 'pattern')
  const ready = usable.filter(
    (image): image is BookImage => image.status === 'completed' && Boolean(image.fileName),
  )
  const pool = ready.toReversed()
  const clean = pool.filter(({ kind }) => kind === 'clean')
  const preferred = clean.length > 0 ? clean : pool

  const { picks, pending } = readPicks(state, usable, ready)
  const used = new Set(picks.values())
  const placed = new Map<string, string>()

  function place(slot: string, fileName: string): string {
    placed.set(slot, fileName)
    return fileName
  }

  return {
    picks,
    pending,
    /** What the book placed by itself. */
    placed,
    pool,
    isUsed: (fileName: string) => used.has(fileName),

    /** For a slot that must have a picture, if there is any. */
    take(slot: string): string | null {
      const picked = picks.get(slot)
      if (picked) return picked
      const image = preferred.find(({ fileName }) => !used.has(fileName)) ?? preferred[0]
      if (!image) return null
      used.add(image.fileName)
      return place(slot, image.fileName)
    },

    /** Doesn't keep the picture from other pages. */
    borrow(slot: string): string | null {
      return picks.get(slot) ?? preferred[0]?.fileName ?? null
    },

    /** A row of pictures beside colours: each as different as possible, whoever else shows them. */
    takeRow(slots: readonly string[]): string[] {
      const row = [...preferred, ...pool.filter((image) => !preferred.includes(image))]
      return slots.flatMap((slot, index) => {
        const image = row[index % row.length]
        return picks.get(slot) ?? (image ? place(slot, image.fileName) : [])
      })
    },
  }
}

function readPicks(
  state: BrandbookState | null,
  usable: readonly MoodImage[],
  ready: readonly BookImage[],
): { picks: Map<string, string>; pending: string[] } {
  const picks = new Map<string, string>()
  const pending: string[] = []
  const fileOf = (id: string) => fileOfRef(id) ?? ready.find((image) => image.id === id)?.fileName
  for (const [slot, ids] of Object.entries(state?.images ?? {})) {
    if (usable.some(({ id, status }) => id === ids[0] && status === 'processing')) pending.push(slot)
    const picked = ids.map(fileOf).find((fileName) => fileName !== undefined)
    if (picked) picks.set(slot, picked)
  }
  for (const [slot, reference] of Object.entries(state?.layout?.slots ?? {})) {
    const remembered = fileOfRef(reference)
    if (remembered && !picks.has(slot) && !pending.includes(slot)) picks.set(slot, remembered)
  }
  return { picks, pending }
}

export function layoutRefs(placed: ReadonlyMap<string, string>): Record<string, string> {
  return Object.fromEntries([...placed].map(([slot, fileName]) => [slot, brandbookFileRef(fileName)]))
}

/** The book as if they had never been there: others take their places. What is stored keeps them, should they return. */
export function leaveOutPictures<Book extends BookPictures>(book: Book, deleted: ReadonlySet<string>): Book {
  const { images, state, patternShots } = book
  const isThere = (reference: string) => !deleted.has(fileOfRef(reference) ?? '')
  const isStored = ({ fileName }: MoodImage) => !deleted.has(fileName ?? '')
  return {
    ...book,
    images: images.filter(isStored),
    ...(patternShots && { patternShots: patternShots.filter(isStored) }),
    state: state && {
      ...state,
      images: Object.fromEntries(
        Object.entries(state.images).map(([slot, references]) => [slot, references.filter(isThere)]),
      ),
      ...(state.layout && {
        layout: {
          slots: Object.fromEntries(
            Object.entries(state.layout.slots).filter(([, reference]) => isThere(reference)),
          ),
          gallery: state.layout.gallery.filter(isThere),
        },
      }),
    },
  }
}
