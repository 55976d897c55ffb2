import { type KnownBrand, readBrand, upperFirst } from '../brand-models/known-brand.ts'
import { seeded } from '../seeded.ts'
import { objectsIn } from '../things.ts'

/** Distances from which a set is taken. The first word of each decides what the stand-in's camera draws. */
const VIEWS = [
  'A parcel from {name}, just closed, on the counter',
  'Somebody at work, laughing, with {detail}',
  'The shop in the street before it opens',
  'A table with {detail}, seen from above',
] as const

/** The words of the brief that name a thing: "our darkest loaf". Else the trade itself gives one: "bakery". */
function topicOf(brief: string, { industry }: KnownBrand): string | undefined {
  const topic = [...brief.split(/[.,:;!?"„”“]|\s[–—]\s/), industry]
    .find((words) => objectsIn(words).length > 0)
    ?.trim()
  return topic && upperFirst(topic)
}

/** What the pictures of a post show, before there is a layout. */
export function replyAsPicturePlanner(user: string): string {
  const brand = readBrand(user)
  const { pick } = seeded(user)
  const count = Number(/^(\d+) PICTURES, ONE POST/m.exec(user)?.[1] ?? 1)
  const aspects = /pick exactly one: (.+)$/m.exec(user)?.[1]?.split(', ') ?? ['1:1']
  const brief = user.slice(user.indexOf('WHAT THE USER WANTS'))
  const topic = topicOf(brief.slice(brief.indexOf('\n')), brand)
  const isObject = /^Kind of post: (?:product|offer)/m.test(user) || /cut.?out|isolat|bez tła/i.test(brief)
  const pictures = Array.from({ length: count }, (_, index) => {
    const detail = pick(brand.trade.details)
    const cutout = isObject && index === 0
    const subject = cutout
      ? `${topic ?? 'The product itself'}, whole and seen from the front`
      : topic && index === 0
        ? `${topic}, close by`
        : (
            VIEWS[
              (index + (count === 1 ? Math.floor(seeded(brief).number() * VIEWS.length) : 0)) % VIEWS.length
            ] ?? VIEWS[0]
          )
            .replace('{name}', brand.name)
            .replace('{detail}', detail)
    return {
      aspect: cutout
        ? (aspects.find((aspect) => aspect === '1:1') ?? aspects[0])
        : aspects[index % aspects.length],
      backgroundTreatment: cutout ? 'cutout' : 'scene',
      subject,
      prompt: `${subject}. Eye level, a normal lens, low light from the left. The upper third is quiet.`,
    }
  })
  const arrangement = 'One large picture with the headline on its edge.'
  return JSON.stringify(count === 1 ? { arrangement, ...pictures[0] } : { arrangement, pictures })
}
