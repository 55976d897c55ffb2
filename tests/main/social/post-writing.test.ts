import assert from 'node:assert/strict'
import { before, mock, test } from 'node:test'
import sharp from 'sharp'
import type { SocialCreateRequest } from '#bridge/social.ts'
import { createBrand, deleteBrand, updateBrand } from '#main/brands/brand-store.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { isSocialCreationRunning } from '#main/social/creation-runs.ts'
import { getSocialCreation, writeSocialCreationLayout } from '#main/social/social-creations.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { CHAT_ROUTE, chatAnswer, DECISIONS_ROUTE, decisionAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { moodImage } from '../../support/brands.ts'
import { openBridge } from '../../support/bridge.ts'
import { until } from '../../support/until.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const { openRouter, chats } = await openBrandStudio()
const { bridge } = openBridge()

before(async () => {
  for (const method of ['error', 'warn'] as const) mock.method(console, method, () => {})
  const picture = sharp({ create: { width: 500, height: 400, channels: 3, background: '#808080' } })
  const bytes = await picture.png().toBuffer()
  for (const name of ['board-1.png', 'board-2.png', 'own.png', 'new.png']) {
    await writeGeneratedMediaFile(name, bytes)
  }
})

function builtBrand(name = 'Salt'): string {
  const { id } = createBrand({ name })
  const board = [
    moodImage('0', { fileName: 'board-0.png', disliked: true }),
    moodImage('1', { fileName: 'board-1.png', title: 'The counter at six' }),
    moodImage('2', { fileName: 'board-2.png' }),
  ]
  updateBrand(id, { colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }], moodImages: board })
  return id
}

const LAYOUT = {
  name: 'Bread before noon',
  background: 'paper',
  layers: [
    { id: 'photo', type: 'image', slot: 0, fileName: 'made-up.png', frame: { x: 0, y: 0, w: 1, h: 0.5 } },
    {
      id: 'title',
      type: 'text',
      role: 'headline',
      text: 'Baked before noon',
      frame: { x: 0.1, y: 0.6, w: 0.8 },
    },
  ],
}

async function create(request: Partial<SocialCreateRequest> = {}): Promise<SocialCreation> {
  const answer = await bridge.socialCreate({
    brandId: builtBrand(),
    formats: [],
    brief: 'Our loaf',
    ...request,
  })
  return answer.ok ? answer.creation : assert.fail(answer.error)
}

async function atRest({ id }: Pick<SocialCreation, 'id'>): Promise<SocialCreation> {
  await until(() => !isSocialCreationRunning(id))
  return getSocialCreation(id) ?? assert.fail('The post is gone.')
}

test('a new post shows the first picture that it may borrow, under the name that its designer gave it', async () => {
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...LAYOUT, pool: ['stolen.png'], modelId: 'me' }))
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ postType: { choice: 'product' } }))
  const started = await create({ formats: ['square', 'square', 'no-format', 'vertical'] })
  assert.deepEqual(
    [started.formats, started.approved, started.run?.kind],
    [['square', 'vertical'], false, 'generate'],
  )

  const { layouts, name, run } = await atRest(started)
  const layout = layouts['square'] ?? assert.fail('no layout')
  assert.deepEqual([run, name, layout.format, layout.id], [null, LAYOUT.name, 'square', started.id])
  assert.deepEqual([layout.pool, layout.brief, layout.postType], [['board-1.png'], 'Our loaf', 'product'])
  assert.notEqual(layout.modelId, 'me')
  assert.ok(layout.layers.every((layer) => !('fileName' in layer)))
  assert.match(chats()[0]?.user ?? '', /The counter at six/)
})
