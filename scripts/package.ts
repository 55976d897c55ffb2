import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { PACKAGE_SETTINGS, type PackageSetting } from '#main/core/package-settings.ts'
import { noticeName, signNotice } from '#main/shell/update-notice.ts'
import { buildStudio } from './build.ts'
import { layOutPackage } from './package-folder.ts'

/** The package brings a list of fonts and the addresses of the local networks. */
const HAVE_DEFAULTS: readonly PackageSetting[] = ['GOOGLE_FONTS_API_KEY', 'LUNET_LOCAL_MODELS']
const system = `${process.platform}-${process.arch}`

buildStudio()
rmSync(join('build', 'package'), { recursive: true, force: true })
const home = layOutPackage(join('build', 'package', 'lunet'))
const version = basename(home)
writeArchives()
const missing = PACKAGE_SETTINGS.filter(
  (setting) => !process.env[setting]?.trim() && !HAVE_DEFAULTS.includes(setting),
)
if (missing.length > 0) console.log(`Packaged without ${missing.join(', ')}.`)

/** One archive to install from, one with the version alone to update from. */
function writeArchives(): void {
  const install = `lunet-${version}-${system}.tar.gz`
  const update = `lunet-${version}-${system}-update.tar.gz`
  execFileSync('tar', ['-czf', join('build', 'package', install), '-C', join('build', 'package'), 'lunet'])
  execFileSync('tar', ['-czf', join('build', 'package', update), '-C', dirname(home), version])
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
