/*
 * Checks where the Claude configuration is looked for on Windows and how an installed extension is
 * judged. The test sets the platform and both app-data folders, lays out extension folders on disk
 * and asks again after each change, so an answer kept from an earlier call would fail it.
 */
import assert from 'node:assert/strict'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, mock, test } from 'node:test'
import { getClaudeExtensionState, resolveClaudeDesktopConfigPath } from '#main/control/assistant-setup.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
const roaming = join(studio.userData, 'Roaming')
const local = join(studio.userData, 'Local')
const store = join(local, 'Packages', 'Claude_pzs8sxrjxfjjc', 'LocalCache', 'Roaming', 'Claude')

function install(folder: string, name: string): void {
  const server = join(folder, 'Claude Extensions', name, 'server')
  mkdirSync(server, { recursive: true })
  writeFileSync(join(server, 'corvane-mcp'), 'an earlier script')
}

test("on Windows the assistant is found wherever it came from, with this studio's own extension", async () => {
  mock.property(process, 'platform', 'win32')
  Object.assign(process.env, { APPDATA: roaming, LOCALAPPDATA: local })
  const configIn = (folder: string) => join(folder, 'claude_desktop_config.json')
  assert.equal(resolveClaudeDesktopConfigPath(), configIn(join(roaming, 'Claude')))
  // Once this folder exists it wins over Roaming, yet an extension under another name does not
  // count as this studio's.
  install(store, 'local.mcpb.lunet.corvane-dev')
  assert.equal(await getClaudeExtensionState(), 'missing', 'that one belongs to a development build')
  assert.equal(resolveClaudeDesktopConfigPath(), configIn(store))
  install(store, 'local.mcpb.lunet.corvane')
  // The script on disk is not the current one, hence outdated and no longer missing.
  assert.equal(await getClaudeExtensionState(), 'outdated')

  // The store folder has to go first, so that the extension can only be found under Roaming.
  rmSync(store, { recursive: true })
  install(join(roaming, 'Claude'), 'local.mcpb.lunet.corvane')
  assert.equal(await getClaudeExtensionState(), 'outdated')
  mock.restoreAll()
})
