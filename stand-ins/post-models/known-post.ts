import { isRecord, parseJsonOrNull } from '#shared/records.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { type KnownBrand, readBrand } from '../brand-models/known-brand.ts'
import { seeded } from '../seeded.ts'
import type { Copy, Design, Picture } from './parts.ts'
import { readStage } from './stage.ts'
import { readTokens } from './tokens.ts'

/** What a designer gathers about a post from the texts that it is sent. */
export interface KnownPost {
  brand: KnownBrand
  pictures: readonly Picture[]
  /** Everything but the words. */
  designFor: (copy: Copy) => Design
}

export function readPost(prompt: string): KnownPost {
  const brand = readBrand(prompt)
  const pictures = readPictures(prompt)
  const mark = Number(/The mark is ([\d.]+) times as wide/.exec(prompt)?.[1] ?? 0) || null
  const isSigned = !prompt.includes('do not sign')
  const designFor = (copy: Copy): Design => ({
    stage: readStage(prompt),
    tokens: readTokens(prompt),
    copy,
    pictures,
    mark,
    name: isSigned ? brand.name : '',
    // The same for every canvas, so that a post stays itself.
    chance: seeded(`${brand.name} ${copy.headline}`),
  })
  return { brand, pictures, designFor }
}

function readPictures(prompt: string): Picture[] {
  return [...prompt.matchAll(/^ {2}(?:[A-Z ]+ — )?slot (\d+)(.*)$/gm)].map(([, slot, about = '']) => ({
    slot: Number(slot),
    aspect: Number(/aspect ([\d.]+)/.exec(about)?.[1] ?? 1),
    isCutout: /TRANSPARENT CUTOUT/.test(about),
  }))
}

/** The layout that stands in a prompt as JSON, below the line that begins with the heading. */
export function readLayout(prompt: string, heading: string): SocialTemplate {
  const start = prompt.indexOf('{', prompt.indexOf(`\n${heading}`))
  const json = prompt.slice(start, prompt.indexOf('\n}', start) + 2)
  const layout = parseJsonOrNull(json)
  return sanitizeSocialTemplate(isRecord(layout) ? layout : {}, '', false)
}

/** The post that is to be changed or judged. */
export function readPresentLayout(prompt: string): SocialTemplate {
  return { ...readLayout(prompt, 'The post as it stands'), format: readStage(prompt).format }
}

/** The words of a layout, as its structure knows them. */
export function readCopy({ layers }: SocialTemplate): Copy {
  const texts = layers.filter((layer) => layer.type === 'text')
  const textOf = (id: string) => texts.find((layer) => layer.id === id)?.text ?? ''
  const headline = texts.find(({ role }) => role === 'headline')?.text ?? ''
  const body = texts.find(({ role }) => role === 'body')?.text ?? ''
  return {
    headline,
    line: textOf('line') || body,
    cta: textOf('cta') || (texts.find(({ role }) => role === 'cta')?.text ?? ''),
    label: textOf('label') || textOf('sticker-text').replaceAll('\n', ' '),
    hero: textOf('hero') || headline,
  }
}
