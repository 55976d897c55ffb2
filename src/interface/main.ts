import ui from '@nuxt/ui/vue-plugin'
import { createApp } from 'vue'
import App from './App.vue'
import './main.css'
import { startMessages } from './messages.ts'
import { router } from './routes.ts'

await startMessages()
createApp(App).use(router).use(ui).mount('#app')
