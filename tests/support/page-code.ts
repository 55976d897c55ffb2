import { build } from 'vite'
import interfaceConfig from '../../vite.config.ts'

/**
 * Code of the interface as one script, for a page that holds nothing else. Its exports stand in `name`. With `kit` it
 * can use components.
 */
export async function bundleForPage(entry: string, name: string, { kit = false } = {}): Promise<string> {
  const bundles = await build({
    configFile: false,
    plugins: kit ? (interfaceConfig.plugins ?? []) : [],
    publicDir: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, target: 'esnext', lib: { entry, name, formats: ['iife'] } },
  })
  const [bundle] = [bundles].flat()
  const code = bundle && 'output' in bundle ? bundle.output[0].code : ''
  // Seen by what is evaluated later.
  return `${code}\nglobalThis.${name} = ${name}`
}
