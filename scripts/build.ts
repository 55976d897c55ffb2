import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, globSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'

const STAMP = 'build/.built'
const EXTENSION_BUILD = 'scripts/assistant-extension.ts'
const SOURCES = [
  'src/**/*',
  EXTENSION_BUILD,
  'tests/support/**/*',
  '*.config.ts',
  'package.json',
  'package-lock.json',
]

/** Builds the interface and bundles the main process and the worker, when something has changed since. */
export function buildStudio(): void {
  const wanted = sourcesHash()
  if (existsSync(STAMP) && readFileSync(STAMP, 'utf8') === wanted) return
  console.log('Building the studio …')
  rmSync(STAMP, { force: true })
  runTool('node_modules/vite/bin/vite.js', ['build', '--logLevel', 'warn'])
  runTool('node_modules/rolldown/bin/cli.mjs', ['-c', '--logLevel', 'warn'])
  buildAssistantExtension('release')
  mkdirSync('build', { recursive: true })
  writeFileSync(STAMP, wanted)
}

/** What an assistant needs to reach the studio. A development build has a server and an extension of its own. */
export function buildAssistantExtension(channel: 'release' | 'dev'): void {
  runTool(EXTENSION_BUILD, [channel])
}

function runTool(script: string, args: string[]): void {
  // Problems are told on the other channel; this one lists every file that was made.
  const { status } = spawnSync(process.execPath, [script, ...args], {
    stdio: ['inherit', 'ignore', 'inherit'],
  })
  if (status !== 0) process.exit(status ?? 1)
}

function sourcesHash(): string {
  const hash = createHash('sha256').update(process.version)
  const files = globSync(SOURCES, { withFileTypes: true }).filter((entry) => entry.isFile())
  for (const path of files.map((file) => `${file.parentPath}/${file.name}`).toSorted()) {
    hash.update(path).update(readFileSync(path))
  }
  return hash.digest('hex')
}

if (import.meta.main) buildStudio()
