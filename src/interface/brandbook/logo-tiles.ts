/*
 * Builds the tiles that show a brand's logo on different grounds, and picks the ones that a look
 * displays. A raster logo with an original keeps its own colours and brings its supplied versions,
 * each on the ground that suits it; otherwise the tiles are plain, supplied in colour or painted
 * in pairs from the palette. A picture as the ground goes last, and `tilesOfLook` relies on that
 * order.
 */
import {
  bestGroundColor,
  isDarkColor,
  logoGroundFor,
  NEUTRAL_GROUND,
} from '#interface/brands/brand-logo-ground.ts'
import { logoOriginalUrl } from '#interface/brands/logo-mark/paint-logo-mark.ts'
import type { BrandbookTheme } from './brandbook-theme.ts'
import { contrastPairs } from './color-pairs.ts'

/** The logo on one ground. */
export interface LogoTile {
  key: string
  fg: string
  bg: string
  label: string
  /**
   * Known only where the logo is painted in one colour on another; supplied versions and the
   * picture tile have none.
   */
  ratio?: number
  /** A picture as the ground. */
  image?: string
  /** A version that keeps its own colours. */
  original?: { src: string; version: string }
  mono?: boolean
}

const MAX_TILES = 6
const MAX_COLORED = 3
const [WHITE, BLACK] = ['#ffffff', '#000000']

/** Each version of the logo on a ground on which it can be seen. */
export function logoTiles(theme: BrandbookTheme, image: string | null): LogoTile[] {
  const { logo } = theme
  const isOriginal = logo?.kind === 'raster' && logo.original !== undefined
  const tiles = isOriginal ? originalTiles(theme) : paintedTiles(theme, image !== null)
  const onImage = image && { key: 'image', fg: WHITE, bg: BLACK, label: theme.labels.onImage, image }
  return [...tiles, ...(onImage ? [onImage] : [])].slice(0, MAX_TILES)
}

function originalTiles(theme: BrandbookTheme): LogoTile[] {
  const { logo, logoVersions, labels } = theme
  // Narrows the type as well: the lines below read `logo.original` without further tests.
  if (!logo || logo.kind !== 'raster' || !logo.original) return []
  const { negative, mono } = logoVersions
  // The artwork keeps its own colours, so `fg` is merely the black or white that goes with the
  // chosen ground.
  const onGround = (luma: number[] | null, grounds: string[]) => {
    const bg = bestGroundColor(luma, grounds)
    return { bg, fg: isDarkColor(bg) ? WHITE : BLACK }
  }
  const negativeSrc = negative && logoOriginalUrl(negative)
  const negativeLuma = negative?.kind === 'raster' ? (negative.original?.luma ?? null) : null
  const original = logoOriginalUrl(logo)
  // Black and white tiles are added only when the original isn't opaque. The list has five entries
  // at most, which leaves room for the picture tile.
  return [
    {
      key: 'original',
      label: labels.original,
      ...onGround(logo.original.luma, [WHITE, BLACK, NEUTRAL_GROUND]),
      ...(original && { original: { src: original, version: 'original' } }),
    },
    ...(negativeSrc
      ? [
          {
            key: 'negative',
            label: labels.negative,
            ...onGround(negativeLuma, [BLACK, WHITE, NEUTRAL_GROUND]),
            original: { src: negativeSrc, version: 'negative' },
          },
        ]
      : []),
    ...(mono
      ? [
          {
            key: 'mono',
            label: labels.mono,
            ...onGround(logoGroundFor(mono)?.luma ?? null, [WHITE, BLACK, NEUTRAL_GROUND]),
            original: { src: mono, version: 'mono' },
          },
        ]
      : []),
    ...(logo.original.opaque ? [] : plainTiles(theme).map((tile) => ({ ...tile, mono: true }))),
  ]
}

function paintedTiles(theme: BrandbookTheme, hasImage: boolean): LogoTile[] {
  const { colors, labels, paper, logoVersions } = theme
  const colored = logoVersions.colored.slice(0, MAX_COLORED)
  // Supplied colour versions use up the places of palette pairs. With a picture and two versions
  // there is one pair left: two plain tiles, two versions, one pair and the picture make six.
  const pairs = contrastPairs(colors, true, Math.max(0, (hasImage ? 3 : 4) - colored.length))
  return [
    ...plainTiles(theme),
    ...colored.map(({ src, name }, index): LogoTile => {
      const bg = bestGroundColor(logoGroundFor(src)?.luma ?? null, [paper, BLACK, NEUTRAL_GROUND])
      // The version counts from 0, because `logoAddress` reads it as an index into `colored`,
      // while the key and the label count from 1.
      return {
        key: `variant-${index + 1}`,
        fg: isDarkColor(bg) ? WHITE : BLACK,
        bg,
        label: name || `${labels.variant} ${index + 1}`,
        original: { src, version: `colored-${index}` },
      }
    }),
    ...pairs.map(({ fg, bg, ratio }) => ({
      key: `${fg}${bg}`,
      fg,
      bg,
      ratio,
      label: pairName(fg, bg, theme),
    })),
  ]
}

function plainTiles(theme: ColorNames): LogoTile[] {
  // 21 is the contrast of pure black and white, the highest that the WCAG formula can give.
  return [
    { key: 'bw', fg: BLACK, bg: WHITE, ratio: 21, label: pairName(BLACK, WHITE, theme) },
    { key: 'wb', fg: WHITE, bg: BLACK, ratio: 21, label: pairName(WHITE, BLACK, theme) },
  ]
}

type ColorNames = Pick<BrandbookTheme, 'colors' | 'labels'>

function pairName(fg: string, bg: string, theme: ColorNames): string {
  return [fg, bg].map((hex) => colorName(hex, theme)).join(' / ')
}

function colorName(hex: string, { colors, labels }: ColorNames): string {
  if (hex === WHITE) return labels.white
  if (hex === BLACK || hex === '#111111') return labels.black
  // Expects `hex` in lower case, as `contrastPairs` returns it. A colour with an empty name is
  // shown by its hex.
  return colors.find((color) => color.hex.toLowerCase() === hex)?.name || hex.toUpperCase()
}

/** The looks show all of them, four, or one large with three beside it. */
export function tilesOfLook(tiles: readonly LogoTile[], look: number): LogoTile[] {
  if (look === 1) {
    // Of six tiles it shows the first three and the sixth, so that a picture tile isn't lost. Four
    // or fewer stay as they are.
    const last = tiles.at(-1)
    return last && tiles.length > 4 ? [...tiles.slice(0, 3), last] : tiles.slice(0, 4)
  }
  if (look === 2) {
    // Without a picture the third tile is the large one, which for a painted logo is the first
    // after the black and white pair.
    const featured = tiles.find(({ image }) => image) ?? tiles[2] ?? tiles[0]
    if (!featured) return []
    return [featured, ...tiles.filter((tile) => tile !== featured).slice(0, 3)]
  }
  return [...tiles]
}
