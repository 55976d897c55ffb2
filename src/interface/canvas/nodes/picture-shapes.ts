import { shallowReactive } from 'vue'

/** Width divided by height. A node that comes back into view has its size at once, and its lines don't jump. */
const shapes = shallowReactive(new Map<string, number>())

export function pictureShape(source: string): number | undefined {
  return shapes.get(source)
}

export function notePictureShape(source: string, { naturalWidth, naturalHeight }: HTMLImageElement): void {
  if (naturalWidth > 0 && naturalHeight > 0) shapes.set(source, naturalWidth / naturalHeight)
}
