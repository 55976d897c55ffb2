/*
 * Compares the whole way from a post to its PNG with the least that any such way needs: resizing a
 * page that shows the post already, waiting for it to be drawn and capturing it. The photo has to
 * be in the media folder before the first drawing, and that drawing comes before the timing, so
 * that the page has something to show.
 */
import { capturePage, resizePage } from '#desktop/page-output.ts'
import { SAMPLE_LOOK, samplePosts } from '#interface/dev/sample-posts.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { renderSocialPng } from '#main/media/social-raster.ts'
import { drawAnswer } from '#stand-ins/pictures.ts'
import { inPage } from '../end-to-end/support/bare-window.ts'
import { renderPage, startPostRenderer } from '../end-to-end/support/post-renderer.ts'
import { ratioOfTimes, report } from './limits.ts'

const ROUNDS = 25
const SIZE = { width: 1080, height: 1350 }
const OTHER_SIZE = { width: 800, height: 600 }
/**
 * The first callback runs before a paint, the second only in the frame after it.
 */
const TWO_FRAMES = 'new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))'

const renderer = await startPostRenderer()
const { b64_json, media_type } = await drawAnswer({ model: '', prompt: 'A harbour', resolution: '2K' })
const photo = `harbour.${media_type.split('/')[1]}`
await writeGeneratedMediaFile(photo, Buffer.from(b64_json, 'base64'))
const template = samplePosts().find(({ id }) => id === 'sample-portrait')
if (!template) throw new Error('The sample is missing.')

const drawPost = () => renderSocialPng({ template, pool: [photo], look: SAMPLE_LOOK, width: SIZE.width })
await drawPost()
const page = renderPage()
/**
 * The last callback leaves the page at 800 by 600, so that a resize to 1080 by 1350 after it is a
 * real change.
 */
const ratio = await ratioOfTimes(
  ROUNDS,
  drawPost,
  async () => {
    await resizePage(page, SIZE)
    await inPage(page, TWO_FRAMES)
    await capturePage(page, SIZE)
  },
  () => resizePage(page, OTHER_SIZE),
)
report('a post as a picture against its page, drawn already, resized and captured', ratio, 1.5)
await renderer.close()
