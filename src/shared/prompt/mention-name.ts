import { textStart } from '../records.ts'

const SHORT_NAME_LENGTH = 15

/** The name as it stands in a mention; empty when the label is blank. */
export function shortMentionName(label: string): string {
  const name = label.replaceAll(/\s+/g, ' ').trim()
  if (name.length <= SHORT_NAME_LENGTH) return name
  return `${textStart(name, SHORT_NAME_LENGTH).trimEnd()}…`
}
