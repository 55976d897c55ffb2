/** Where a character of the text stands on the screen, when the text is set like the element: a copy tells. */
export function characterRect(element: HTMLElement, text: string, offset: number): DOMRect {
  const copy = element.cloneNode() as HTMLElement
  const glyphs = document.createTextNode(`${text}\u200B`)
  copy.append(glyphs)
  element.after(copy)
  const range = document.createRange()
  range.setStart(glyphs, offset)
  range.setEnd(glyphs, offset + 1)
  const rect = range.getBoundingClientRect()
  copy.remove()
  return rect
}
