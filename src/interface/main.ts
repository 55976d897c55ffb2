import ui from '@nuxt/ui/vue-plugin'
import { createApp } from 'vue'
import App from './app/App.vue'
import './main.css'
import { startMessages } from './messages.ts'
import { router } from './routes.ts'

// A transparent image shows its pattern only once it is there (`picture` in main.css). Images tell nobody above them.
document.addEventListener(
  'load',
  ({ target }) => {
    if (target instanceof HTMLImageElement) target.dataset['loaded'] = ''
  },
  true,
)

const app = createApp(App).use(router).use(ui)
// The first frame shows the first screen, in the right language.
await Promise.all([startMessages(), router.isReady()])
app.mount('#app')
