// eslint-disable-next-line no-control-regex
const REFUSED_IN_FILE_NAMES = /[\\/:*?"<>|\u0000-\u001f]+/g

/** A display name as the beginning of a file name, on every system. */
export function fileStem(name: string, fallback = 'Brand'): string {
  return name.replaceAll(REFUSED_IN_FILE_NAMES, ' ').replaceAll(/\s+/g, ' ').trim() || fallback
}
