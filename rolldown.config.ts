import { fileURLToPath } from 'node:url'
import { defineConfig, type RolldownOptions } from 'rolldown'

const program = {
  platform: 'node',
  // The first three bring binaries of their own; only development builds use the last one.
  external: ['sharp', 'onnxruntime-node', '@napi-rs/keyring', 'rolldown'],
  // What reads fonts would look for a file beside itself that no bundle has. Its form for browsers brings it along.
  resolve: { alias: { '#binary-trie': packageFile('unicode-properties/binaryTrie.browser.js') } },
} satisfies RolldownOptions

/** Also what its package doesn't offer by name. */
function packageFile(path: string): string {
  return fileURLToPath(new URL(`node_modules/${path}`, import.meta.url))
}

/** What the main process starts beside itself. */
const threadsAndProcesses = {
  worker: 'src/worker/worker.ts',
  'file-status-thread': 'src/main/media/file-status-thread.ts',
  'drawing-program': 'src/main/media/drawing-program.ts',
  'compositing-thread': 'src/main/photo-edit/compositing/compositing-thread.ts',
}

/** What the desktop layer puts into each page before the page's own scripts. */
function pageBridge(dir: string): RolldownOptions {
  return {
    input: { 'page-bridge': 'src/desktop/page-bridge/page-bridge.ts' },
    platform: 'browser',
    output: { dir, format: 'iife', minify: true },
  }
}

export default defineConfig([
  {
    ...program,
    input: { main: 'src/main/main.ts', ...threadsAndProcesses },
    output: { dir: 'build/app', sourcemap: true, cleanDir: true },
  },
  pageBridge('build/app'),
  // The same studio behind an entry for tests and the demo, which never goes into the package.
  {
    ...program,
    input: { studio: 'tests/support/studio-entry.ts', ...threadsAndProcesses },
    output: { dir: 'build/testing', sourcemap: true, cleanDir: true },
  },
  pageBridge('build/testing'),
])
