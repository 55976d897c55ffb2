/** They reach any computer, whatever the page's policy says. Inner frames have constructors of their own. */
export function removePeerConnections(): void {
  for (const name of Object.getOwnPropertyNames(window)) {
    if (/^(webkit)?RTC/.test(name)) Reflect.deleteProperty(window, name)
  }
}
