import { runCutoutJob } from '#main/library/local-jobs.ts'
import { CUTOUT_FILE_PREFIX, CUTOUT_RECIPE_ID } from '#shared/media/cutout-recipe.ts'
import type { SocialPoolEntry } from './pool-entries.ts'

/**
 * Takes the background out of the pictures that the writer of a layout named in `cutoutSlots`. One that can't be cut
 * out stays as it is: the layout is good enough for both.
 */
export async function materializeSocialCutouts(
  written: { cutoutSlots?: unknown },
  pool: readonly SocialPoolEntry[],
): Promise<SocialPoolEntry[]> {
  const cutOut = [...pool]
  for (const slot of wantedSlots(written.cutoutSlots)) {
    const entry = pool[slot]
    if (entry && !entry.pending && !entry.fileName.startsWith(CUTOUT_FILE_PREFIX)) {
      // One after the other: each takes the whole computer.
      cutOut[slot] = await withoutBackground(entry, slot)
    }
  }
  return cutOut
}

function wantedSlots(slots: unknown): Set<number> {
  return new Set(Array.isArray(slots) ? slots.filter((slot) => typeof slot === 'number') : [])
}

async function withoutBackground(entry: SocialPoolEntry, slot: number): Promise<SocialPoolEntry> {
  try {
    const { fileName, width, height } = await runCutoutJob({
      fileName: entry.fileName,
      recipeId: CUTOUT_RECIPE_ID,
      recipeTitle: 'Social post cutout',
      label: entry.title || 'Social post background removal',
      autoCrop: false,
      keyed: false,
    })
    return { ...entry, fileName, width, height }
  } catch (error) {
    console.warn('[social-cutout] kept the original picture for slot', slot, error)
    return entry
  }
}
