/*
 * Follows the studio as a process: how it starts, ends, and gives way to another start. The tests
 * use one data folder on purpose, since what they check is that a folder belongs to one running
 * studio at a time; each studio is therefore closed or has ended before the next test. They send
 * signals and then read exit codes, output and dialogs. Finding the browser and watching it
 * disappear rests on pgrep and /proc, so this needs Linux.
 */
import assert from 'node:assert/strict'
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { test, type TestContext } from 'node:test'
import { until } from '../support/until.ts'
import {
  openStudioWindow,
  privateFolder,
  startCommand,
  startStudio,
  type StudioWindow,
} from './support/studio-window.ts'

const dataFolder = privateFolder()

async function openWindow(context: TestContext): Promise<StudioWindow> {
  const studio = await openStudioWindow({ dataFolder })
  context.after(() => studio.close())
  return studio
}

function browserOf(studio: StudioWindow): number {
  // Looks among the studio's direct children for one with this flag in its command line, and takes
  // the first number printed. pgrep fails when nothing matches, and then this call throws.
  const children = execFileSync('pgrep', ['-P', String(studio.process.pid), '-f', 'remote-debugging-pipe'])
  return Number(String(children).split('\n')[0])
}

/** What nobody has reaped yet still has its number, but no program. */
const gone = (pid: number) => until(() => !existsSync(`/proc/${pid}/exe`))

test('a killed studio leaves no browser behind and starts again', async (context) => {
  const studio = await openWindow(context)
  // Has to be asked before the kill, because an orphaned process gets another parent and would no
  // longer be found.
  const browser = browserOf(studio)
  studio.process.kill('SIGKILL')
  await gone(browser)

  // A lock from a computer of another name would make the browser wait behind a question.
  rmSync(join(dataFolder, 'browser', 'SingletonLock'), { force: true })
  // The lock is a symbolic link whose target is only read as text, a computer's name and a process
  // number, so nothing has to exist there.
  symlinkSync('another-computer-1', join(dataFolder, 'browser', 'SingletonLock'))
  const next = await openWindow(context)
  assert.equal(await next.page.evaluate(() => typeof window.appBridge), 'object')
})

test('a studio whose browser was killed ends', async (context) => {
  const studio = await openWindow(context)
  process.kill(browserOf(studio), 'SIGKILL')
  assert.equal(await studio.ended, 0)
})

function startAgain() {
  // Blocks until the second start has ended. One that is still running after a minute is killed
  // and has no status, which fails the check for 0.
  return spawnSync(...startCommand(), {
    env: { ...process.env, LUNET_DATA_FOLDER: dataFolder },
    encoding: 'utf8',
    timeout: 60_000,
  })
}

test('a second start leaves the running studio alone', async (context) => {
  const studio = await openWindow(context)
  const second = startAgain()
  assert.equal(second.status, 0)
  assert.match(second.stderr, /another instance already holds/)
  // The exit code stays null for as long as the process runs.
  assert.equal(studio.process.exitCode, null)
})

test('of several starts at once, one opens the window and the others leave', async (context) => {
  // None of the four is waited for, so they compete for the folder.
  const studios = Array.from({ length: 4 }, () => startStudio({ dataFolder }))
  context.after(() => Promise.all(studios.map((studio) => studio.close())))
  await until(() => studios.filter((studio) => studio.process.exitCode === 0).length === 3)
  const [remaining] = studios.filter((studio) => studio.process.exitCode === null)
  // Staying alive isn't enough: the one that is left must also have a page.
  await remaining?.findPage()
})

test('a start waits for a studio that is just ending', async (context) => {
  const first = await openWindow(context)
  first.process.kill('SIGTERM')
  // Starts without waiting for the first to end, so both overlap for a moment.
  const next = await openWindow(context)
  assert.equal(await first.ended, 0)
  assert.equal(next.process.exitCode, null)
})

test('a studio that another copy keeps from starting says so', async (context) => {
  const first = await openWindow(context)
  // A stopped process keeps its hold on the folder but can't answer.
  first.process.kill('SIGSTOP')
  const second = startStudio({ dataFolder })
  // Differs from the 0 of a second start that finds a studio which does answer.
  assert.equal(await second.ended, 1)
  // The first studio has to run again, or it couldn't react when it is closed after the test.
  first.process.kill('SIGCONT')
  assert.match(String(second.dialogs()[0]?.['detail']), /already running, but it doesn’t answer/)
})

test('without a display the studio runs on', async (context) => {
  const studio = await openStudioWindow({ dataFolder, variables: { DISPLAY: '' } })
  context.after(() => studio.close())
  // Something inside #app shows that the page was really built, not only loaded.
  await studio.page.waitForFunction(() => document.querySelector('#app')?.childElementCount)
  assert.match(studio.output(), /no display was found/)
})

test('closing the window ends the studio', async (context) => {
  const studio = await openWindow(context)
  const session = await studio.page.context().newCDPSession(studio.page)
  // The answer can get lost with the window.
  session.send('Page.close').catch(() => {})
  assert.equal(await studio.ended, 0)
})
