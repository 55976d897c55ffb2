import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'

const INSIDE = 'LUNET_PRIVATE_SESSION'

/** Starts no services: a browser would wake the desktop portal, which mounts a folder that can't be removed. */
function busConfig(folder: string): string {
  return `<busconfig><type>session</type><listen>unix:path=${folder}/bus</listen>
<policy context="default"><allow send_destination="*" eavesdrop="true"/><allow eavesdrop="true"/><allow own="*"/></policy></busconfig>`
}

const WITH_KEYRING = `
printf test | gnome-keyring-daemon --foreground --unlock --components=secrets >/dev/null 2>&1 & keyring=$!
until [ -S "$XDG_RUNTIME_DIR/keyring/control" ]; do kill -0 $keyring || exit 1; sleep 0.02; done
"$@"; status=$?; kill $keyring; exit $status
`

/**
 * Runs a command with a display, a session bus and a keyring of its own, so that tests and the demo never touch
 * those of the person at the computer. Elsewhere than on Linux, or inside such a session, it just runs.
 */
export async function runInPrivateSession(
  command: string,
  args: string[],
  /** On the display of the person at the computer, where there is one. */
  { visible = false }: { visible?: boolean } = {},
): Promise<number> {
  if (process.platform !== 'linux' || process.env[INSIDE])
    return finished(spawn(command, args, { stdio: 'inherit' }))
  const folder = mkdtempSync(join(tmpdir(), 'lunet-session-'))
  writeFileSync(join(folder, 'bus.conf'), busConfig(folder))
  writeFileSync(join(folder, 'keyring.sh'), WITH_KEYRING)
  const display = visible && process.env['DISPLAY'] ? null : await startDisplay()
  const session = spawn(
    'dbus-run-session',
    [`--config-file=${folder}/bus.conf`, '--', 'sh', `${folder}/keyring.sh`, command, ...args],
    {
      stdio: ['inherit', 'inherit', 'pipe'],
      // A group of its own: a signal has to reach all of it, as none of these programs passes it on.
      detached: true,
      env: {
        ...process.env,
        [INSIDE]: '1',
        ...(display && { DISPLAY: display.name }),
        XDG_DATA_HOME: folder,
        XDG_RUNTIME_DIR: folder,
      },
    },
  )
  createInterface({ input: session.stderr }).on('line', (line) => {
    // The private bus complains about limits that it doesn't need.
    if (!line.startsWith('dbus-daemon[')) process.stderr.write(`${line}\n`)
  })
  const passOn = (signal: NodeJS.Signals) => session.pid && process.kill(-session.pid, signal)
  // The terminal was closed. It reaches no other group, and the bus would take its signal for a wish to read on.
  const end = () => passOn('SIGTERM')
  process.on('SIGINT', passOn).on('SIGTERM', passOn).on('SIGHUP', end)
  try {
    return await finished(session)
  } finally {
    process.off('SIGINT', passOn).off('SIGTERM', passOn).off('SIGHUP', end)
    display?.process.kill()
    // The keyring may be writing its last words.
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

export async function startDisplay(): Promise<{ name: string; process: ChildProcess }> {
  // Without `-noreset` it starts anew after each last window, and turns away whoever comes in that moment.
  const server = spawn(
    'Xvfb',
    ['-displayfd', '3', '-noreset', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] },
  )
  const number = await new Promise<string>((resolve, reject) => {
    let answer = ''
    server.on('error', reject)
    server.on('exit', () => reject(new Error('The virtual display did not start.')))
    server.stdio[3]?.on('data', (text) => (answer += text))
    // It writes the number and its line's end apart, and breaks down when nobody hears the second.
    server.stdio[3]?.on('end', () => answer && resolve(answer.trim()))
  })
  // Nobody who has finished stays for it.
  server.unref()
  return { name: `:${number}`, process: server }
}

function finished(child: ChildProcess): Promise<number> {
  return new Promise((resolve, reject) => {
    child.on('error', reject)
    child.on('close', (code) => resolve(code ?? 1))
  })
}
