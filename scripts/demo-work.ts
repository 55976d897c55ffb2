/*
 * Makes brands, a style, a character, posts, pictures and canvases through the same bridge that
 * the interface uses. The work goes in stages, since posts need the ids of the brands, and
 * canvases need those of a brand, a style and a character. Within a stage the parts run side by
 * side. The bridge answers with `ok` or an error, and the helpers mostly turn a refusal into an
 * exception, which ends the demo work. Where a job goes on after its answer, `until` asks again
 * for its state.
 */
import type { AppBridge } from '#bridge/bridge.ts'
import type { SocialPostAnswer } from '#bridge/social.ts'
import { emptyCharacterFields } from '#shared/characters/character-rules.ts'
import { startRenderPage } from '../tests/end-to-end/support/post-renderer.ts'
import { until } from '../tests/support/until.ts'
import { makeCanvases } from './demo-canvases.ts'
import { standInForPage } from './page-bridge.ts'
import { addPhotos, buildBrand, type SampleBrief } from './sample-brand.ts'

interface DemoBrand {
  brief: SampleBrief
  /** Photographed, mixed or drawn. */
  illustrationLevel: number
  /**
   * Pictures in words, which buildBrand gets together with the brief.
   */
  photos: string[]
  products: string[]
  /**
   * Each goes to socialCreate as it stands, so the names must be those that the bridge takes.
   */
  posts: { brief: string; formats: string[] }[]
}

/**
 * The order counts: writePosts finds the id of a brand by its position here, and the canvases use
 * the first one.
 */
const BRANDS: readonly DemoBrand[] = [
  {
    brief: {
      name: 'Rye & Ember',
      industry: 'Bakery',
      typographyStyle: 'classic',
      targetAudience: 'Neighbours who care what they eat',
      avoidList: 'wheat ears, chef hats',
      companyDescription: `Rye & Ember is a bakery on the ground floor of an old tram depot. Two sisters bake sourdough
bread in a wood-fired oven that they built themselves, and sell it over the counter from six in the morning until it is
gone. There are five loaves, and each is named after a tram line that once ended here. Whoever comes late gets yesterday's
bread for half the price, and a story with it. On Saturdays people bring their own dough and bake it in the last heat of
the oven. The bakery delivers by cargo bicycle to a dozen cafés nearby, in boxes that come back.`,
    },
    illustrationLevel: 0,
    photos: ['bread on a wooden table', 'an oven in a warm kitchen', 'flour and grain'],
    products: ['a golden loaf of bread on a plain background'],
    posts: [
      {
        brief: 'Line 9, our darkest loaf, is back on Friday from 6 am. "Back on track". €4.50 a loaf.',
        formats: ['portrait', 'vertical', 'ad-300x250'],
      },
      {
        brief: 'Saturday, 14 June, 5 pm: bring your own dough and bake it in our oven. Free.',
        formats: ['square', 'portrait'],
      },
    ],
  },
  {
    brief: {
      name: 'Halden Marsh',
      industry: 'Law firm',
      targetAudience: 'Founders and families with something to settle',
      avoidList: 'gavels, columns, handshakes',
      companyDescription: `Halden Marsh is a law firm of six people in a former customs house by the harbour. They draw up
contracts for small companies and settle what is left behind when somebody dies. Every client gets one lawyer who answers the
phone, and one page that says in plain words what was agreed and what it costs. Nothing is billed by the hour: the price is
fixed before the work begins. Twice a month the firm opens its door for an evening, and anybody may ask one question without
paying for the answer. Half of the clients come because a neighbour told them about such an evening.`,
    },
    illustrationLevel: 50,
    photos: ['a desk with a lamp and a book', 'a door in a stone wall', 'a harbour in the morning'],
    products: ['a blue notebook on a plain background'],
    posts: [
      {
        brief: 'Open evening on Thursday, 12 March, 6 pm: ask one question about your contract for free.',
        formats: ['portrait', 'ad-728x90'],
      },
    ],
  },
  {
    brief: {
      name: 'Curbside',
      industry: 'Sneakers and streetwear',
      typographyStyle: 'expressive',
      targetAudience: 'Skaters between sixteen and thirty',
      avoidList: 'graffiti fonts, flames',
      companyDescription: `Curbside is a streetwear label from a garage behind the skate park. It makes four things: sneakers,
a hoodie, a cap and a bag that holds a board. Each colour is sold until the cloth is used up and never comes back.
The seams are doubled where skaters fall, and whoever tears one gets it mended for life, with a patch in a colour of their own
choice. The drawings on the clothes come from people who skate there, and each of them earns a share of every piece. New things
are shown at night, on the ramp, with a borrowed projector and far too loud music.`,
    },
    illustrationLevel: 100,
    photos: ['a city at night in neon light', 'a cap on a street', 'a skull on a wall'],
    products: ['purple sneakers on a plain background'],
    posts: [
      {
        brief: 'Drop 07: the purple sneakers, Saturday, 9 pm, at the ramp. €89 a pair, 120 pairs.',
        formats: ['square', 'vertical'],
      },
    ],
  },
]

