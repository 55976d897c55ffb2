import { readFile, stat } from 'node:fs/promises'
import { createSlots } from '#main/core/call-slots.ts'
import { mediaFileSizes } from '#main/media/media-files.ts'
import { resolveMediaFilePath } from '#main/media/media-folder.ts'
import { mediaTagQuestions } from '#main/media/media-tag-questions.ts'
import { hasMediaTags, writeMediaTags } from '#main/media/media-tags.ts'
import { openFitted } from '#main/media/open-image.ts'
import { decide, tobrinImageAsset } from '#main/spending/models/decisions.ts'
import { isAccountFailure } from '#shared/account/openrouter-errors.ts'
import {
  isMediaMedium,
  MEDIA_SUBJECTS,
  MEDIA_TAGS_TASK_KEY,
  mediaColorForRgb,
  SUBJECT_MIN_PROBABILITY,
  topMediaColors,
  type MediaColor,
  type MediaTags,
} from '#shared/media/media-tags.ts'

const TAG_CONCURRENCY = 2
const TAG_TIMEOUT_MS = 20_000
/** Marks the tagging that the library page asks for in the cost log. */
const PAGE_TASK_KEY = 'library-tags-page'
/** Colours are measured on the image fitted into a square of this many pixels a side. */
const COLOR_SAMPLE = 64
const VISIBLE_ALPHA = 128

interface Tagging {
  ok: boolean
  /** Why the account refuses, which holds for every file. */
  refusal?: string | undefined
}

const slots = createSlots(TAG_CONCURRENCY)
/** By file name: a second request waits for the first instead of paying again. */
const running = new Map<string, Promise<Tagging>>()

/** Tags the files that still need it and waits for them. */
export async function tagMediaFiles(
  fileNames: string[],
): Promise<{ ok: true; tagged: number; failed: number; refusal?: string }> {
  const present = Object.keys(await mediaFileSizes([...new Set(fileNames)]))
  const untagged = present.filter((name) => running.has(name) || !hasMediaTags(name))
  const results = await Promise.all(untagged.map((name) => queueTagging(name, PAGE_TASK_KEY)))
  const tagged = results.filter(({ ok }) => ok).length
  const refusal = results.find((result) => result.refusal)?.refusal
  return { ok: true, tagged, failed: results.length - tagged, ...(refusal && { refusal }) }
}

/** For a new file: nobody waits for its tags. */
export function tagGeneratedMediaFile(fileName: string): void {
  if (!hasMediaTags(fileName)) void queueTagging(fileName, MEDIA_TAGS_TASK_KEY)
}

function queueTagging(fileName: string, taskKey: string): Promise<Tagging> {
  const earlier = running.get(fileName)
  if (earlier) return earlier
  const tagging = slots
    .run(() => tagOne(fileName, taskKey))
    .catch((error: unknown) => {
      console.error('[media-tags]', fileName, error)
      return { ok: false }
    })
    .finally(() => running.delete(fileName))
  running.set(fileName, tagging)
  return tagging
}

/** Done when the model answered. Without its answer the file keeps its colours and is offered again. */
export async function tagOne(fileName: string, taskKey: string): Promise<Tagging> {
  const path = await resolveMediaFilePath(fileName)
  const file = path.ok ? await stat(path.fullPath).catch(() => null) : null
  // An empty file only holds a name until its picture is written.
  if (!path.ok || !file?.size) return { ok: false }
  const colors = await measureColors(path.fullPath).catch(() => null)
  const seen = colors ? await askTobrin(fileName, taskKey) : NOTHING_SEEN
  // Deleted or replaced meanwhile: these are the tags of another picture.
  if ((await stat(path.fullPath).catch(() => null))?.mtimeMs !== file.mtimeMs) return { ok: false }
  writeMediaTags(fileName, {
    colors: colors ?? [],
    subjects: seen.subjects,
    medium: seen.medium,
  })
  return { ok: colors !== null && seen.subjects !== null, refusal: seen.refusal }
}

export async function measureColors(path: string): Promise<MediaColor[]> {
  const size = { width: COLOR_SAMPLE, height: COLOR_SAMPLE, fit: 'inside' } as const
  const image = await openFitted(await readFile(path), size)
  const pixels = await image.toColourspace('srgb').ensureAlpha().raw().toBuffer()
  const counts = new Map<MediaColor, number>()
  for (let at = 0; at < pixels.length; at += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = pixels.subarray(at, at + 4)
    if (alpha < VISIBLE_ALPHA) continue
    const color = mediaColorForRgb(red, green, blue)
    counts.set(color, (counts.get(color) ?? 0) + 1)
  }
  return topMediaColors(counts)
}

type Seen = Pick<MediaTags, 'subjects' | 'medium'> & Pick<Tagging, 'refusal'>

const NOTHING_SEEN: Seen = { subjects: [], medium: null }

/** `subjects` are null when the model could not be asked: no key, no credits, no answer in time. */
export async function askTobrin(fileName: string, taskKey: string): Promise<Seen> {
  const image = await tobrinImageAsset(fileName)
  if (!image) return NOTHING_SEEN
  const decision = await decide({
    state: { image: image.ref },
    assets: { [image.ref]: image.asset },
    questions: mediaTagQuestions(),
    taskLabel: 'Library tags',
    taskKey,
    source: 'ui',
    prompt: `Library tags: ${fileName}`,
    timeoutMs: TAG_TIMEOUT_MS,
  })
  if (!decision.ok) {
    console.error('[media-tags]', fileName, decision.error)
    const refusal = isAccountFailure(decision.errorCategory) ? decision.error : undefined
    return { subjects: null, medium: null, refusal }
  }
  const { answers } = decision
  const medium = answers['medium']?.choice
  return {
    subjects: MEDIA_SUBJECTS.filter((subject) => (answers[subject]?.noul ?? 0) >= SUBJECT_MIN_PROBABILITY),
    medium: isMediaMedium(medium) ? medium : null,
  }
}
