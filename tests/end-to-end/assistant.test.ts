/*
 * Connects an assistant to a running studio and checks what each side sees of the other, from
 * installing the extension to exporting a post. The first two tests run the installed package with
 * a settings folder of their own; the later ones open the studio without naming a program and
 * start the built bridge script. All share one data folder, and each test quits its studio at the
 * end, before the next one opens another. The second test moves the installed version to another
 * folder, so `program` can't be started after it.
 */
import assert from 'node:assert/strict'
import { appendFileSync, existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { after, test } from 'node:test'
import { getMcpConfigForManifest, unpackExtension, validateManifest } from '@anthropic-ai/mcpb'
import { connectAssistant, type ServerEntry } from '../support/assistant.ts'
import { addReadyBrand } from '../support/brands.ts'
import { writtenLayout } from '../support/post-writers.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'
import { installPackage, privateFolder } from './support/studio-window.ts'

const { home, program } = installPackage()
/**
 * The studio gets this folder as XDG_CONFIG_HOME, so an extension unpacked below it is one that
 * the studio finds.
 */
const settings = privateFolder()
const variables = { XDG_CONFIG_HOME: settings }
const { services, dataFolder, open, close } = await prepareStudio()
after(close)
const brandId = addReadyBrand('Salt')

test('the extension from the settings brings an assistant into the studio', async () => {
  const { page, openings, close: quit } = await open({ program, variables })
  const state = async () => {
    const answer = await page.evaluate(() => window.appBridge.getClaudeExtensionState())
    // A refused answer gives `false`, which equals none of the expected states, so the assertion
    // fails and shows it.
    return answer.ok && answer.state
  }
  assert.equal(await state(), 'missing')
  await page.evaluate(() => (location.hash = '#/settings?tab=integrations'))
  await page.getByRole('button', { name: 'Install in Claude Desktop' }).click()
  await page.getByText('Confirm the install in the Claude Desktop dialog.').first().waitFor()
  // The message above is awaited first, so that the newest recorded opening is the bundle.
  const extension = await installAsClaudeDoes(String(openings().at(-1)?.['open']))
  assert.equal(await state(), 'current')

  const assistant = await connectAssistant({ entry: extension.entry })
  await page.getByText('Claude connected').waitFor()
  await page.evaluate(() => (location.hash = '#/'))
  const { facts } = await assistant.call('generate_images', { prompt: 'A fern in a blue pot' })
  const { text, pictures } = await assistant.call('get_images', { jobIds: facts['jobIds'] })
  assert.match(text, /"status":"completed"/)
  assert.equal(pictures.length, 1)
  await page.getByRole('img', { name: 'A fern in a blue pot' }).waitFor()
  await assistant.close()

  // One added line break makes the script differ from what the studio expects, which is enough for
  // 'outdated'.
  appendFileSync(extension.script, '\n')
  assert.equal(await state(), 'outdated')
  const older = await connectAssistant({ entry: extension.entry, revision: 'older' })
  assert.match((await older.call('list_models')).text, /older than the Lunet that runs/)
  await older.close()
  await quit()
})

/**
 * Unpacks the bundle, checks its manifest and derives from it the command that a client would
 * start. The manifest can only be read once the bundle is unpacked. The entry runs the Node of
 * this test in place of the plain `node` that the manifest asks for.
 */
async function installAsClaudeDoes(bundle: string): Promise<{ script: string; entry: ServerEntry }> {
  const folder = join(settings, 'Claude', 'Claude Extensions', 'local.mcpb.lunet.corvane')
  assert.ok(await unpackExtension({ mcpbPath: bundle, outputDir: folder, silent: true }))
  assert.ok(validateManifest(join(folder, 'manifest.json')))
  const config = await getMcpConfigForManifest({
    manifest: JSON.parse(readFileSync(join(folder, 'manifest.json'), 'utf8')),
    extensionPath: folder,
    systemDirs: {},
    userConfig: {},
    pathSeparator: '/',
  })
  assert.ok(config)
  assert.equal(config.command, 'node')
  return {
    script: join(folder, 'server', 'corvane-mcp'),
    entry: {
      command: process.execPath,
      args: config.args ?? [],
      // Only here the studio's data lie elsewhere.
      env: { ...config.env, CORVANE_DATA_FOLDER: dataFolder },
    },
  }
}

test('an entry that somebody copied still finds the studio after an update', async () => {
  const before = await open({ program, variables })
  const setup = await before.page.evaluate(() => window.appBridge.getClaudeDesktopMcpSetup())
  assert.ok(setup.ok)
  // The configuration is text for copying into another program, so the token must not stand in it.
  assert.ok(!setup.setup.configJson.includes(setup.setup.token))
  const { corvane: entry } = JSON.parse(setup.setup.configJson).mcpServers as Record<string, ServerEntry>
  assert.ok(entry)
  // Each call connects anew with the unchanged entry and closes again, so no connection outlives
  // the studio it was made with.
  const call = async () => {
    const assistant = await connectAssistant({ entry })
    const answer = await assistant.call('list_models')
    await assistant.close()
    return answer
  }
  assert.equal((await call()).refused, false)
  await before.close()
  // Without a studio the bridge still accepts the connection and says in its answer what is wrong.
  assert.match((await call()).text, /Lunet is not running/)

  // `program` is app/studio.js inside the version folder, so two steps up lead to that folder.
  // Renaming it takes the old path away, and `newest` then holds `99.0.0`. An entry bound to the
  // old folder would find nothing there.
  const version = dirname(dirname(program))
  const successor = join(dirname(version), '99.0.0')
  renameSync(version, successor)
  writeFileSync(join(home, 'newest'), basename(successor))
  const updated = await open({ program: join(successor, 'app', 'studio.js'), variables })
  assert.equal((await call()).refused, false)
  await updated.close()
})

test('the window follows an assistant to its brand, and nobody loses what they type', async () => {
  const { page, close: quit } = await open()
  const assistant = await connectAssistant({ entry: entryOf(dataFolder) })
  const startBrand = async (name: string) => {
    const { facts } = await assistant.call('start_brand', { name })
    return (facts['brand'] as { id: string }).id
  }

  // Somebody thinks in the middle of a sentence: what they type next belongs to it, however long it took.
  await page.getByRole('textbox').first().pressSequentially('A fox in')
  const moss = await startBrand('Moss')
  const showIt = page.getByRole('button', { name: 'Show it' })
  await showIt.waitFor()
  // These keys go to whatever has the focus, so the offer must not have taken it from the text
  // box.
  await page.keyboard.type(' the snow')
  await showIt.click()
  await page.waitForURL(`**/brands/${moss}`)
  await page.getByLabel('Company description').fill('In my own words')
  await page.getByLabel('Company description').blur()
  // Only `industry` is sent. The description typed by hand has to survive beside it, and the open
  // page has to take up the new value.
  await assistant.call('save_brand_brief', { brandId: moss, industry: 'Gardening' })
  await page.getByText('Slide toward the words that fit.').waitFor()
  await page.getByRole('button', { name: '2. Brief' }).click()
  assert.equal(await page.getByLabel('Company description').inputValue(), 'In my own words')
  assert.equal(await page.getByLabel('Industry').inputValue(), 'Gardening')

  // Nobody is taken away from a brief that isn't stored yet.
  await page.evaluate(() => (location.hash = '#/brands/new'))
  await page.getByRole('button', { name: '2. Brief' }).click()
  await page.getByLabel('Company description').fill('Half a thought')
  const fern = await startBrand('Fern')
  await page.getByText('Your assistant is working on a brand.').first().waitFor()
  assert.equal(await page.getByLabel('Company description').inputValue(), 'Half a thought')
  await showIt.click()
  await page.waitForURL(`**/brands/${fern}`)
  await page.evaluate(() => (location.hash = '#/brands/new'))
  // The unfinished brief was left for Fern's page and has to be there again on the way back.
  await until(async () => (await page.getByLabel('Company description').inputValue()) === 'Half a thought')

  // Nor from a question: whoever is about to answer it would press something on another page.
  await page.evaluate((id) => (location.hash = `#/brands/${id}`), moss)
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  const question = page.getByRole('dialog', { name: 'Delete brand?' })
  await question.waitFor()
  await startBrand('Heather')
  await page.getByText('Your assistant is working on a brand.').first().waitFor()
  await question.getByRole('button', { name: 'Delete' }).click()
  await page.waitForURL('**/brands')
  const left = await page.evaluate(() => window.appBridge.listBrands())
  // A failed listing gives no names, so the second value below would be false and the test
  // couldn't pass by mistake. Moss gone and Heather present means that the answer reached the
  // brand it was asked about.
  const names = left.ok ? left.brands.map(({ name }) => name) : []
  assert.deepEqual([names.includes('Moss'), names.includes('Heather')], [false, true])

  // Nor in the middle of a stroke.
  await page.mouse.move(700, 500)
  await page.mouse.down()
  const sorrel = await startBrand('Sorrel')
  // That nothing happens can't be waited for, so a fixed time passes with the mouse button down.
  // Only its release lets the page move on.
  await page.waitForTimeout(2500)
  assert.ok(!page.url().endsWith(sorrel))
  await page.mouse.up()
  await page.waitForURL(`**/brands/${sorrel}`)

  await page.evaluate(() => (location.hash = '#/'))
  // Both halves, typed before and after the first offer, are still one sentence after all the page
  // changes.
  await until(async () => (await page.getByRole('textbox').first().inputValue()) === 'A fox in the snow')
  await assistant.close()
  await quit()
})

test('a post that an assistant designs is reviewed, laid out anew and exported', async () => {
  const { page, close: quit } = await open()
  const assistant = await connectAssistant({ entry: entryOf(dataFolder) })
  const brief = await assistant.call('get_post_brief', { brandId, brief: 'Our loaf' })
  // The `s` flag lets the dots run across line breaks. The empty list at the end is what
  // `write_post` must send as `fileNames`.
  assert.match(brief.text, /Our loaf.*Next: write_post .* fileNames, in this order: \[\]/s)
  const { layers, ...design } = writtenLayout('Baked before noon')
  // Only text layers stay, to go with the empty list of files.
  const template = { ...design, layers: layers.filter(({ type }) => type === 'text') }
  const written = await assistant.call('write_post', { brandId, template, fileNames: [] })
  assert.equal(written.pictures.length, 1, 'it sees what it has designed')
  await page.waitForURL(`**/brands/${brandId}`)

  await page.evaluate((id) => (location.hash = `#/social?brand=${id}`), brandId)
  const post = { brandId, postId: (written.facts['post'] as { id: string }).id }
  // Without credit the reason for the failure is kept as the reply in the post, which is where it
  // is looked for. The same request is repeated once there is credit, and a real review follows.
  services.openRouter.setCredits(0)
  await assistant.call('review_post', { ...post, format: 'portrait' })
  assert.match((await assistant.call('get_post', post)).text, /"reply":"Not reviewed: Insufficient credits/)
  services.openRouter.setCredits(50)
  await assistant.call('review_post', { ...post, format: 'portrait' })
  assert.match((await assistant.call('get_post', post)).text, /"reply":"The headline was too quiet/)
  await assistant.call('adapt_post', { ...post, formats: ['square', 'vertical'] })
  const laidOut = await assistant.call('get_post', { ...post, format: 'vertical' })
  assert.match(laidOut.text, /"square":"finished","vertical":"finished"/)
  await page.getByText('9:16').waitFor()
  // The post has no layout for ad-300x250, so the export saves the square one and names the other
  // as not saved, instead of failing as a whole.
  const partly = await assistant.call('export_post', { ...post, formats: ['square', 'ad-300x250'] })
  assert.match(partly.text, /"format":"square".*not saved: ad-300x250/s)
  const { facts } = await assistant.call('export_post', post)
  const files = facts['files'] as { path: string; width: number; height: number }[]
  // Without `formats` the three existing layouts are exported, portrait first. Comparing ratios
  // leaves the size in pixels open: 1080 by 1350 would give 0.8, just as 4 / 5 does. Equal ratios
  // divide to the same number, so no tolerance is needed.
  assert.deepEqual(
    files.map(({ width, height }) => width / height),
    [4 / 5, 1, 9 / 16],
  )
  assert.ok(files.every(({ path }) => existsSync(path)))
  await assistant.close()
  await quit()
})

/** The bridge script that the build has made, for a studio whose data lie elsewhere. */
function entryOf(folder: string): ServerEntry {
  const env = { CORVANE_DATA_FOLDER: folder, CORVANE_CHANNEL: 'release' }
  // The script's path is relative, so the process has to start in the folder that holds `build`.
  return { command: process.execPath, args: ['build/mcp/corvane-mcp'], env }
}
