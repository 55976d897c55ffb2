import {
  chmodSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  writeFileSync,
} from 'node:fs'
import { join, sep } from 'node:path'
import { PACKAGE_SETTINGS, PACKAGE_SETTINGS_FILE } from '#main/core/package-settings.ts'

// Not bundled, because they bring binaries of their own.
const EXTERNAL_PACKAGES = ['sharp', 'onnxruntime-node', '@napi-rs/keyring']
// Only their installation scripts need these.
const NOT_NEEDED = new Set(['adm-zip', 'global-agent'])

const { version, name, description } = JSON.parse(readFileSync('package.json', 'utf8'))

/** Lays the built studio out as it is installed, to run from wherever it is moved. Answers its version's folder. */
export function layOutPackage(root: string): string {
  const home = join(root, 'versions', version)
  mkdirSync(home, { recursive: true })
  copyStudio(home)
  for (const external of EXTERNAL_PACKAGES) copyPackage(external, home)
  writeLauncher(root)
  return home
}

function copyStudio(home: string): void {
  cpSync(join('build', 'app'), join(home, 'app'), { recursive: true })
  cpSync(join('build', 'interface'), join(home, 'interface'), { recursive: true })
  cpSync(join('build', 'mcp'), join(home, 'mcp'), { recursive: true })
  const node = process.platform === 'win32' ? 'node.exe' : 'node'
  copyFileSync(process.execPath, join(home, node))
  chmodSync(join(home, node), 0o755)
  writeFileSync(
    join(home, 'package.json'),
    JSON.stringify({ name, version, description, type: 'module' }, null, 2),
  )
  const settings = PACKAGE_SETTINGS.map((setting) => [setting, process.env[setting]?.trim() || undefined])
  writeFileSync(
    join(home, 'app', PACKAGE_SETTINGS_FILE),
    JSON.stringify(Object.fromEntries(settings), null, 2),
  )
}

/** With everything that it needs at run time on this system. */
function copyPackage(packageName: string, home: string): void {
  const source = join('node_modules', packageName)
  const target = join(home, 'node_modules', packageName)
  // Optional packages for other systems aren't installed here.
  if (!existsSync(source) || existsSync(target)) return
  cpSync(realpathSync(source), target, { recursive: true, filter: belongsToThisSystem })
  const manifest = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'))
  for (const needed of Object.keys({ ...manifest.dependencies, ...manifest.optionalDependencies })) {
    if (!NOT_NEEDED.has(needed)) copyPackage(needed, home)
  }
}

/** ONNX Runtime brings its binaries for all systems: `bin/napi-v6/<platform>/<arch>`. */
function belongsToThisSystem(path: string): boolean {
  const [, binaries] = path.split(`${sep}napi-v6${sep}`)
  if (!binaries) return true
  const [platform, arch] = binaries.split(sep)
  return platform === process.platform && (arch === undefined || arch === process.arch)
}

/** `newest` names the version to start. An update replaces it only once its own folder is complete. */
function writeLauncher(root: string): void {
  writeFileSync(join(root, 'newest'), version)
  if (process.platform === 'win32') {
    writeFileSync(
      join(root, 'lunet.cmd'),
      [
        '@echo off',
        'set /p version=<"%~dp0newest"',
        'set home=%~dp0versions\\%version%',
        'start "" /b "%home%\\node.exe" --enable-source-maps "%home%\\app\\main.js" %*',
      ].join('\r\n'),
    )
    return
  }
  const launcher = join(root, 'lunet')
  writeFileSync(
    launcher,
    `#!/bin/sh
here=$(dirname "$(readlink -f "$0")")
home="$here/versions/$(cat "$here/newest")"
exec "$home/node" --enable-source-maps "$home/app/main.js" "$@"
`,
  )
  chmodSync(launcher, 0o755)
}
