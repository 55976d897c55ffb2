import ui from '@nuxt/ui/vue-plugin'
import { createApp } from 'vue'
import App from './app/App.vue'
import './main.css'
import { startMessages } from './messages.ts'
import { router } from './routes.ts'

const app = createApp(App).use(router).use(ui)
// The first frame shows the first screen, in the right language.
await Promise.all([startMessages(), router.isReady()])
app.mount('#app')
