import ui from '@nuxt/ui/vue-plugin'
import { createApp } from 'vue'
import App from './app/App.vue'
import { leaveKeysToInputMethod } from './base/composed-words.ts'
import { keepFocusOfDisabled } from './base/focused-disabled.ts'
import { onlyKeepAtTheEnd } from './base/last-field.ts'
import { findLostFocus } from './base/lost-focus.ts'
import { ignoreStraySecondClicks } from './base/second-clicks.ts'
import { keepUndoInTextFields } from './base/typing-undo.ts'
import { readUnsent } from './base/unsent.ts'
import './main.css'
import { startMessages } from './messages.ts'
import { router } from './routes.ts'

leaveKeysToInputMethod()
ignoreStraySecondClicks()
keepFocusOfDisabled()
findLostFocus()
keepUndoInTextFields()
onlyKeepAtTheEnd()

// A transparent image shows its pattern only once it can be painted itself (`picture` in main.css): it is decoded after
// it was loaded. Images tell nobody above them.
document.addEventListener(
  'load',
  async ({ target }) => {
    if (!(target instanceof HTMLImageElement)) return
    delete target.dataset['missing']
    await target.decode().catch(() => {})
    target.dataset['loaded'] = ''
  },
  true,
)

// Records go on naming pictures that were deleted from the library. `main.css` shows these as such.
document.addEventListener(
  'error',
  ({ target }) => {
    if (target instanceof HTMLImageElement) target.dataset['missing'] = ''
  },
  true,
)

const app = createApp(App).use(router).use(ui)
/** It draws posts, and nobody begins anything there. */
const isHiddenPage = location.hash.startsWith('#/render/')
// The first frame shows the first screen, in the right language, with what was begun there.
await Promise.all([startMessages(), router.isReady(), isHiddenPage || readUnsent()])
app.mount('#app')
