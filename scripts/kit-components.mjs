// Lists the control kit's components for the type checker: node scripts/kit-components.mjs
// Run it after changing the kit's version; the list is committed.
import { readdirSync, writeFileSync } from 'node:fs'

const root = new URL('../', import.meta.url)
const components = [
  ...listComponents('components', '@nuxt/ui/components'),
  ...listComponents('vue/components/color-mode', '@nuxt/ui/runtime/vue/components/color-mode'),
]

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
console.log(`${components.length} components listed`)

function listComponents(folder, importPath) {
  return readdirSync(new URL(`node_modules/@nuxt/ui/dist/runtime/${folder}`, root))
    .filter((file) => file.endsWith('.vue'))
    .map((file) => `    U${file.slice(0, -'.vue'.length)}: typeof import('${importPath}/${file}')['default']`)
}
