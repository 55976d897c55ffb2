import { useToast } from '@nuxt/ui/composables'
import { computed, ref, shallowRef } from 'vue'
import type { MediaListPage } from '#bridge/media.ts'
import type { MediaColor, MediaTagFilter } from '#shared/media/media-tags.ts'
import { keptFailureText } from '../base/failure-text.ts'
import { translate } from '../messages.ts'
import type { TagKey, TagValue } from './library-tag-labels.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'

/** Names in one tagging request: small enough for the progress to move and for a stop to be quick. */
const TAG_RUN_CHUNK = 6
/** What the model takes for looking at one image, roughly. */
const TAG_CENTS_PER_IMAGE = 0.025

const NO_TAGS = { colors: [], subjects: [], mediums: [] }

export type LibraryTags = ReturnType<typeof useLibraryTags>

/** The tag filter of one library tab, and the tagging of its files. Call it while a component is set up. */
export function useLibraryTags(reload: () => Promise<unknown>) {
  const toast = useToast()
  const { tagSavedFiles } = useMediaFiles()
  const filter = shallowRef<MediaTagFilter>({ ...NO_TAGS, colorMode: 'any' })
  const active = computed(
    () => filter.value.colors.length + filter.value.subjects.length + filter.value.mediums.length > 0,
  )
  const untaggedTotal = ref(0)
  const untaggedNext = shallowRef<string[]>([])
  const progress = shallowRef<{ done: number; total: number } | null>(null)
  let run = new AbortController()

  function toggle<Key extends TagKey>(key: Key, value: TagValue<Key>): void {
    const chosen: readonly TagValue[] = filter.value[key]
    const next = chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value]
    filter.value = { ...filter.value, [key]: next }
  }

  async function tagNext(): Promise<void> {
    const names = untaggedNext.value
    if (progress.value || names.length === 0) return
    run = new AbortController()
    const { signal } = run
    let failed = 0
    let refusal: string | undefined
    for (let done = 0; done < names.length && !signal.aborted; done += TAG_RUN_CHUNK) {
      progress.value = { done, total: names.length }
      const group = names.slice(done, done + TAG_RUN_CHUNK)
      const answer = await tagSavedFiles(group).catch(() => null)
      failed += answer?.ok ? answer.failed : group.length
      if (answer?.ok) refusal ??= answer.refusal
    }
    progress.value = null
    if (signal.aborted) return
    if (failed > 0) {
      toast.add({
        title: translate('library.tags.failed', { count: failed }),
        description: refusal && keptFailureText(refusal),
        icon: 'i-ph-warning-circle',
        color: 'error',
      })
    }
    await reload()
  }

  return {
    filter,
    active,
    untaggedTotal,
    untaggedNext,
    progress,
    /** For a listing request, which carries no filter while nothing is chosen. */
    payload: (): MediaTagFilter | undefined => (active.value ? structuredClone(filter.value) : undefined),
    toggle,
    setColorMode(colorMode: MediaTagFilter['colorMode']): void {
      filter.value = { ...filter.value, colorMode }
    },
    onlyColor(color: MediaColor): void {
      filter.value = { ...filter.value, colors: [color] }
    },
    clear(): void {
      filter.value = { ...NO_TAGS, colorMode: filter.value.colorMode }
    },
    absorb(listed: MediaListPage): void {
      untaggedTotal.value = listed.untaggedTotal
      untaggedNext.value = listed.untaggedNext
    },
    tagNext,
    /** The run ends after the request underway, without a word. */
    stop(): void {
      run.abort()
    },
  }
}

export function estimatedTaggingCents(imageCount: number): number {
  return Math.max(1, Math.ceil(imageCount * TAG_CENTS_PER_IMAGE))
}
