export type TermsBlock = { type: 'p'; text: string } | { type: 'ul'; items: string[] }

export interface TermsSection {
  heading: string
  blocks: TermsBlock[]
}

export interface TermsDocument {
  title: string
  /** The version and the day from which it applies. */
  meta: string
  sections: TermsSection[]
}

/** For the clipboard: a blank line after every heading, paragraph and list. */
export function termsPlainText({ title, meta, sections }: TermsDocument): string {
  const paragraphs = sections.flatMap(({ heading, blocks }) => [heading, ...blocks.map(blockText)])
  return [`${title}\n${meta}`, ...paragraphs].join('\n\n')
}

function blockText(block: TermsBlock): string {
  return block.type === 'p' ? block.text : block.items.map((item) => `- ${item}`).join('\n')
}
