/*
 * Turns ready styles into a mention kind, with each style's name as the label and its sheet as the
 * thumbnail. The texts are translated during the call, so a result keeps the language of that
 * moment.
 */
import type { MentionKind } from '#interface/mentions/mention-kinds.ts'
import type { ReadyStyle } from '#shared/styles/styles.ts'
import { translate } from '../messages.ts'

/** Styles as a text can name them. */
export function styleMentions(
  styles: readonly ReadyStyle[],
  selectedId: string | null,
  select: MentionKind['select'],
): MentionKind {
  return {
    key: 'style',
    trigger: translate('promptBox.mention.styleTrigger'),
    description: translate('promptBox.mention.styleDescription'),
    icon: 'i-ph-drop',
    searchPlaceholder: translate('promptBox.mention.searchStyles'),
    emptyText: translate('promptBox.mention.noStyles'),
    items: styles.map(({ id, name, sheetFileName }) => ({ id, label: name, thumbFileName: sheetFileName })),
    selectedId,
    select,
  }
}
