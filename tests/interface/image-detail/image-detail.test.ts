/*
 * Rebuilds a prompt from a finished generation and recolours brand logos, and checks both against
 * small hand-made lists. The first two tests feed a generation to similarPrompt, which sorts its
 * reference files by comparing names with the lists, and then ask lostFromSimilar what could not
 * be found again. The last one drives useRecoloredLogos with a fetch whose answers the test
 * releases in the order it wants.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { effectScope } from 'vue'
import type { FeedGeneration } from '#interface/generation/feed-blocks.ts'

const appBridge = { recolorSvg: async () => ({ ok: true }) }
// Static imports would run before this line, so the modules under test are loaded with await
// import once the window stands.
Object.defineProperty(globalThis, 'window', { value: { appBridge } })
const { lostFromSimilar, similarPrompt } = await import('#interface/generation/similar-prompt.ts')
const { recolorLogo, useRecoloredLogos } = await import('#interface/brands/use-recolored-logos.ts')

test('a similar prompt takes out what the studio had added, also without a snapshot', () => {
  const version = { faceFileName: 'character-face-1.png', bodyFileName: 'character-body-1.png' }
  const lists = {
    brands: [
      { id: 'plain', logoFileName: null },
      { id: 'marked', logoFileName: 'brand-logo-1.jpg' },
    ],
    styles: [{ id: 'ink', sheetFileName: 'style-1.png' }],
    characters: [{ id: 'ada', versions: [version] }],
  } as Parameters<typeof similarPrompt>[1]
  // With promptBar null, the settings are worked out from the file names: 'plain' has no logo, so
  // brand-logo-1.jpg points to 'marked', and style-1.png points to 'ink'.
  const generation = {
    prompt: 'A hill',
    modelId: ' maker/one ',
    aspectRatio: '3:2',
    brandIds: ['plain', 'marked'],
    referenceFileNames: [
      'character-face-1.png',
      'character-body-1.png',
      'ref-1.jpg',
      'pose-1.png',
      'brand-logo-1.jpg',
      'style-1.png',
    ],
    promptBar: null,
  } as unknown as FeedGeneration
  // Only ref-1.jpg is left as an image of the user; pose-1.png goes too, although no list names
  // it. The model id loses its outer spaces.
  const similar = {
    prompt: 'A hill',
    modelId: 'maker/one',
    aspectRatio: '3:2',
    characterId: 'ada',
    styleId: 'ink',
    referenceFileNames: ['ref-1.jpg'],
    brandId: 'marked',
    attachBrandLogo: true,
  }
  assert.deepEqual(similarPrompt(generation, lists), similar)

  // A snapshot wins over the file names: its null style stays null despite style-1.png, and a
  // brand that is in no list turns off the logo as well.
  const promptBar = {
    referenceFileNames: ['ref-2.jpg'],
    brandId: 'gone',
    attachBrandLogo: true,
    styleId: null,
  }
  assert.deepEqual(similarPrompt({ ...generation, promptBar }, lists), {
    ...similar,
    styleId: null,
    referenceFileNames: ['ref-2.jpg'],
    brandId: null,
    attachBrandLogo: false,
  })
})

test('a similar prompt never takes old sheets and logos for images of the user, and tells what is gone', () => {
  const referenceFileNames = [
    'character-face-1.png',
    'character-body-1.png',
    'brand-logo-1.jpg',
    'ref-1.jpg',
    'style-1.png',
  ]
  const generation = {
    prompt: 'Ada on a hill',
    modelId: 'maker/one',
    aspectRatio: '3:2',
    brandIds: ['marked'],
    referenceFileNames,
    hasStyleSheet: true,
    promptBar: null,
  } as unknown as FeedGeneration
  const brands = [{ id: 'marked', logoFileName: 'brand-logo-2.jpg' }]
  const styles = [{ id: 'ink', sheetFileName: 'style-2.png' }]

  const similar = similarPrompt(generation, { brands, styles, characters: [] })
  assert.deepEqual(similar.referenceFileNames, ['ref-1.jpg'])
  assert.equal(similar.attachBrandLogo, true, 'the logo of today')
  // The brand is not lost, because 'marked' still exists and merely has a newer logo file.
  assert.deepEqual(lostFromSimilar(generation, similar), ['character', 'style'])

  // Here the style is named by id and found, while the brand is not. The character still counts as
  // lost, since its files are among the references.
  const promptBar = { referenceFileNames: [], brandId: 'gone', attachBrandLogo: true, styleId: 'ink' }
  const ordered = { ...generation, promptBar }
  const again = similarPrompt(ordered, { brands, styles, characters: [] })
  assert.deepEqual(lostFromSimilar(ordered, again), ['character', 'brand'])
})

test("a logo's slow master never brings back the colours before", async (context) => {
  // Holds one resolver for each fetch in the order of the calls, so index 0 is the oldest request.
  const answers: ((color: string) => void)[] = []
  context.mock.method(globalThis, 'fetch', () => {
    const { promise, resolve } = Promise.withResolvers<Response>()
    const svg = (color: string) => `<svg data-ostrivel-fg="${color}" viewBox="0 0 1 1"></svg>`
    answers.push((color) => resolve(new Response(svg(color))))
    return promise
  })
  const fileName = 'brand-logo-1.svg'
  const scope = effectScope()
  const logos = scope.run(() => useRecoloredLogos({ fileNames: () => [fileName, 'photo.png'] }))
  await recolorLogo({ fileName, foreground: '#00ff00', background: '#ffffff' })
  await new Promise(setImmediate)
  assert.equal(answers.length, 2)
  // The newer request is answered first and the older one last; its #000000 must not replace
  // #00ff00.
  answers[1]?.('#00ff00')
  await new Promise(setImmediate)
  answers[0]?.('#000000')
  await new Promise(setImmediate)
  assert.deepEqual(logos?.embeddedColorsFor(fileName), { foreground: '#00ff00', background: '#ffffff' })
  scope.stop()

  const supplied = { fileName: 'brand-logo-upload-1.svg', foreground: '#fff', background: '#000' }
  // The bridge above answers ok to anything, so this refusal comes from recolorLogo itself.
  assert.equal((await recolorLogo(supplied)).ok, false)
})
