import { computed, ref, type Ref } from 'vue'
import { bridge } from '../bridge.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import { useUploads } from '#interface/media/use-uploads.ts'

/** The image of a logo and the drawing that belongs to it. */
export interface LogoMetadata {
  fileName: string | null
  logoSvgFileName: string | null
}

export interface ReferencePickingOptions {
  max: number
  kind: 'reference' | 'logo'
  /** A logo goes to the owner as a file, to be saved later. */
  deferLogoSave: boolean
}

export interface ReferencePickingEvents {
  logoMetadata: (metadata: LogoMetadata) => void
  logoFile: (file: File) => void
  /** The one image that was wanted is chosen. */
  done: () => void
  /** So many new files are being taken in. Gives the names of those that could be, also when the picker is gone. */
  uploading: (saving: Promise<string[]>, count: number) => void
  /** New files are in the library. */
  uploaded: () => void
}

/** Choosing references, or a logo, from the library and from the computer. Call it while a component is set up. */
export function useReferencePicking(
  selection: Ref<string[]>,
  options: () => ReferencePickingOptions,
  events: ReferencePickingEvents,
) {
  const media = useMediaFiles()
  const { saveAll } = useUploads()
  const capacity = computed(() => Math.max(0, options().max))
  const single = computed(() => capacity.value === 1)
  const isLogo = computed(() => options().kind === 'logo')
  const busy = ref(false)

  async function toggle(fileName: string): Promise<void> {
    if (selection.value.includes(fileName)) {
      selection.value = selection.value.filter((name) => name !== fileName)
      if (isLogo.value) events.logoMetadata({ fileName: null, logoSvgFileName: null })
    } else if (!single.value) {
      add([fileName])
    } else if (isLogo.value) {
      await whileBusy(() => chooseLogo(fileName))
    } else {
      chooseOnly(fileName)
    }
  }

  function add(fileNames: readonly string[]): void {
    const added = fileNames.filter((name) => !selection.value.includes(name))
    const free = Math.max(0, capacity.value - selection.value.length)
    selection.value = [...selection.value, ...added.slice(0, free)]
  }

  function chooseOnly(fileName: string): void {
    selection.value = [fileName]
    events.done()
  }

  /** An image whose drawing lies beside it is a logo already; anything else is taken in as a new one. */
  async function chooseLogo(fileName: string): Promise<void> {
    const drawing = fileName.replace(/\.[^.]*$/, '.svg')
    if (!/\.svg$/i.test(fileName) && (await media.savedFileExists(drawing))) {
      events.logoMetadata({ fileName, logoSvgFileName: drawing })
      chooseOnly(fileName)
    } else {
      await importLogo(fileName)
    }
  }

  async function importLogo(fileName: string): Promise<void> {
    const file = await bridge.readMediaFileBytes(fileName)
    if (!file.ok) return
    if (options().deferLogoSave) {
      events.logoFile(new File([new Uint8Array(file.data)], fileName, { type: file.mimeType }))
      events.done()
      return
    }
    const saved = await bridge.saveLogoFile(fileName, file.data)
    if (!saved.ok) return
    events.logoMetadata({ fileName: saved.fileName, logoSvgFileName: saved.logoSvgFileName })
    chooseOnly(saved.fileName)
  }

  async function upload(files: readonly File[]): Promise<void> {
    const free = Math.max(0, capacity.value - selection.value.length)
    const taken = files.slice(0, single.value ? 1 : free)
    const [first] = taken
    if (!first) return
    if (isLogo.value && options().deferLogoSave) {
      events.logoFile(first)
      events.done()
      return
    }
    await whileBusy(async () => {
      const saving = saveUploads(taken)
      events.uploading(saving, taken.length)
      await saving
    })
  }

  async function saveUploads(files: readonly File[]): Promise<string[]> {
    const saved: { fileName: string; logoSvgFileName?: string }[] = isLogo.value
      ? await saveAll(files, media.saveLogoUpload)
      : await saveAll(files, media.saveReferenceUpload)
    const names = saved.map(({ fileName }) => fileName)
    const [first] = saved
    if (!first) return names
    events.uploaded()
    if (single.value) {
      const { fileName, logoSvgFileName = null } = first
      if (isLogo.value) events.logoMetadata({ fileName, logoSvgFileName })
      chooseOnly(fileName)
    } else {
      add(names)
    }
    return names
  }

  /** A failure leaves everything as it was. */
  async function whileBusy(work: () => Promise<void>): Promise<void> {
    busy.value = true
    try {
      await work()
    } catch {
      // As with a refusal, the picker simply stays open.
    } finally {
      busy.value = false
    }
  }

  return { capacity, single, busy, toggle, upload }
}
