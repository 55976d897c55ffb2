import { getPicture } from './studio.ts'

export type Block = { type: 'text'; text: string } | { type: 'image'; mimeType: string; data: string }

/** Assistants refuse answers above 1 MB, with their pictures in Base64. The rest is for what surrounds them. */
const ANSWER_MAX_BYTES = 950_000
const PREVIEW_SIDE = 768

export function text(content: string): Block {
  return { type: 'text', text: content }
}

/** What the studio has answered, as it is: assistants read JSON well. */
export function facts(payload: object): Block {
  return text(JSON.stringify(payload))
}

/**
 * Previews of library files, for the assistant to look at. What doesn't fit into one answer beside `others` is named, so
 * that it can be asked for.
 */
export async function pictures(
  fileNames: readonly string[],
  others: readonly Block[] = [],
): Promise<Block[]> {
  const wanted = [...new Set(fileNames)]
  const blocks: Block[] = []
  for (const [index, fileName] of wanted.entries()) {
    const shown = await preview(fileName)
    if (!fits([...others, ...blocks, ...shown])) {
      const left = wanted.slice(index).join(', ')
      return [...blocks, text(`These don't fit in here; view_images shows them: ${left}`)]
    }
    blocks.push(...shown)
  }
  return blocks
}

async function preview(fileName: string): Promise<Block[]> {
  try {
    return [text(fileName), { type: 'image', ...(await getPicture(fileName, PREVIEW_SIDE)) }]
  } catch (error) {
    return [text(`${fileName}: ${error instanceof Error ? error.message : 'it could not be read.'}`)]
  }
}

export function fits(blocks: readonly Block[]): boolean {
  return Buffer.byteLength(JSON.stringify(blocks)) <= ANSWER_MAX_BYTES
}
