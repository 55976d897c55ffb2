import sharp from 'sharp'
import { perceivedLuminance } from '#shared/colors.ts'
import { cutOutFigure } from './product-photos.ts'

/** Who is in a picture, and in which colours it is made, as the studio tells an image model. */
export interface Cast {
  /** A character, or a posed figure, without its backdrop. */
  figure: string | null
  /** Those of a saved style, from the darkest to the lightest. */
  colors: string[]
  /** Of the brand that the picture is made for. */
  logo: string | null
  /** References that are nothing of that. */
  others: string[]
}

/** With such a paragraph the studio begins to explain what it attached. */
const ABOUT_REFERENCES =
  /^(?:INPUT REFERENCES|STYLE|BRAND STYLE|.+ is the CHARACTER|The saved style|(?:HAND )?POSE)\b/

/** A prompt without what the studio says about brand, style, people and references. */
export function withoutCast(prompt: string): string {
  const paragraphs = prompt.split('\n\n')
  return paragraphs.filter((paragraph) => !ABOUT_REFERENCES.test(paragraph)).join('\n\n')
}

export async function castOf(prompt: string, references: readonly string[]): Promise<Cast> {
  const numbered = (words: RegExp) => references[Number(words.exec(prompt)?.[1]) - 1]
  const face = numbered(/\bCHARACTER refs (\d+) \(face\)/)
  const body = numbered(/\bCHARACTER refs \d+ \(face\), (\d+) \(body\)/)
  const pose = numbered(/^(?:HAND )?POSE — input reference (\d+)/m)
  const style = prompt.includes('STYLE REFERENCE: the last attached image') ? references.at(-1) : undefined
  const shown = references.filter((reference) => ![face, body, pose, style].includes(reference))
  // Where each reference is named, nobody has to guess.
  const isForBrand = /^BRAND STYLE LAYER/m.test(prompt) && !/^INPUT REFERENCE \d/m.test(prompt)
  const areLogos = await Promise.all(isForBrand ? shown.map(isBlackOnWhite) : [])
  const [look = ''] = /^STYLE: .*$/m.exec(prompt) ?? /^PALETTE — .*$/m.exec(prompt) ?? []
  return {
    figure: pose ? await posedFigure(pose) : body ? await firstFigure(body) : null,
    colors: (look.match(/#[\da-f]{6}/gi) ?? []).toSorted(
      (a, b) => perceivedLuminance(a) - perceivedLuminance(b),
    ),
    logo: shown.find((_reference, index) => areLogos[index]) ?? null,
    others: shown.filter((_reference, index) => !areLogos[index]),
  }
}

/** Nothing else tells a brand's logo from a photo that somebody added. */
async function isBlackOnWhite(reference: string): Promise<boolean> {
  const { data } = await sharp(bytesOf(reference))
    .flatten({ background: '#ffffff' })
    .resize(48, 48, { fit: 'fill' })
    .toColourspace('srgb')
    .raw()
    .toBuffer({ resolveWithObject: true })
  return data.every((level, at) => Math.abs(level - (data[at - (at % 3)] ?? 0)) < 12)
}

/** A character's sheet shows the person three times, side by side. */
async function firstFigure(sheet: string): Promise<string> {
  const image = sharp(bytesOf(sheet))
  const { width, height } = await image.metadata()
  const first = image.extract({ left: 0, top: 0, width: Math.floor(width / 3), height })
  return (await cutOutFigure(dataAddress(await first.png().toBuffer()))).url
}

/** The mannequin's own colours are labels, and stay out of the picture. */
async function posedFigure(pose: string): Promise<string> {
  const { url } = await cutOutFigure(pose)
  return dataAddress(await sharp(bytesOf(url)).tint('#c98f6b').png().toBuffer())
}

function bytesOf(address: string): Buffer {
  return Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')
}

function dataAddress(png: Buffer): string {
  return `data:image/png;base64,${png.toString('base64')}`
}
