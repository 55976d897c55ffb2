/*
 * Copies a post by gathering everything its layers need and handing it over as one clipboard
 * document. Texts are composed first, since both the outlines and the nodes are made from the
 * composed letters. Pictures and outlines then put their bytes into one shared list and keep only
 * the index, and the nodes refer to the bytes by that index. The list is therefore turned into the
 * clipboard's archive last, after the nodes, which may add to it too.
 */
import sharp from 'sharp'
import { writeClipboardHtml } from '#desktop/clipboard.ts'
import { failure } from '#shared/failures.ts'
import type { FigmaPost } from '#shared/figma/post/layer-nodes.ts'
import type { FigmaImageRef } from '#shared/figma/post/paints.ts'
import { socialToFigmaNodes } from '#shared/figma/post/post-nodes.ts'
import { composeLetters, figmaFontStyle, type FigmaTextLayout } from '#shared/figma/text-layout.ts'
import { CUTOUT_FILE_PREFIX } from '#shared/media/cutout-recipe.ts'
import { socialImageFileName, socialSlotFile, socialTextLayers } from '#shared/social/social-pictures.ts'
import type { SocialLayer } from '#shared/social/social-template.ts'
import { figmaClipboardHtml } from './clipboard-html.ts'
import { figmaDerivedText } from './glyph-text.ts'
import { libraryPicture, pictureHash, type ReadyPicture } from './ready-picture.ts'

export interface SocialFigmaCopy extends Pick<FigmaPost, 'template' | 'look' | 'width' | 'name'> {
  /** Media files by picture slot. */
  pool: readonly string[]
  /** By layer: how large a text is that fits its width, as a share of the canvas width. */
  fit: ReadonlyMap<string, number>
  /** By layer: a PNG of what Figma can't draw itself. */
  rasters: ReadonlyMap<string, Uint8Array>
  /** By layer: where the letters of a text stand. */
  text: ReadonlyMap<string, FigmaTextLayout>
}

/**
 * Puts one format of a post on the clipboard. Pasted into Figma it is a frame with all its layers. Answers how many texts
 * came without the outlines of their letters.
 */
export async function copySocialToFigma(sent: SocialFigmaCopy): Promise<number> {
  const copy = composeTexts(sent)
  const { template, look, width, name, text } = copy
  const blobs: Uint8Array[] = []
  // `push` answers the new length, so one less is the index of what was just added: the first blob
  // gets 0. Indexes stay right because the list only ever grows at its end.
  const addBlob = (bytes: Uint8Array) => blobs.push(bytes) - 1
  const images = await placePictures(copy, addBlob)
  // Shares become pixels of this format: 0.05 on a canvas 1080 wide is a font size of 54.
  const measured = new Map(Array.from(copy.fit, ([id, share]) => [id, { fontSize: share * width }]))
  const derived = await outlineTexts({ template, look, width, text, measured }, addBlob)
  const nodes = socialToFigmaNodes({ template, look, width, name, images, measured, text, derived, addBlob })
  // The first node has to be the frame, as its guid becomes the selection. Without any node this
  // fails before the clipboard is touched, so its former content stays.
  const [frame] = nodes
  if (!frame) throw failure('errors.post.nothingToCopy')
  await writeClipboardHtml(await figmaClipboardHtml(nodes, blobs, frame.guid))
  // Hidden and blank texts don't count as lacking outlines, because nobody would see a difference.
  const shown = socialTextLayers(template).filter((layer) => !layer.hidden && layer.text.trim() !== '')
  return shown.filter(({ id }) => !derived.has(id)).length
}

/**
 * Composing can change a text together with the positions of its letters, so both are replaced as
 * a pair, in copies that leave `sent` as it was. A text without a layout is composed as well, but
 * gets no entry in the map: `outlineTexts` then skips it, and it is counted as a text without
 * outlines.
 */
