import type { Brand } from '#shared/brands/brands.ts'
import { mentionTokenText, shortMentionName } from './mention-tokens.ts'

/** What can be named in a prompt: characters, styles or brands. */
export interface MentionKind {
  key: 'character' | 'style' | 'brand'
  /** Follows the at sign, in the language of the interface. */
  trigger: string
  description: string
  icon: string
  searchPlaceholder: string
  emptyText: string
  items: MentionItem[]
  /** The chosen item. The mention field and the pickers around it share the choice. */
  selectedId: string | null
  select: (id: string | null) => void
  /** What is named belongs to the sentence: a model reads the full name there. Otherwise the mention only chooses. */
  isSpoken?: boolean
}

export interface MentionItem {
  id: string
  label: string
  /** Shown before the label, else the brand's picture, else the kind's icon. */
  thumbFileName?: string
  brand?: Pick<Brand, 'id' | 'colors' | 'preferredColors'>
}

/** How the item is written in the prompt; null when its name is blank. */
export function itemToken(kind: MentionKind, item: MentionItem): string | null {
  const name = shortMentionName(item.label)
  return name ? mentionTokenText(kind.trigger, name) : null
}

export function selectedItem({ items, selectedId }: MentionKind): MentionItem | undefined {
  return items.find(({ id }) => id === selectedId)
}

export function selectedToken(kind: MentionKind): string | null {
  const item = selectedItem(kind)
  return item ? itemToken(kind, item) : null
}
