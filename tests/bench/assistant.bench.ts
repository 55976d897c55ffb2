/*
 * Measures two things as ratios: how soon the built script answers its first message, against a
 * minimal server on the same library, and how long the list of brands takes through the assistant,
 * against the same list asked for in the window. The minimal server is bundled into a temporary
 * folder first and removed once it is timed. The 200 brands are stored before the window opens and
 * the assistant connects.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { build } from 'rolldown'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { connectAssistant } from '../support/assistant.ts'
import { moodImage } from '../support/brands.ts'
import { ratioOfTimes, report } from './limits.ts'

/**
 * Relative to the working directory, so the bench has to run from the project's root after the
 * script is built.
 */
const SCRIPT = 'build/mcp/corvane-mcp'
/**
 * The request that opens an MCP session, so a server can answer it without anything having gone
 * before.
 */
const OPENING = {
  jsonrpc: '2.0',
  id: 1,
  method: 'initialize',
  params: { protocolVersion: '2025-06-18', capabilities: {}, clientInfo: { name: 'bench', version: '1' } },
}

const empty = await bundleEmptyServer()
/**
 * Both sides start a fresh Node process each time, so the ratio includes Node's own start on
 * either side.
 */
const start = await ratioOfTimes(
  30,
  () => firstAnswer(SCRIPT),
  () => firstAnswer(join(empty, 'server')),
)
rmSync(empty, { recursive: true })
report("an assistant's first answer, against that of a server without tools", start, 1.5)

const studio = await prepareStudio()
for (let number = 0; number < 200; number += 1) {
  // The description is 15 characters repeated 50 times, 750 in all, so that the rows have some
  // weight to carry.
  const { id } = createBrand({ name: `Brand ${number}`, companyDescription: 'We grow ferns. '.repeat(50) })
  updateBrand(id, {
    colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }],
    moodImages: Array.from({ length: 14 }, (_, index) => moodImage(`${number}-${index}`)),
  })
  setBrandStatus(id, 'done')
}
const { page } = await studio.open()
/**
 * The same data folder as the window's, so both lists are made from the same 200 brands.
 */
const env = { CORVANE_DATA_FOLDER: studio.dataFolder, CORVANE_CHANNEL: 'release' }
const assistant = await connectAssistant({ entry: { command: process.execPath, args: [SCRIPT], env } })
const list = await ratioOfTimes(
  20,
  () => assistant.call('list_brands'),
  () => page.evaluate(() => window.appBridge.listBrands()),
)
await assistant.close()
await studio.close()
report('the list of 200 brands for an assistant, against the one for the window', list, 2)

/** On the same library, bundled as the bridge script is. */
async function bundleEmptyServer(): Promise<string> {
  // From there the bundler finds the library.
  const source = resolve('build/empty-server.ts')
  writeFileSync(
    source,
    `import { McpServer } from '@modelcontextprotocol/server'
     import { serveStdio } from '@modelcontextprotocol/server/stdio'
     serveStdio(() => new McpServer({ name: 'empty', version: '1.0.0' }, { capabilities: { tools: {} } }))`,
  )
  const folder = mkdtempSync(join(tmpdir(), 'lunet-empty-server-'))
  await build({
    input: { server: source },
    platform: 'node',
    output: { dir: folder, format: 'cjs', entryFileNames: '[name]', codeSplitting: false, minify: true },
    logLevel: 'silent',
  })
  // The bundle stands by itself once the build has been awaited, so its source can go.
  rmSync(source)
  // The bundle's file has no extension, so Node looks to the nearest package.json for its module
  // format, which has to match the bundler's cjs output.
  writeFileSync(join(folder, 'package.json'), '{"type":"commonjs"}')
  return folder
}

function firstAnswer(script: string): Promise<void> {
  const child = spawn(process.execPath, [script], { stdio: ['pipe', 'pipe', 'ignore'] })
  // Over stdio a message ends with its newline; without it the server would keep waiting for the
  // rest.
  child.stdin.write(`${JSON.stringify(OPENING)}\n`)
  return new Promise((resolved) => {
    // The first chunk counts as the answer and isn't parsed. The process is killed there, so its
    // shutdown isn't part of the time.
    child.stdout.once('data', () => {
      child.kill()
      resolved()
    })
  })
}