/**
 * The position of a prompt also decides its shape, see makePictures.
 */
const PROMPTS = [
  'A cup of coffee and two cookies on a wooden counter, morning light',
  'A red sailboat on the sea at sunset',
  'A cat asleep on a blue sofa',
  'A yellow bicycle leaning on a wall, flowers in its basket',
  'A small house between mountains and a lake',
  'An old camera on a green table',
  'A guitar by a campfire at night',
  'A bowl of ramen in a neon city at night',
  'A fox in the snow',
  'A tent under the stars',
  'An orange and a glass of wine on a kitchen table',
  'A lighthouse in a storm',
]

/** A look at a post or a character reads all of it. */
const LOOK_EVERY_MS = 25

/** Fills a studio with work that one would like to have made: its own code makes all of it, against the stand-ins. */
export async function makeDemoWork(): Promise<void> {
  const closeRenderPage = await startRenderPage({ hasFonts: true })
  const bridge = standInForPage()
  // Kept so that the `finally` below can put it back, also when something fails on the way.
  const { info } = console
  // What the studio notes on the way would fill the terminal. Its errors stay.
  console.info = () => {}
  try {
    // Must be finished before the next stage, which uses the ids from both.
    const [brandIds, looks] = await Promise.all([buildBrands(), makeStyleAndCharacter(bridge)])
    // The start page shows what was made last, and that should be what people type there.
    await Promise.all([
      writePosts(bridge, brandIds),
      makePictures(bridge),
      makeCanvases(bridge, { ...looks, brandId: brandIds[0] ?? '' }),
    ])
    // Comes after the posts are complete: the key of a small picture is made from the layout, and
    // an unfinished layout would give one that no longer fits later.
    await drawPostThumbs(bridge)
  } finally {
    console.info = info
    await closeRenderPage()
  }
}

function buildBrands(): Promise<string[]> {
  // Promise.all answers in the order of BRANDS, whichever brand is finished first. writePosts
  // relies on that.
  return Promise.all(
    BRANDS.map(async ({ brief, posts: _posts, ...look }) => {
      const { id } = await buildBrand(brief, { language: 'en', ...look })
      return id
    }),
  )
}

async function writePosts(bridge: AppBridge, brandIds: readonly string[]): Promise<void> {
  // Brands go side by side, but the posts of one brand in turn. The bakery's second post is begun
  // only when its first has been created, approved and completed.
  await Promise.all(
    BRANDS.map(async ({ posts }, index) => {
      for (const post of posts) {
        const brandId = brandIds[index] ?? ''
        const id = await written(bridge.socialCreate({ brandId, ...post, generateImage: true }))
        // Approving starts work of its own, so this too waits until nothing is pending.
        await written(bridge.socialApprove(id))
      }
    }),
  )

  // Takes the promise of a call that starts work, and answers with the id of the post once that
  // work is done.
  async function written(started: Promise<SocialPostAnswer>): Promise<string> {
    const answer = await started
    if (!answer.ok) throw new Error(answer.error)
    const { id } = answer.creation
    await until(async () => {
      const now = await bridge.socialGetCreation(id)
      if (!now.ok) throw new Error(now.error)
      const { run, layouts } = now.creation
      // A failed run is still a run, so without this the condition below would not come true while
      // it stays there.
      if (run?.error) throw new Error(run.error)
      // Both must hold: no run is left, and no layout has slots pending. With `portrait` complete
      // and `vertical` still waiting for a picture, it looks again. A format without a layout
      // doesn't hold it up.
      return !run && Object.values(layouts).every((layout) => !layout?.pendingSlots)
    }, LOOK_EVERY_MS)
    return id
  }
}

