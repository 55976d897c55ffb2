/*
 * Edits the `logoVariants` of one brand: a file each for the negative and mono versions, and a
 * list of coloured files with optional names. Every edit builds a whole new object from the
 * current `variants` and passes through `change`, which stores it unless the brand's logo was
 * replaced in the meantime. The drawer works on one coloured variant, or on none when a new one is
 * begun, and its draft text is kept per logo and variant. A successful save or removal clears that
 * draft and closes the drawer.
 */
import { computed, ref, shallowRef } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { waitingWords } from '#interface/base/waiting-words.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import type { BrandLogoVariants } from '#shared/brands/brand-fields.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'

/** A version for dark grounds, and one in one colour. */
export type LogoVersion = 'negative' | 'mono'

export interface EditedLogoVariant {
  fileName: string
  svg: string
  /** Its place among the brand's coloured variants. */
  index: number
  name: string
}

const drafts = waitingWords('logoVariant')

/** Other versions of the brand's logo. They belong to one logo: a new one that came in meanwhile stays without them. */
export function useLogoVersions({ brandId, brand, run }: BrandWorkspace) {
  const api = useBrandsApi()
  const { notifyError } = useNotify()
  const { saveLogoVariant } = useMediaFiles()
  const isSaving = ref(false)
  const variants = computed<BrandLogoVariants>(() => brand.value?.logoVariants ?? {})

  async function saveVersion(version: LogoVersion, file: File): Promise<void> {
    await change(async () => {
      const fileName = await storeFile(file)
      // A null from `storeFile` passes straight through, so `change` ends without an update. The
      // variants are read after the upload and so include what changed during it.
      return fileName && { ...variants.value, [version]: fileName }
    })
  }

  async function removeVersion(version: LogoVersion): Promise<void> {
    const { [version]: _, ...others } = variants.value
    await change(async () => others)
  }

  const drawerOpen = ref(false)
  const edited = shallowRef<EditedLogoVariant | null>(null)

  // The logo is part of the key, so a draft written for one logo doesn't turn up under the next.
  const draftId = computed(() => `${logoKey()}|${edited.value?.fileName ?? ''}`)
  const draft = computed({
    get: () => drafts.for(draftId.value),
    set: (text) => drafts.keep(draftId.value, text),
  })

  function closeDrawer(): void {
    // `edited` still names the variant here, so the text is cleared under the key it was written
    // for.
    draft.value = ''
    drawerOpen.value = false
  }

  function openDrawer(variant: EditedLogoVariant | null): void {
    edited.value = variant
    drawerOpen.value = true
  }

  async function saveColored({ svg, name }: { svg: string; name: string }): Promise<void> {
    // Held from before the upload, because `openDrawer` can set another variant while it runs.
    const before = edited.value
    const isSaved = await change(async () => {
      const fileName =
        before?.svg === svg
          ? before.fileName
          : await storeFile(new File([svg], 'logo-variant.svg', { type: 'image/svg+xml' }))
      return fileName && withColored(variants.value, before, fileName, name)
    })
    if (isSaved) closeDrawer()
  }

  async function removeColored(): Promise<void> {
    const before = edited.value
    if (!before) return
    const { colored = [], names = {} } = variants.value
    const { [before.fileName]: _, ...otherNames } = names
    const isSaved = await change(async () => ({
      ...variants.value,
      colored: colored.filter((file) => file !== before.fileName),
      names: otherNames,
    }))
    if (isSaved) closeDrawer()
  }

  async function storeFile(file: File): Promise<string | null> {
    const answer = await saveLogoVariant(file)
    if (answer.ok) return answer.fileName
    notifyError(answer)
    return null
  }

  // Resolves to true only once the update was accepted. An empty result from `next` or another
  // logo by then gives false without a message; a thrown error is told here.
  async function change(next: () => Promise<BrandLogoVariants | null | ''>): Promise<boolean> {
    const logo = logoKey()
    isSaving.value = true
    try {
      const logoVariants = await next()
      if (!logoVariants || logoKey() !== logo) return false
      return (await run(() => api.update(brandId, { logoVariants }))) !== null
    } catch (error) {
      notifyError(error)
      return false
    } finally {
      isSaving.value = false
    }
  }

  function logoKey(): string {
    return `${brandId}|${brand.value?.logoSvgFileName ?? ''}`
  }

  return {
    isSaving,
    variants,
    saveVersion,
    removeVersion,
    drawerOpen,
    edited,
    draft,
    openDrawer,
    saveColored,
    removeColored,
  }
}

/** The new file takes the place and the name of the one it was made from. */
export function withColored(
  variants: BrandLogoVariants,
  before: EditedLogoVariant | null,
  fileName: string,
  name: string,
): BrandLogoVariants {
  const { colored = [], names = {} } = variants
  // Place and file name must both match, as the list may have changed since the drawer opened.
  // With ['a', 'b'], replacing 'b' at index 1 by 'c' gives ['a', 'c']; if index 1 now holds
  // something else, 'c' is appended.
  const replaces = before !== null && colored[before.index] === before.fileName
  const { [before?.fileName ?? '']: _, ...otherNames } = names
  return {
    ...variants,
    colored: replaces ? colored.with(before.index, fileName) : [...colored, fileName],
    names: name ? { ...otherNames, [fileName]: name } : otherNames,
  }
}
