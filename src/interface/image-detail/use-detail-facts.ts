/*
 * Gathers what is known of the open image from its block and, where the block carries no
 * generation, from a lookup by file name over the bridge. The file name comes from the generation
 * or else the file info, and a new name sets off reading the size and the favourite mark. Requests
 * can overlap when the user moves on quickly, so each answer is checked against the newest
 * question before it is shown.
 */
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { bridge } from '../bridge.ts'
import { type FeedBlock, feedGenerationOf, type FeedGeneration } from '#interface/generation/feed-blocks.ts'
import { useKnownModels } from '#interface/account/known-models.ts'
import { useImageDetailDrawer } from '#interface/generation/use-image-detail-drawer.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'

interface ImageInfo {
  width: number | null
  height: number | null
  size: number
}

/** What is known of the open image: how it was made, its file and its size. Late answers for another are dropped. */
export function useDetailFacts(block: Ref<FeedBlock | null>) {
  const { modelNames, refresh: refreshModels } = useKnownModels()
  const fileInfo = computed(() => block.value?.fileInfo)
  const foundGeneration = shallowRef<FeedGeneration>()
  const isLookingUp = ref(false)
  const generation = computed(() => block.value?.generation ?? foundGeneration.value)
  const fileName = computed(() => generation.value?.fileName ?? fileInfo.value?.fileName ?? null)
  const imageInfo = shallowRef<ImageInfo>()

  // Undefined when the block brings its own generation, so only a bare file is looked up. Since
  // the name is watched and not the block, a block replaced under the same name starts no second
  // lookup.
  watch(
    () => (block.value?.generation ? undefined : fileInfo.value?.fileName),
    async (name, _before, onCleanup) => {
      let isCurrent = true
      onCleanup(() => (isCurrent = false))
      foundGeneration.value = undefined
      isLookingUp.value = name !== undefined
      if (name === undefined) return
      // The names are needed to turn the record into what is shown, so an empty list is filled
      // first.
      if (modelNames.value.size === 0) await refreshModels()
      const answer = await bridge.getGenerationByFileName(name).catch(() => undefined)
      // The newer run has already set `isLookingUp` for its own name, so an outdated one must not
      // touch it.
      if (!isCurrent) return
      if (answer?.ok) foundGeneration.value = feedGenerationOf(answer.image, modelNames.value)
      isLookingUp.value = false
    },
    { immediate: true },
  )

  watch(
    fileName,
    async (name, _before, onCleanup) => {
      let isCurrent = true
      onCleanup(() => (isCurrent = false))
      imageInfo.value = undefined
      if (!name) return
      const answer = await bridge.mediaImageInfo(name).catch(() => undefined)
      if (isCurrent && answer?.ok) imageInfo.value = answer
    },
    { immediate: true },
  )

  return { fileInfo, generation, isLookingUp, fileName, imageInfo, ...useFavorite(block, fileName) }
}

function useFavorite(block: Ref<FeedBlock | null>, fileName: Ref<string | null>) {
  const media = useMediaFiles()
  const { notifyFavoriteChanged } = useImageDetailDrawer()
  const isFavorite = ref(false)
  const favoriteBusy = ref(false)
  /** Only the answer to the newest question or change counts. */
  let latest = 0

  watch(
    fileName,
    async (name) => {
      const turn = ++latest
      const known = block.value?.fileInfo?.isFavorite
      isFavorite.value = known ?? false
      // A known false counts as an answer too; only undefined leads to a question.
      if (!name || known !== undefined) return
      const answer = await bridge.isMediaFavorite(name).catch(() => undefined)
      if (turn === latest) isFavorite.value = answer?.ok === true && answer.isFavorite
    },
    { immediate: true },
  )

  async function toggleFavorite(): Promise<void> {
    const name = fileName.value
    if (!name || favoriteBusy.value) return
    favoriteBusy.value = true
    // Taking a new turn also outdates a question still under way, whose answer would otherwise
    // overwrite the change.
    const turn = ++latest
    const before = isFavorite.value
    isFavorite.value = !before
    const stored = await media.setSavedFileFavorite(name, !before).catch((error: unknown) => {
      console.error('Favorite update failed:', error)
      return null
    })
    // Null means that storing failed and brings the old mark back, while a stored false is kept.
    if (turn === latest) isFavorite.value = stored ?? before
    if (stored !== null) await notifyFavoriteChanged(name, stored)
    favoriteBusy.value = false
  }

  return { isFavorite, favoriteBusy, toggleFavorite }
}
