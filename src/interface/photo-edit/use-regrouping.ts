/*
 * Returns a function that puts the given regions into another group or a new one, and replaces the
 * list only if every instruction that results fits the limit; otherwise the list stays as it was
 * and a toast tells why.
 */
import { useToast } from '@nuxt/ui/composables'
import type { Ref } from 'vue'
import { PHOTO_EDIT_INSTRUCTION_LIMIT, type PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'
import { translate } from '../messages.ts'
import { regroupRegions } from './region-geometry.ts'

/** Regions with more words than one edit can have stay apart: none of them may get lost. */
export function useRegrouping(regions: Ref<PhotoEditRegion[]>) {
  const toast = useToast()
  return (indexes: readonly number[], target: number | 'new'): void => {
    const regrouped = regroupRegions(regions.value, indexes, target)
    // Exactly at the limit still passes.
    if (regrouped.every(({ instruction }) => instruction.length <= PHOTO_EDIT_INSTRUCTION_LIMIT)) {
      regions.value = regrouped
      return
    }
    toast.add({
      id: 'photo-edit-words',
      title: translate('photoEdit.joinedTooLong', { max: PHOTO_EDIT_INSTRUCTION_LIMIT }),
      icon: 'i-ph-info',
      color: 'neutral',
    })
  }
}
