/*
 * Changes the mood images of one brand through the app bridge and counts what was drawn for it.
 * The brand and its logo are stored before the window opens; after that each step sends one action
 * from the page and waits until the board is at rest. The last two assertions add up the whole
 * run, so a request too many or too few in any step shows there.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import type { brandBoardMembers } from '#bridge/brand-board.ts'
import type { BrandAnswer } from '#bridge/brands.ts'
import { createBrand } from '#main/brands/brand-store.ts'
import { saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import { BUSY_STATUSES, type Brand, type MoodImage } from '#shared/brands/brands.ts'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { services, open, close } = await prepareStudio()
after(close)

test('a brand gets more pictures, pictures of its own words, and new ones for old', async () => {
  const mark = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M4 1L8 8H1Z"/></svg>'
  const logo = await saveBrandLogoUpload('mark.svg', Buffer.from(mark))
  const { logoSvgFileName, fileName } = logo.ok ? logo : assert.fail(logo.error)
  const { id } = createBrand({ name: 'Ziarno', logoFileName: fileName, logoSvgFileName })
  const { page } = await open()

  async function readBrand(): Promise<Brand> {
    const answer = await page.evaluate((wanted) => window.appBridge.getBrand(wanted), id)
    return answer.ok ? answer.brand : assert.fail(answer.error)
  }
  /** The board once nothing is drawn on it any more. */
  async function order(action: keyof typeof brandBoardMembers, ...sent: unknown[]): Promise<MoodImage[]> {
    // The function runs in the page and can't see the variables here, so the action's name and its
    // arguments are handed over as data, with the brand's id put in front.
    const answer = await page.evaluate(
      ([name, given]) => (window.appBridge[name] as (...args: unknown[]) => Promise<BrandAnswer>)(...given),
      [action, [id, ...sent]] as const,
    )
    assert.ok(answer.ok, JSON.stringify(answer))
    await until(async () => {
      const { status, moodImages } = await readBrand()
      return !BUSY_STATUSES.includes(status) && !moodImages?.some((image) => image.status === 'processing')
    })
    return (await readBrand()).moodImages ?? []
  }

  const wished = await order('generateMoreBrand', 'Two signs with our logo')
  assert.deepEqual(
    wished.map((image) => [image.status, image.referenceFileNames]),
    ['completed', 'completed'].map((status) => [status, [fileName]]),
  )
  // A new picture is expected at the head of the board, so the first one is taken.
  const [own] = await order('generateBrandCustomImages', {
    prompt: 'A cup on a windowsill',
    modelId: 'google/gemini-3.1-flash-image',
    aspectRatio: '3:2',
    generations: 1,
    referenceFileNames: [],
  })
  assert.deepEqual([own?.title, own?.status], ['A cup on a windowsill', 'completed'])

  const [redone] = await order('regenerateBrandImage', own?.id, 'openai/gpt-image-2')
  // Drawing a picture again keeps its id and its place, while the model and the file change.
  assert.deepEqual([redone?.id, redone?.model, redone?.status], [own?.id, 'openai/gpt-image-2', 'completed'])
  const anew = await order('regenerateBrandImages')
  // Two wished pictures, one of its own words, its redrawing and then all three on the board anew:
  // 2 + 1 + 1 + 3 = 7. Each needs a file name of its own, and one request.
  assert.equal(new Set([...wished, own, redone, ...anew].map((image) => image?.fileName)).size, 7)
  assert.equal(services.openRouter.requestsTo('POST /api/v1/images').length, 7)
})
