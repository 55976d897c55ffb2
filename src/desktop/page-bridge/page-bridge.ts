import { createBridge } from '#bridge/bridge.ts'
import type { BridgeSettings } from './settings.ts'
import { connectToMainProcess } from './connection.ts'
import { offerImageMenu } from './image-menu.ts'
import { tellLanguage } from './language.ts'
import { showQuestions } from './question.ts'
import { removePeerConnections } from './peer-connections.ts'
import { keepBrowserShortcutsOut } from './shortcuts.ts'

/** Given by the function that this script is wrapped in: nothing of the page can read it. */
declare const bridgeSettings: BridgeSettings

removePeerConnections()

// An inner frame, or a page that isn't the studio's, gets no bridge.
if (window === window.top && location.origin === bridgeSettings.origin) {
  const transport = connectToMainProcess(bridgeSettings)
  Object.defineProperty(window, 'appBridge', { value: createBridge(transport), enumerable: true })
  keepBrowserShortcutsOut(transport, bridgeSettings.development)
  offerImageMenu(transport)
  showQuestions(transport)
  tellLanguage(transport)
  const tellFocus = (): void => transport.send('window:focused', [])
  if (document.hasFocus()) tellFocus()
  window.addEventListener('focus', tellFocus)
  // The window's own menu can move the page into an ordinary browser tab.
  matchMedia('(display-mode: browser)').addEventListener('change', ({ matches }) => {
    if (matches) transport.send('window:became-tab', [])
  })
}
