import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  chmodSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { basename, join, sep } from 'node:path'
import { PACKAGE_SETTINGS, PACKAGE_SETTINGS_FILE } from '#main/core/package-settings.ts'
import { noticeName, signNotice } from '#main/shell/update-notice.ts'
import { buildStudio } from './build.ts'

// Not bundled, because they bring binaries of their own.
const EXTERNAL_PACKAGES = ['sharp', 'onnxruntime-node', '@napi-rs/keyring']
// Only their installation scripts need these.
const NOT_NEEDED = new Set(['adm-zip', 'global-agent'])

const { version, name, description } = JSON.parse(readFileSync('package.json', 'utf8'))
const system = `${process.platform}-${process.arch}`
const root = join('build', 'package', 'lunet')
const home = join(root, 'versions', version)

buildStudio()
rmSync(join('build', 'package'), { recursive: true, force: true })
mkdirSync(home, { recursive: true })
copyStudio()
for (const external of EXTERNAL_PACKAGES) copyPackage(external)
writeLaunchers()
writeArchives()

function copyStudio(): void {
  cpSync(join('build', 'app'), join(home, 'app'), { recursive: true })
  cpSync(join('build', 'interface'), join(home, 'interface'), { recursive: true })
  const node = process.platform === 'win32' ? 'node.exe' : 'node'
  copyFileSync(process.execPath, join(home, node))
  chmodSync(join(home, node), 0o755)
  writeFileSync(
    join(home, 'package.json'),
    JSON.stringify({ name, version, description, type: 'module' }, null, 2),
  )
  const given = PACKAGE_SETTINGS.map((setting) => [setting, process.env[setting]?.trim()] as const)
  const settings = Object.fromEntries(given.filter(([, value]) => value))
  writeFileSync(join(home, 'app', PACKAGE_SETTINGS_FILE), JSON.stringify(settings, null, 2))
  const missing = given.filter(([, value]) => !value).map(([setting]) => setting)
  if (missing.length > 0) console.log(`Packaged without ${missing.join(', ')}.`)
}

/** With everything that it needs at run time on this system. */
function copyPackage(packageName: string): void {
  const source = join('node_modules', packageName)
  const target = join(home, 'node_modules', packageName)
  // Optional packages for other systems aren't installed here.
  if (!existsSync(source) || existsSync(target)) return
  cpSync(realpathSync(source), target, { recursive: true, filter: belongsToThisSystem })
  const manifest = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'))
  for (const needed of Object.keys({ ...manifest.dependencies, ...manifest.optionalDependencies })) {
    if (!NOT_NEEDED.has(needed)) copyPackage(needed)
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
function writeLaunchers(): void {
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

/** One archive to install from, one with the version alone to update from. */
function writeArchives(): void {
  const install = `lunet-${version}-${system}.tar.gz`
  const update = `lunet-${version}-${system}-update.tar.gz`
  execFileSync('tar', ['-czf', join('build', 'package', install), '-C', join('build', 'package'), 'lunet'])
  execFileSync('tar', [
    '-czf',
    join('build', 'package', update),
    '-C',
    join(root, 'versions'),
    basename(home),
  ])
  console.log(`build/package/${install}\nbuild/package/${update}`)
  writeUpdateNotice(update)
}

/** Publish it beside the archive. Only who holds the private key can offer updates. */
function writeUpdateNotice(file: string): void {
  const keyFile = process.env['LUNET_UPDATE_PRIVATE_KEY_FILE']
  if (!keyFile) return
  const archive = readFileSync(join('build', 'package', file))
  const sha256 = createHash('sha256').update(archive).digest('hex')
  const notice = signNotice(
    { version, system, file, bytes: archive.length, sha256 },
    readFileSync(keyFile, 'utf8'),
  )
  writeFileSync(join('build', 'package', noticeName(system)), notice)
  console.log(`build/package/${noticeName(system)}`)
}
