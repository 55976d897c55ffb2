import { execFileSync } from 'node:child_process'
import { existsSync, globSync, readFileSync } from 'node:fs'
import { dirname, join, normalize } from 'node:path'

const { imports }: { imports: Record<string, string> } = JSON.parse(readFileSync('package.json', 'utf8'))

/** The tests that read, directly or through others, what changed since a revision. */
export function affectedTests(since: string): string[] {
  const tests = globSync('tests/**/*.test.ts', { exclude: ['tests/end-to-end/**'] })
  const changed = execFileSync('git', ['diff', '--name-only', since], { encoding: 'utf8' }).split('\n')
  const texts = changed.filter((file) => file.startsWith('src/interface/locales/') || file.endsWith('.md'))
  const modules = new Set(changed.filter((file) => /\.(ts|vue|mjs)$/.test(file)))
  // Settings and packages can change anything.
  if (texts.length + modules.size < changed.filter(Boolean).length) return tests
  const reads = (file: string) => [...importedBy(file)].some((read) => modules.has(read))
  return tests.filter((file) => reads(file) || (texts.length > 0 && file.startsWith('tests/interface/')))
}

/** A file with everything that it imports, its own and that of others. */
function importedBy(file: string, seen = new Set<string>()): Set<string> {
  if (seen.has(file) || !existsSync(file)) return seen
  seen.add(file)
  // Also finds the modules that a test starts as a process of its own, by their address.
  for (const [, address = ''] of readFileSync(file, 'utf8').matchAll(
    /['"]([#.][^'"\n]*\.(?:ts|vue|mjs))['"]/g,
  )) {
    importedBy(pathOf(address, file), seen)
  }
  return seen
}

function pathOf(address: string, from: string): string {
  if (address.startsWith('.')) return normalize(join(dirname(from), address))
  const [prefix = '', folder = ''] =
    Object.entries(imports).find(([pattern]) => address.startsWith(pattern.replace('*', ''))) ?? []
  return normalize(folder.replace('*', address.slice(prefix.length - 1)))
}
