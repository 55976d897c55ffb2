/*
 * Turns ready characters into the entries of a mention picker, with the face of the current
 * version as the thumbnail. It keeps no state: the selected id and `select` are passed on as they
 * come, so a changed selection needs a new call.
 */
import type { MentionKind } from '#interface/mentions/mention-kinds.ts'
import type { ReadyCharacter } from '#shared/characters/characters.ts'
import { translate } from '../messages.ts'

/** Characters as a text can name them. */
export function characterMentions(
  characters: readonly ReadyCharacter[],
  selectedId: string | null,
  select: MentionKind['select'],
): MentionKind {
  return {
    key: 'character',
    trigger: translate('characters.mentionTrigger'),
    description: translate('characters.title'),
    icon: 'i-ph-user',
    searchPlaceholder: translate('characters.search'),
    emptyText: translate('characters.noMatch'),
    items: characters.map(({ id, name, current }) => ({
      id,
      label: name,
      thumbFileName: current.faceFileName,
    })),
    selectedId,
    select,
    isSpoken: true,
  }
}
