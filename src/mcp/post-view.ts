/*
 * Turns the studio's answers about posts into blocks for an assistant: a short account of the
 * post, a sentence on what to do next, and the picture if there is room for it. The record is
 * taken out of the answer first, and the account, the state of its work and the next step are
 * derived from it. The picture comes last, because it is measured against the blocks already
 * written.
 */
import type { AgentPost, AgentPostFormat } from '#shared/control/agent-posts.ts'
import { isRecord } from '#shared/records.ts'
import { type Block, facts, fits, text } from './blocks.ts'
import type { Facts } from './studio.ts'

/** A layout as it is stored, with what can be said about it. */
export function describeLayout(answer: Facts, format: string): Block[] {
  // Faults are the lines of `checks` that begin with ERROR. They bring up the advice to mend only
  // once nothing is being made any more; until then the advice is to wait.
  const post = readPost(answer)
  const { notes, checks, preview } = answer
  const { reply } = post
  const hasFaults = Array.isArray(checks) && checks.some((line) => String(line).startsWith('ERROR'))
  const blocks = [
    facts({ post: describePost(post), format, ...(reply && { reply }), notes, checks }),
    text(hasFaults && !isBeingMade(post) ? MEND : nextPostStep(post, format)),
  ]
  return [...blocks, ...showPicture({ line: `${post.name}, ${format}`, ...asRecord(preview) }, blocks)]
}

const MEND =
  'Next: look whether the errors show on the picture, and mend those that do: write_post_format yourself, or refine_post.'

/** Nothing where there is no picture. */
export function showPicture({ line, mimeType, base64 }: Facts, others: readonly Block[]): Block[] {
  // An answer without a preview arrives here with nothing but its `line`, and adds no block. A
  // picture that would break the size limit is replaced by a sentence, so the rest still gets
  // through.
  if (typeof mimeType !== 'string' || typeof base64 !== 'string') return []
  const shown: Block[] = [text(String(line)), { type: 'image', mimeType, data: base64 }]
  return fits([...others, ...shown])
    ? shown
    : [text(`${String(line)}: too large to be shown beside the rest.`)]
}

/** The studio sends its own records. */
export function readPost({ creation }: Facts): AgentPost {
  return creation as AgentPost
}

/**
 * Lets callers spread or destructure a value of unknown type without testing it first.
 */
export function asRecord(value: unknown): Facts {
  return isRecord(value) ? value : {}
}

/** What an assistant needs of a post. */
export function describePost({ id, name, folder, approved, formats, texts }: AgentPost) {
  // Formats become an object from id to state, such as { story: 'finished', square: 'not laid out'
  // }. Hidden layers are left out of the texts.
  return {
    id,
    name,
    folder: folder?.name ?? null,
    approved,
    formats: Object.fromEntries(formats.map((format) => [format.id, stateOf(format)])),
    texts: texts.filter(({ hidden }) => !hidden).map((layer) => layer.text),
  }
}

/**
 * The error is tested before the open slots, since a format can have both, and nobody is working
 * on its picture then.
 */
function stateOf({ laidOut, pendingSlots, pendingError }: AgentPostFormat): string {
  if (!laidOut) return 'not laid out'
  if (pendingError) return `without a picture that could not be made: ${pendingError}`
  return pendingSlots.length > 0 ? 'waiting for its pictures' : 'finished'
}

/** Work that ends by itself, on the layouts or on their pictures. */
export function isBeingMade({ run, formats }: AgentPost): boolean {
  // Slots with an error don't count as work, or get_post would be recommended for a picture that
  // isn't coming. A run counts until it has an error or is null.
  const isDrawn = formats.some(({ pendingSlots, pendingError }) => pendingSlots.length > 0 && !pendingError)
  return isDrawn || (run !== null && !run.error)
}

/** `shown` is the format that the assistant looks at. */
export function nextPostStep(post: AgentPost, shown?: string): string {
  // Running work hides everything else, even missing layouts. With story laid out and square not,
  // `shown` square gets the advice for that one format, while no `shown` gets the list "(square)".
  // A format that the post doesn't list at all counts as missing too. No formats means 0 missing
  // of 0, so the post is called empty.
  const { run, formats } = post
  if (isBeingMade(post)) return 'Lunet is working on it. Next: get_post waits for it, usually 1 to 4 minutes.'
  const missing = formats.filter(({ laidOut }) => !laidOut).map(({ id }) => id)
  const isShownMissing = shown && !formats.some(({ id, laidOut }) => id === shown && laidOut)
  const next =
    missing.length === formats.length
      ? 'The post is empty: delete_post removes it, create_posts or write_post makes another one.'
      : isShownMissing
        ? `The post has no layout for ${shown} yet. Next, if the user wants one: adapt_post has it made (paid), get_format_brief tells how you design it yourself.`
        : missing.length > 0
          ? `Next, if the user likes it: adapt_post lays out what is missing (${missing.join(', ')}).`
          : 'Next: export_post, when the user likes it.'
  // A failed run doesn't replace the advice: it is put in front of it.
  if (!run?.error) return next
  return `The last work on it failed: ${run.error}\nTell the user before you try again: it may cost again. ${next}`
}
