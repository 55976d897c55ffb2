// The way into every command of the project: `node scripts/run.mjs start`. Any Node from 18 on can run this file,
// before anything is installed. It installs what is missing and hands over to the project's own Node.
import { execFileSync, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, lstatSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const project = join(dirname(fileURLToPath(import.meta.url)), '..')
const [command, ...args] = process.argv.slice(2)

installPackages(join(project, 'runtime'))
const node = projectNode()
process.env.PATH = `${dirname(node)}${delimiter}${process.env.PATH ?? ''}`
if (installPackages(project)) {
  // Writes the kit's theme types, without which wrong colours and sizes would pass the type check.
  execFileSync(node, ['scripts/kit-types.ts'], { cwd: project, stdio: 'inherit' })
}

const child = spawn(node, [join(project, 'scripts', `${command}.ts`), ...args], {
  cwd: project,
  stdio: 'inherit',
})
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal))
child.on('exit', (code) => process.exit(code ?? 1))
if (process.env.npm_lifecycle_event) endWithShell()

/** Whoever ends npm ends the shell that it has put in between, which doesn't pass the signal on. */
function endWithShell() {
  const shell = process.ppid
  const watch = setInterval(() => {
    if (process.ppid === shell) return
    clearInterval(watch)
    child.kill('SIGTERM')
  }, 500)
}

/** Answers whether something had to be installed. */
function installPackages(folder) {
  const modules = join(folder, 'node_modules')
  // Installing through a link would empty the folder behind it.
  if (existsSync(modules) && lstatSync(modules).isSymbolicLink()) return false
  const mark = join(modules, '.installed')
  const wanted = createHash('sha256')
    .update(readFileSync(join(folder, 'package-lock.json')))
    .update(`${process.platform} ${process.arch}`)
    .digest('hex')
  // npm empties the folder first, so an installation that broke off leaves no mark.
  if (existsSync(mark) && readFileSync(mark, 'utf8') === wanted) return false
  console.log(folder === project ? 'Installing the packages …' : "Installing the studio's own Node …")
  runNpm(['ci', '--no-audit', '--no-fund', '--loglevel=error'], folder)
  writeFileSync(mark, wanted)
  return true
}

function runNpm(npmArgs, cwd) {
  // The runtime's binaries come with their package; the download of more must not be tried.
  const options = { cwd, stdio: 'inherit', env: { ...process.env, ONNXRUNTIME_NODE_INSTALL: 'skip' } }
  const script = process.env.npm_execpath
  if (script?.endsWith('.js'))
    execFileSync(installedNode() ?? process.execPath, [script, ...npmArgs], options)
  else execFileSync('npm', npmArgs, { ...options, shell: process.platform === 'win32' })
}

function projectNode() {
  const found = installedNode()
  if (found) return found
  console.error(`Lunet has no runtime for this system (${process.platform} ${process.arch}).`)
  process.exit(1)
}

/** npm has installed the one package that fits this system. */
function installedNode() {
  const modules = join(project, 'runtime', 'node_modules')
  if (!existsSync(modules)) return null
  const name = readdirSync(modules).find((folder) => folder.startsWith('node-'))
  if (!name) return null
  const { bin } = JSON.parse(readFileSync(join(modules, name, 'package.json'), 'utf8'))
  return join(modules, name, typeof bin === 'string' ? bin : bin.node)
}
