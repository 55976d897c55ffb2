/** Whether one of the elements can be seen right now: on the screen, and with nothing in front of it. */
export function isInSight(selector: string): boolean {
  return [...document.querySelectorAll(selector)].some((element) => {
    const { left, top, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
  })
}
