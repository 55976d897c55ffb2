/** Grey noise without seams. In sRGB its middle is neutral: grain neither lightens nor darkens a post. */
const NOISE = `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256"><filter id="n" x="0" y="0" width="100%" height="100%" color-interpolation-filters="sRGB"><feTurbulence type="fractalNoise" baseFrequency="0.9" numOctaves="2" stitchTiles="stitch"/><feColorMatrix values="1 0 0 0 0 1 0 0 0 0 1 0 0 0 0 0 0 0 0 1"/></filter><rect width="256" height="256" filter="url(#n)"/></svg>`

/** Sharp in an ordinary export. */
const SIDE = 512

let tile: Promise<HTMLImageElement> | undefined

/** The noise as pixels: computed anew for every picture, it would take longer than all the rest of a post. */
export function grainTile(): Promise<HTMLImageElement> {
  tile ??= drawTile()
  return tile
}

async function drawTile(): Promise<HTMLImageElement> {
  const noise = await loadImage(`data:image/svg+xml,${encodeURIComponent(NOISE)}`)
  const canvas = new OffscreenCanvas(SIDE, SIDE)
  canvas.getContext('2d')?.drawImage(noise, 0, 0, SIDE, SIDE)
  // Whoever shows the address finds the picture loaded, as long as this element lives.
  return loadImage(URL.createObjectURL(await canvas.convertToBlob()))
}

async function loadImage(address: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = address
  await image.decode()
  return image
}
