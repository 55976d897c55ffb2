/*
 * Builds the document of a page and zips it with its pictures, a thumbnail and a description.
 * Named colours and texts become hidden nodes first, because the page's layers refer to them by
 * guid and are numbered with regard to them.
 */
import { zipSync } from 'fflate'
import sharp from 'sharp'
import { figmaDomNodes } from '#shared/figma/dom-nodes.ts'
import type { FigmaDomTree } from '#shared/figma/dom-tree.ts'
import { fileEnvelope, PAGE } from '#shared/figma/envelope.ts'
import type { FigmaColor, FigmaNodeChange } from '#shared/figma/message.ts'
import { figmaArchive } from './archive.ts'
import { colorVariables, namedStyles, textStyles } from './file-styles.ts'
import type { DomResolution } from './resolve-dom.ts'

/** A .fig file with one page. What the page has names for becomes Figma's own colour variables and text styles. */
export async function buildFigmaFile(
  tree: FigmaDomTree,
  name: string,
  { resolved, blobs: found, files }: DomResolution,
): Promise<Uint8Array> {
  // A copy, since the text styles append their own blobs. Those found before keep their indexes:
  // after ten of them, the first new one gets 10.
  const blobs = [...found]
  const { colors, texts } = namedStyles(tree)
  const variables = colorVariables(colors)
  const styles = await textStyles(texts, variables, (bytes) => blobs.push(bytes) - 1)
  const hidden = [...variables, ...styles]
  // The numbering takes its start from the last hidden node, so the order of `hidden` matters;
  // without any it is 0.
  const layers = figmaDomNodes(tree, PAGE, resolved, {
    variables: guidsByName(variables),
    textStyles: guidsByName(styles),
    firstLocalID: hidden.at(-1)?.guid.localID ?? 0,
  })
  const archive = await figmaArchive({
    type: 'NODE_CHANGES',
    sessionID: 0,
    ackID: 0,
    nodeChanges: [...fileEnvelope(name), ...hidden, ...layers],
    blobs: blobs.map((bytes) => ({ bytes })),
  })
  // Blobs travel inside `canvas.fig`, while `files` become entries of their own, found by their
  // hash.
  const entries = {
    'canvas.fig': archive,
    'thumbnail.png': await drawThumbnail(colors),
    'meta.json': Buffer.from(JSON.stringify(describeFile(tree, name))),
    ...Object.fromEntries(Array.from(files, ([hash, bytes]) => [`images/${hash}`, bytes])),
  }
  // Figma reads nothing that is packed again.
  return zipSync(entries, { level: 0 })
}

/**
 * The set that holds the variables is left out, so its name can't hide a variable's. Of two nodes
 * with the same name, the later one wins.
 */
function guidsByName(nodes: readonly FigmaNodeChange[]): Map<string, FigmaNodeChange['guid']> {
  const named = nodes.filter(({ type }) => type !== 'VARIABLE_SET')
  return new Map(named.map(({ name = '', guid }) => [name, guid]))
}

const THUMBNAIL = { width: 400, height: 225 }

/**
 * The described area has the thumbnail's proportions, cut from the top of the page: 1440 wide
 * gives a height of 810, or the page's own height if that is less.
 */
function describeFile({ root }: FigmaDomTree, name: string): object {
  const { w, h } = root.box
  return {
    client_meta: {
      background_color: { r: 1, g: 1, b: 1, a: 1 },
      thumbnail_size: THUMBNAIL,
      render_coordinates: {
        x: 0,
        y: 0,
        width: w,
        height: Math.min(h, (w * THUMBNAIL.height) / THUMBNAIL.width),
      },
    },
    file_name: name,
    developer_related_links: [],
  }
}

/**
 * Ends exactly at the lower edge: 177 + 48 = 225.
 */
const BAND = { y: 177, height: 48 }

/** White, with the middle step of each palette colour along the lower edge. */
function drawThumbnail(colors: ReadonlyMap<string, FigmaColor>): Promise<Buffer> {
  // Five such colours give stripes 80 wide, at 0, 80, 160 and so on. With none, the division gives
  // Infinity, which no stripe uses, and the picture stays white.
  const shown = Array.from(colors).flatMap(([name, color]) => (name.endsWith('/500') ? [color] : []))
  const width = THUMBNAIL.width / shown.length
  const stripes = shown.map((color, index) => {
    const channels = [color.r, color.g, color.b].map((channel) => Math.round(channel * 255))
    // One pixel wider: no seam shows the white below.
    return `<rect x="${index * width}" y="${BAND.y}" width="${width + 1}" height="${BAND.height}" fill="rgb(${channels.join()})"/>`
  })
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${THUMBNAIL.width}" height="${THUMBNAIL.height}"><rect width="100%" height="100%" fill="#fff"/>${stripes.join('')}</svg>`
  return sharp(Buffer.from(svg)).png().toBuffer()
}
