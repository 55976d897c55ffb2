import { itemToken, type MentionKind, selectedItem, selectedToken } from './mention-kinds.ts'
import {
  findTokenRanges,
  type MentionRange,
  replaceRanges,
  resolveTokenRanges,
  type TrackedRange,
} from './mention-tokens.ts'

/** A text that was written anew, with the mentions of the one that it replaces: so the choices remain visible. */
export function carryMentions(
  written: string,
  replaced: string,
  kinds: readonly MentionKind[],
  tracked: readonly TrackedRange[],
): string {
  return kinds.reduceRight((text, kind) => {
    const token = selectedToken(kind) ?? ''
    const tokens = [token, ...kind.items.map((item) => itemToken(kind, item) ?? '')]
    const isMentioned = resolveTokenRanges(replaced, tokens, tracked).get(token)?.length
    return isMentioned ? putMention(text, kind) : text
  }, written)
}

/** Writes the mention of the chosen item where the text speaks of it, or else in front. */
export function putMention(text: string, kind: MentionKind): string {
  const token = selectedToken(kind)
  if (!token) return text
  const places = kind.isSpoken ? findName(text, selectedItem(kind)?.label.trim() ?? '') : []
  return places.length > 0 ? replaceRanges(text, places, token) : `${token} ${text}`
}

/** A sentence may begin with a name that is written small elsewhere. */
function findName(text: string, name: string): MentionRange[] {
  const spellings = new Set([name, name.slice(0, 1).toUpperCase() + name.slice(1)])
  return [...spellings]
    .flatMap((spelling) => findTokenRanges(text, spelling))
    .filter(({ end }) => !/^[\p{L}\p{M}\p{N}_-]/u.test(text.slice(end)))
}