/** Lists show posts as small pictures, which a window would only draw when it first shows them. */
async function drawPostThumbs(bridge: AppBridge): Promise<void> {
  const { socialThumbKey } = await import('#interface/social/posts/social-thumb-key.ts')
  const { requestSocialThumb } = await import('#interface/social/posts/social-thumb-queue.ts')
  const { socialPostLook } = await import('#interface/social/social-post-look.ts')
  const [posts, brands] = await Promise.all([bridge.socialList(), bridge.listBrands()])
  // Without either list there is nothing to draw, and the work made so far remains.
  if (!posts.ok || !brands.ok) return
  const drawings = posts.creations.map(async ({ brandId, formats, layouts, look }) => {
    // The first format stands for the whole post. A post without a layout for it gets no small
    // picture.
    const template = layouts[formats[0] ?? '']
    if (!template) return
    const brand = brands.brands.find(({ id }) => id === brandId)
    const shown = socialPostLook(brand, look, template)
    // The key and the drawing get the same template and look. If they differed, the picture would
    // be kept under a key that doesn't describe it.
    await requestSocialThumb(await socialThumbKey(template, shown), template, shown)
  })
  await Promise.all(drawings)
}

async function makePictures(bridge: AppBridge): Promise<void> {
  const models = await bridge.listAdminModels()
  // Falls back to an empty id when the models can't be listed or there are none.
  const modelId = (models.ok && models.models[0]?.id) || ''
  // One order after the other: each waits for the answer to the one before, which keeps the order
  // of the list.
  for (const [index, prompt] of PROMPTS.entries()) {
    // The indexes 0, 3, 6 and 9 are wide, so 4 of the 12 pictures differ from the square ones.
    const aspectRatio = index % 3 === 0 ? '3:2' : '1:1'
    await finished(prompt, { prompt, modelId, aspectRatio, resolution: '1K' })
  }
  // One more photo, made only to be edited.
  const [photo = ''] = await addPhotos(['a dog on a beach'])
  const edit = await bridge.openPhotoEdit(photo)
  // A history that was just opened begins with the untouched photo, and the edit below names it as
  // its parent.
  const [original] = edit.ok ? edit.history.versions : []
  if (!edit.ok || !original) return
  await bridge.startPhotoEdit({
    editId: edit.history.id,
    parentVersionId: original.id,
    requestId: crypto.randomUUID(),
    modelId,
    regions: [{ x: 0.62, y: 0.55, w: 0.3, h: 0.35, instruction: 'a red ball', group: 1 }],
    frame: null,
  })

  // Takes its type from the bridge, so a change to the order there shows up here when types are
  // checked. The name only serves the error.
  async function finished(name: string, order: Parameters<typeof bridge.startGenerationBatch>[0]) {
    const batch = await bridge.startGenerationBatch(order)
    if (!batch.ok) throw new Error(`${name}: ${batch.error}`)
  }
}

async function makeStyleAndCharacter(bridge: AppBridge): Promise<{ styleId: string; characterId: string }> {
  const sourceFileNames = await addPhotos([
    'a red house by a lake',
    'a yellow flower on a table',
    'a blue boat on the sea',
  ])
  // Style and character are both answered before their pictures are ready, so the ids are known
  // early and the wait comes below.
  const style = await bridge.createStyle({ sourceFileNames, focus: '', locale: 'en' })
  const character = await bridge.createCharacter({
    name: 'Mara',
    fields: emptyCharacterFields(),
    faceReferences: await addPhotos(['portrait of a woman']),
    itemReferences: [],
  })
  if (!style.ok || !character.ok) throw new Error('There is neither a style nor a character.')
  const [styleId, characterId] = [style.style.id, character.character.id]
  await until(async () => {
    // Asks for both on each look. A read that fails only means another look, whereas `written`
    // gives up on one.
    const [drawn, portrayed] = await Promise.all([bridge.getStyle(styleId), bridge.getCharacter(characterId)])
    return (
      drawn.ok &&
      portrayed.ok &&
      [drawn.style, portrayed.character].every(({ status }) => status === 'done' || status === 'error')
    )
  }, LOOK_EVERY_MS)
  return { styleId, characterId }
}
