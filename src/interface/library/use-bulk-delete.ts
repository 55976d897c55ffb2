/*
 * Keeps the selection on a library page and deletes the selected files after a question. `ask`
 * freezes the selected names in `toDelete`, `remove` works through the names it is given, and the
 * page is told which files are gone. Full success ends the selection mode; otherwise just the
 * failed files stay selected, ready for another try.
 */
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { forgetDeletedImage } from '#interface/generation/seen-feed.ts'

interface BulkDeleteOptions {
  /** The images on the page, in their order. */
  imageNames: Readonly<Ref<readonly string[]>>
  /** The files are gone: the page behind needs to follow. */
  afterDeletion: (deleted: readonly string[]) => Promise<unknown>
  showFailure: (text: string | null) => void
}

/** Selecting images of a library page and deleting them together. Call it while a component is set up. */
export function useBulkDelete({ imageNames, afterDeletion, showFailure }: BulkDeleteOptions) {
  const selecting = ref(false)
  const selected = ref<ReadonlySet<string>>(new Set())
  /** The images that are asked about. */
  const toDelete = shallowRef<readonly string[] | null>(null)
  const deleting = ref(false)

  // Filtering the page's names gives the page's order, not the order of clicking, and leaves out
  // names that are no longer there.
  const selectedNames = computed(() => imageNames.value.filter((name) => selected.value.has(name)))
  const allSelected = computed(() => selectedNames.value.length === imageNames.value.length)

  // When the list changes, names that left the page are unselected, so they can't be deleted
  // unseen later.
  watch(imageNames, (names) => {
    if (names.length === 0) leave()
    else selected.value = new Set(selectedNames.value)
  })

  function leave(): void {
    selecting.value = false
    toDelete.value = null
    selected.value = new Set()
  }

  function toggle(name: string): void {
    const others = [...selected.value].filter((other) => other !== name)
    // A new set each time, as the type is read-only and a change is made by replacing it.
    selected.value = new Set(selected.value.has(name) ? others : [...others, name])
  }

  async function remove(names: readonly string[]): Promise<void> {
    deleting.value = true
    showFailure(null)
    const failures = new Map<string, string>()
    // One file after the other, and a failure does not stop the rest. If b fails among a, b and c,
    // `afterDeletion` gets a and c, and b stays selected.
    for (const name of names) {
      const failure = await deleteLibraryFile(name)
      if (failure) failures.set(name, failure)
    }
    const deleted = names.filter((name) => !failures.has(name))
    if (deleted.length > 0) await afterDeletion(deleted)
    toDelete.value = null
    deleting.value = false
    if (failures.size === 0) leave()
    else keepFailed(failures)
  }

  function keepFailed(failures: ReadonlyMap<string, string>): void {
    selected.value = new Set(failures.keys())
    // The first entry is a pair of name and reason, which a single failure shows as "name:
    // reason"; several are only counted.
    const [only] = failures
    showFailure(
      only && failures.size === 1
        ? only.join(': ')
        : translate('library.bulkDeleteFailed', { count: failures.size }),
    )
  }

  return {
    selecting,
    selected,
    selectedNames,
    allSelected,
    toDelete,
    deleting,
    toggle,
    leave,
    toggleAll: () => (selected.value = new Set(allSelected.value ? [] : imageNames.value)),
    ask: () => (toDelete.value = selectedNames.value),
    remove,
  }
}

/** Answers why the file could not be deleted, or null when it is gone. */
export async function deleteLibraryFile(fileName: string): Promise<string | null> {
  const failedText = translate('common.deleteFailed')
  try {
    const answer = await bridge.deleteMediaFile(fileName)
    // An empty error text would read as success to callers that test for a reason, so the general
    // text replaces it.
    if (!answer.ok) return answer.error || failedText
    forgetDeletedImage(fileName)
    return null
  } catch (cause) {
    return (cause instanceof Error && cause.message) || failedText
  }
}
