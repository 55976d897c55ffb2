import { build } from 'vite'

/** Code of the interface as one script, for a page that holds nothing else. Its exports stand in `name`. */
export async function bundleForPage(entry: string, name: string): Promise<string> {
  const bundles = await build({
    configFile: false,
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