function composeTexts(copy: SocialFigmaCopy): SocialFigmaCopy {
  const text = new Map(copy.text)
  const layers = copy.template.layers.map((layer) => {
    if (layer.type !== 'text') return layer
    const { text: composed, ...layout } = composeLetters(layer.text, text.get(layer.id) ?? NO_LAYOUT)
    if (text.has(layer.id)) text.set(layer.id, layout)
    return { ...layer, text: composed }
  })
  return { ...copy, template: { ...copy.template, layers }, text }
}

const NO_LAYOUT: FigmaTextLayout = { xs: [], line: [], w: 0, h: 0 }

type AddBlob = (bytes: Uint8Array) => number

/** What each layer shows. A photo is carried once, however many layers show it. */
async function placePictures(
  { template, pool, rasters }: SocialFigmaCopy,
  addBlob: AddBlob,
): Promise<Map<string, FigmaImageRef>> {
  const layers = template.layers.filter(({ hidden }) => !hidden)
  const fileOf = (layer: SocialLayer) =>
    layer.type === 'image' ? socialImageFileName(layer, (slot) => socialSlotFile(pool, slot)) : null
  // The set makes two layers with the same file cost one preparation; layers without a file drop
  // out through the empty array.
  const prepared = await preparePhotos(new Set(layers.flatMap((layer) => fileOf(layer) ?? [])))
  const photos = new Map<string, FigmaImageRef>()
  const images = new Map<string, FigmaImageRef>()
  for (const layer of layers) {
    const file = fileOf(layer)
    const photo = file ? prepared.get(file) : null
    if (file && photo) {
      // The second layer with a file gets the entry of the first, including its `dataBlob`: if the
      // photo went in as blob 0, both point to 0.
      const image = photos.get(file) ?? {
        ...photo,
        dataBlob: addBlob(photo.data),
        cutout: file.startsWith(CUTOUT_FILE_PREFIX),
      }
      photos.set(file, image)
      images.set(layer.id, image)
    }
    // Image layers never fall back to a raster. An empty one is skipped below, as `sharp` couldn't
    // read a size from it.
    const raster = layer.type === 'image' ? null : rasters.get(layer.id)
    if (raster?.length) {
      const { width, height } = await sharp(raster).metadata()
      const hash = pictureHash(raster)
      images.set(layer.id, { hash, dataBlob: addBlob(raster), width, height, cutout: false })
    }
  }
  return images
}

/** Three at a time: ten large ones at once would need a lot of memory. */
async function preparePhotos(files: ReadonlySet<string>): Promise<Map<string, ReadyPicture | null>> {
  const photos = new Map<string, ReadyPicture | null>()
  // All three runners share this one iterator, so each file is taken once: of five files they
  // start with the first three, and whoever is done first takes the fourth.
  const waiting = files.values()
  const prepareNext = async () => {
    for (const file of waiting) photos.set(file, await libraryPicture(file))
  }
  await Promise.all([prepareNext(), prepareNext(), prepareNext()])
  return photos
}

async function outlineTexts(
  post: Pick<FigmaPost, 'template' | 'look' | 'width' | 'text' | 'measured'>,
  addBlob: AddBlob,
): Promise<FigmaPost['derived']> {
  const texts = socialTextLayers(post.template).filter(({ hidden }) => !hidden)
  // Each text answers either nothing or one pair in an array of its own; `flat` removes that outer
  // array, so that only outlined texts reach the map.
  const outlined = await Promise.all(
    texts.map(async (layer) => {
      const layout = post.text.get(layer.id)
      const font = layer.font === 'display' ? post.look.displayFont : post.look.bodyFont
      if (!layout || !font) return []
      const { italic = false } = layer
      // The weight the letters were laid out with goes before the one in the template, or the
      // outlines wouldn't match their positions.
      const weight = layout.weight ?? layer.weight ?? 400
      const laidOut = await figmaDerivedText({
        text: layer.text,
        face: { family: font.family, weight, italic, style: figmaFontStyle({ weight, italic }) },
        fontSize: post.measured.get(layer.id)?.fontSize ?? layer.size * post.width,
        leading: layer.leading,
        layout,
        addBlob,
      })
      return laidOut ? [[layer.id, laidOut] as const] : []
    }),
  )
  return new Map(outlined.flat())
}
