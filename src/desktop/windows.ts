/** One window of the application. */
export interface DesktopWindow {
  isClosed: () => boolean
  /** While a message box or file dialog belongs to the window, the page gets no clicks and no keys. */
  setInputIgnored: (ignored: boolean) => Promise<void>
}
