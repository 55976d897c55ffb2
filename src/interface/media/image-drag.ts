/** Carries the name of an image of the media library within the studio. */
const IMAGE_NAME_TYPE = 'application/x-ostrivel-image-name'

/** Other applications receive the bare file name. */
export function setImageDragData({ dataTransfer }: DragEvent, fileName: string): void {
  if (!dataTransfer || !fileName) return
  dataTransfer.effectAllowed = 'copy'
  dataTransfer.setData(IMAGE_NAME_TYPE, fileName)
  dataTransfer.setData('text/plain', fileName)
}

/** The dragged image of the library. It goes before any files of the same drag. */
export function readImageDragName(data: DataTransfer | null): string | null {
  return data?.getData(IMAGE_NAME_TYPE) || null
}

/** Before the drop nobody can tell whether files are images, so any file is welcome. */
export function acceptsImageDrop(data: DataTransfer | null): boolean {
  if (!data) return false
  return (
    data.types.includes(IMAGE_NAME_TYPE) ||
    data.types.includes('Files') ||
    Array.from(data.items).some(({ type }) => type.startsWith('image/'))
  )
}

export function imageFilesFrom(data: DataTransfer | null): File[] {
  return Array.from(data?.files ?? []).filter(({ type }) => type.startsWith('image/'))
}
