// Lists the control kit's components for the type checker: node scripts/kit-components.mjs
// Run it after changing the kit's version; the list is committed.
import { readdirSync, writeFileSync } from 'node:fs'

const root = new URL('../', import.meta.url)
const folder = new URL('node_modules/@nuxt/ui/dist/runtime/components/', root)

const names = readdirSync(folder)
  .filter((file) => file.endsWith('.vue'))
  .map((file) => file.slice(0, -'.vue'.length))
  .toSorted()
const components = names.map(
  (name) => `    U${name}: typeof import('@nuxt/ui/components/${name}.vue')['default']`,
)

writeFileSync(
  new URL('src/interface/types/kit-components.d.ts', root),
  `export {}
declare module 'vue' {
  interface GlobalComponents {
${components.join('\n')}
    RouterLink: typeof import('vue-router')['RouterLink']
    RouterView: typeof import('vue-router')['RouterView']
  }
}
`,
)
console.log(`${names.length} components listed`)
