import { seeded } from '../seeded.ts'
import { readPost } from './known-post.ts'
import { titleOf, writeCopy } from './post-copy.ts'
import { buildStructure, withHeadline } from './structures.ts'
import { VIBES } from './vibes.ts'

/** A new post on one of the structures that the brief offers, with all of its pictures. */
export function replyAsPostDesigner(user: string): string {
  const { brand, pictures, designFor } = readPost(user)
  const brief = /ANY COPY THEY WANT:\n.+\n([^]*)$/.exec(user)?.[1]?.trim() ?? ''
  const copy = writeCopy(brand, brief)
  const structure = chooseStructure(user)
  const cutoutSlots = WANTS_CUTOUT.test(brief) ? pictures.filter(({ isCutout }) => !isCutout).slice(0, 1) : []
  const design = designFor(copy)
  const cut = cutoutSlots.map(({ slot }) => slot)
  const built = buildStructure(structure, {
    ...design,
    pictures: pictures.map((picture) => ({
      ...picture,
      isCutout: picture.isCutout || cut.includes(picture.slot),
    })),
  })
  const draft = isHasty(copy.headline) ? withHeadline(built, 0.55) : built
  return JSON.stringify({
    decisions: [
      `structure: ${structure}`,
      `ground: ${built.background}`,
      'light: one source',
      'type: the display face leads',
    ],
    name: titleOf(copy.headline),
    vibe: VIBES[structure],
    layoutGrid: { columns: 20, margin: 0 },
    cutoutSlots: cut,
    ...draft,
  })
}

const WANTS_CUTOUT =
  /cut.?out|(?:no|without (?:a |its )?|remove the )background|isolat|bez tła|wytnij|wycięt/i

/** The first one offered that the brand doesn't have yet. */
function chooseStructure(user: string): string {
  const offered = [...user.matchAll(/^ {2}\d\. ([\w-]+): /gm)].map(([, key = '']) => key)
  const isNew = (key: string) => !user.includes(VIBES[key] ?? key)
  return offered.find(isNew) ?? offered[0] ?? 'hard-split'
}

/** Now and then a designer is too careful, so that the reviewer has something to mend. */
function isHasty(headline: string): boolean {
  return seeded(headline).number() < 0.35
}
