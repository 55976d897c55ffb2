/*
 * Mounts a page with a search field and two hundred buttons with tooltips, then requests /painted
 * after the first frame, which tells whoever serves the page that it has been drawn.
 */
import UApp from '@nuxt/ui/components/App.vue'
import UButton from '@nuxt/ui/components/Button.vue'
import UInput from '@nuxt/ui/components/Input.vue'
import UTooltip from '@nuxt/ui/components/Tooltip.vue'
import ui from '@nuxt/ui/vue-plugin'
import { createApp, h } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'

const BUTTONS = 200

const buttons = () =>
  Array.from({ length: BUTTONS }, (_button, index) =>
    h(UTooltip, { text: 'What it does' }, () => h(UButton, { label: `Button ${index}` })),
  )
/**
 * A history in memory leaves the page's address alone, and the only route draws nothing.
 */
const router = createRouter({
  history: createMemoryHistory(),
  routes: [{ path: '/', component: { render: () => null } }],
})
createApp(() => h(UApp, null, { default: () => [h(UInput, { placeholder: 'Search' }), buttons()] }))
  .use(router)
  .use(ui)
  .mount('#app')
// After the first frame.
requestAnimationFrame(() => setTimeout(() => void fetch('/painted')))
