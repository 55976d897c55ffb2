/*
 * Finds out which programs and fonts a Linux system lacks, and installs them or says how to. Each
 * need brings its own check, and a single pass over the chosen list collects those that fail. Root
 * on a system with apt-get gets them installed and the caller goes on; anybody else gets advice,
 * and the process ends with code 1.
 */
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { findBrowser } from '#desktop/browser-path.ts'

interface SystemNeed {
  name: string
  debianPackage: string
  /**
   * Called anew at each check, not once when the list is made.
   */
  present: () => boolean
}

const TO_RUN: SystemNeed[] = [
  {
    name: 'a Chromium-family browser (or its path in LUNET_BROWSER)',
    debianPackage: 'chromium',
    present: () => findBrowser() !== null,
  },
  { name: 'zenity', debianPackage: 'zenity', present: () => inPath('zenity') },
]

/**
 * Contains everything from the shorter list, so a system that is ready for tests can also run the
 * studio.
 */
const TO_TRY: SystemNeed[] = [
  ...TO_RUN,
  { name: 'Xvfb', debianPackage: 'xvfb', present: () => inPath('Xvfb') },
  { name: 'dbus-run-session', debianPackage: 'dbus-daemon', present: () => inPath('dbus-run-session') },
  { name: 'gnome-keyring', debianPackage: 'gnome-keyring', present: () => inPath('gnome-keyring-daemon') },
  { name: 'fonts', debianPackage: 'fonts-noto-core', present: hasFonts },
]

/** What the studio needs from the system; `toTry` adds what tests and the demo need besides. */
export function ensureSystemPackages(purpose: 'toRun' | 'toTry'): void {
  // Elsewhere the browser is found in its usual folder, and the dialogs come with the system.
  if (process.platform !== 'linux') return
  const missing = (purpose === 'toRun' ? TO_RUN : TO_TRY).filter((need) => !need.present())
  if (missing.length === 0) return
  // `getuid` doesn't exist on every platform, hence the optional call. A failing apt-get throws,
  // so the caller doesn't go on without the packages.
  if (process.getuid?.() === 0 && inPath('apt-get')) return installOnDebian(missing)
  console.error(
    `Lunet needs ${missing.map((need) => need.name).join(', ')}.\n${installationAdvice(missing)}\nThen try again.`,
  )
  process.exit(1)
}

/** Each distribution's way to install what is needed to run; what is needed to try is named as in Debian. */
const INSTALLERS = [
  ['apt-get', 'sudo apt-get install'],
  ['dnf', 'sudo dnf install'],
  ['pacman', 'sudo pacman -S'],
  ['zypper', 'sudo zypper install'],
] as const

function installationAdvice(missing: SystemNeed[]): string {
  const packages = missing.map((need) => need.debianPackage).join(' ')
  // The first program found in the order of the list wins. If none is there, `command` is
  // undefined and only the package names are given.
  const [, command] = INSTALLERS.find(([program]) => inPath(program)) ?? []
  return command ? `Install it with:\n\n  ${command} ${packages}\n` : `Please install: ${packages}`
}

function installOnDebian(missing: SystemNeed[]): void {
  const packages = missing.map((need) => need.debianPackage)
  console.log(`Installing ${packages.join(', ')} …`)
  // Keeps the package configuration from asking questions, which nobody could answer as the input
  // is closed off below.
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  // The package lists come first: a fresh system may have none, and then the installation would
  // find no package.
  execFileSync('apt-get', ['update', '-qq'], { stdio: ['ignore', 'ignore', 'inherit'], env })
  execFileSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env,
  })
}

/**
 * Looks for a file of that name in each folder of the path, without starting it.
 */
function inPath(program: string): boolean {
  return (process.env['PATH'] ?? '').split(delimiter).some((folder) => existsSync(join(folder, program)))
}

/**
 * Asks for font families that cover Polish; an empty answer means there are none. Without
 * `fc-list` it can't be told, and the fonts count as missing.
 */
function hasFonts(): boolean {
  if (!inPath('fc-list')) return false
  return execFileSync('fc-list', [':lang=pl', 'family'], { encoding: 'utf8' }).trim() !== ''
}
