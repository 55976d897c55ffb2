import ui from '@nuxt/ui/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { messageCatalogs } from './scripts/message-catalogs.ts'
import { kitTheme } from './src/interface/kit-theme.ts'

export default defineConfig({
  root: 'src/interface',
  cacheDir: `${import.meta.dirname}/build/vite-cache`,
  build: {
    outDir: `${import.meta.dirname}/build/interface`,
    emptyOutDir: true,
    // The largest part, the 3D library, is only loaded with the first figure.
    chunkSizeWarningLimit: 700,
    // That a slow computer builds slowly is no warning.
    rolldownOptions: { checks: { bundlerTimings: false } },
  },
  // Behind the studio's own server on 3220, so that page, media and messages share one origin.
  server: { host: 'localhost', port: 3221, strictPort: true, hmr: { clientPort: 3220 } },
  plugins: [
    vue(),
    messageCatalogs(`${import.meta.dirname}/src/interface/locales`),
    ui({
      root: import.meta.dirname,
      autoImport: false,
      ui: kitTheme,
      components: { dirs: [], dts: false },
      icon: { clientBundle: { scan: { globInclude: ['src/{interface,shared}/**/*.{vue,ts}'] } } },
    }),
  ],
})
