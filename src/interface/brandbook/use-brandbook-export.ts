import { nextTick, ref } from 'vue'
import type { BrandbookExport } from '#bridge/brandbook.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { bridge } from '#interface/bridge.ts'
import { brandName } from '#interface/brands/brand-name.ts'
import { translate } from '#interface/messages.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import type { Brandbook } from './use-brandbook.ts'

/** The rules for paper hold only while the page's root has this class. */
const PRINTING = 'bb-printing'

/** Saves a book as a file: the main process prints a copy that stands in the window meanwhile. */
export function useBrandbookExport(
  { plan, logoReady }: Pick<Brandbook, 'plan' | 'logoReady'>,
  { brand, images }: { brand: () => Brand; images: () => readonly MoodImage[] },
) {
  const { notifyError, notifySuccess } = useNotify()
  const exporting = ref<BrandbookExport['format'] | null>(null)
  const isPrinting = ref(false)
  const printCopy = ref<HTMLElement | null>(null)

  async function save(format: BrandbookExport['format']): Promise<void> {
    if (exporting.value) return
    exporting.value = format
    isPrinting.value = true
    document.documentElement.classList.add(PRINTING)
    // The file is called after it, whatever the user names it.
    const windowTitle = document.title
    document.title = `${brandName(brand())} brandbook`
    try {
      await nextTick()
      await logoReady()
      await nextTick()
      if (printCopy.value) await everythingShown(printCopy.value)
      const answer = await bridge.exportBrandbook({
        brandId: brand().id,
        format,
        imageFileNames: fileNames(),
      })
      if (answer.ok) notifySuccess(translate('brands.brandbook.exported'), answer.exportedPath)
      else if (!answer.canceled) notifyError(answer)
    } catch (error) {
      notifyError(error)
    } finally {
      document.documentElement.classList.remove(PRINTING)
      document.title = windowTitle
      isPrinting.value = false
      exporting.value = null
    }
  }

  function fileNames(): string[] {
    const board = images()
      .filter(({ status, disliked }) => status === 'completed' && !disliked)
      .map(({ fileName }) => fileName)
    const patterns = plan.value.pages.map((page) => (page.kind === 'pattern' ? page.image : null))
    const names = [...board, ...plan.value.picks.values(), ...patterns]
    return [...new Set(names)].filter((name) => name !== null)
  }

  return { exporting, isPrinting, printCopy, save }
}

/** Pictures are loaded and decoded, letters have arrived, and all of it has been painted. */
async function everythingShown(book: HTMLElement): Promise<void> {
  await Promise.all(
    Array.from(book.querySelectorAll('img'), async (image) => {
      if (!image.complete) {
        await new Promise((resolve) => {
          for (const end of ['load', 'error']) image.addEventListener(end, resolve, { once: true })
        })
      }
      // One that can't be shown leaves its place empty.
      await image.decode().catch(() => {})
    }),
  )
  await document.fonts.ready
  for (let frame = 0; frame < 2; frame += 1) await new Promise(requestAnimationFrame)
}
