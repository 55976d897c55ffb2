import type { BridgeTransport } from '#bridge/bridge.ts'

/** The main process asks its questions in the language that the page has put on its document. */
export function tellLanguage(transport: BridgeTransport): void {
  const changes = new MutationObserver(() =>
    transport.send('window:language', [document.documentElement.lang]),
  )
  // The document is still empty. The page marks its language each time, also when it is the one that stood there.
  changes.observe(document, { subtree: true, attributeFilter: ['lang'] })
}
