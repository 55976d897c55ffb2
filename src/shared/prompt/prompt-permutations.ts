/**
 * Turns a text with choices in double braces into the list of prompts it stands for, and writes
 * such a text back from a list. Parsing comes first and yields blocks in text order that never
 * overlap, which lets expansion walk the text once, copying the stretches between them. The
 * product of the option counts is checked against this limit before any prompt is built.
 */
export const MAX_PROMPT_PERMUTATIONS = 5

export type PermutationSyntaxError = 'unclosed' | 'mismatched' | 'nested' | 'empty'
export type PermutationError = PermutationSyntaxError | 'tooMany'

/** A choice such as `{{red|blue}}`. */
export interface PermutationBlock {
  start: number
  /** Just after the closing braces. */
  end: number
  options: string[]
}

export type ParsedPermutations =
  | { ok: true; blocks: PermutationBlock[] }
  | { ok: false; error: PermutationSyntaxError }

export type ExpandedPrompt =
  | { ok: true; prompts: string[]; hasPermutations: boolean; count: number }
  | { ok: false; error: PermutationError }

export function parsePromptPermutations(text: string): ParsedPermutations {
  const blocks: PermutationBlock[] = []
  let position = 0
  for (;;) {
    const start = text.indexOf('{{', position)
    if (start === -1) {
      return text.includes('}}', position) ? { ok: false, error: 'mismatched' } : { ok: true, blocks }
    }
    const closing = text.indexOf('}}', start + 2)
    if (closing === -1) return { ok: false, error: 'unclosed' }
    const inside = text.slice(start + 2, closing)
    if (inside.includes('{{')) return { ok: false, error: 'nested' }
    // Returning [] for a blank option makes flatMap drop it: `{{ red || blue }}` gives red and
    // blue, while `{{ | }}` gives nothing and ends as 'empty'.
    const options = inside.split('|').flatMap((option) => option.trim() || [])
    if (options.length === 0) return { ok: false, error: 'empty' }
    position = closing + 2
    blocks.push({ start, end: position, options })
  }
}

/** One prompt for each combination of options; the last block changes fastest. */
export function expandPromptPermutations(text: string): ExpandedPrompt {
  const parsed = parsePromptPermutations(text)
  if (!parsed.ok) return parsed
  const { blocks } = parsed
  const count = blocks.reduce((product, { options }) => product * options.length, 1)
  if (count > MAX_PROMPT_PERMUTATIONS) return { ok: false, error: 'tooMany' }

  let prompts = ['']
  let position = 0
  for (const { start, end, options } of blocks) {
    const before = text.slice(position, start)
    // With `a {{x|y}} {{1|2}}` the list grows from [''] to 'a x', 'a y', then to 'a x 1', 'a x 2',
    // 'a y 1', 'a y 2'.
    prompts = prompts.flatMap((prompt) => options.map((option) => prompt + before + option))
    position = end
  }
  const rest = text.slice(position)
  return {
    ok: true,
    prompts: prompts.map((prompt) => prompt + rest),
    hasPermutations: blocks.length > 0,
    count,
  }
}

/** One text that asks for these prompts. */
export function joinPrompts(prompts: readonly string[]): string {
  return prompts.length > 1 ? `{{${prompts.join('|')}}}` : (prompts[0] ?? '')
}
