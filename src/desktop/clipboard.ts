/** How the windows' side puts something on the system's clipboard. */
export type ClipboardWriter = (type: ClipboardType, content: Uint8Array) => Promise<void>

export type ClipboardType = 'text/plain' | 'text/html' | 'image/png'

let write: ClipboardWriter = async () => {
  throw new Error('The clipboard needs an open window.')
}

export function setClipboardWriter(given: ClipboardWriter): void {
  write = given
}

export async function writeClipboardText(text: string): Promise<void> {
  await write('text/plain', Buffer.from(text, 'utf8'))
}

export async function writeClipboardPng(png: Uint8Array): Promise<void> {
  await write('image/png', png)
}

/** The receiving program gets the text exactly as given: comments and unknown attributes stay. */
export async function writeClipboardHtml(html: string): Promise<void> {
  await write('text/html', Buffer.from(html, 'utf8'))
}
