/*
 * Answers two Figma requests: one copies a drawn post, the other exports a DOM tree to a file.
 * Both arrive as unknown values and are narrowed before the copying or exporting code sees them.
 * When the post or the tree can't be read, the throw happens inside the wrapper that holds the
 * failure sentence.
 */
import { figmaMembers } from '#bridge/figma.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { toBuffer } from '#main/media/encode-for-library.ts'
import { readDrawnPost } from '#main/social/drawn-post.ts'
import { sanitizeFigmaDomPayload } from '#shared/figma/dom-sanitizer.ts'
import { sanitizeFigmaText } from '#shared/figma/text-layout.ts'
import { isFiniteNumber, isRecord, textOrEmpty, textStart, trimmedText } from '#shared/records.ts'
import { SOCIAL_RENDER_MAX_WIDTH } from '#shared/social/social-template.ts'
import { copySocialToFigma, type SocialFigmaCopy } from './copy-post.ts'
import { exportDomToFigmaFile } from './export-dom.ts'

const MIN_WIDTH = 64
const MAX_NAME = 200

export function registerFigmaIpc(handle: Handle): void {
  registerHandlers(handle, figmaMembers, {
    socialCopyToFigma: (sent) =>
      tryAnswer('The post could not be copied.', async () => {
        const textsWithoutGlyphs = await copySocialToFigma(readCopyRequest(sent))
        // Reached only once the copy has resolved, so a failed one isn't counted.
        trackTelemetry('export', { kind: 'social_figma' })
        return { textsWithoutGlyphs }
      }),
    figmaExportDom: (sent) =>
      passAnswer('Could not export the file.', () => {
        const { payload, name } = isRecord(sent) ? sent : {}
        const incomplete = new Set<string>()
        const tree = sanitizeFigmaDomPayload(payload, incomplete)
        if (!tree) throw new Error('Invalid export request.')
        return exportDomToFigmaFile(tree, textOrEmpty(name), [...incomplete])
      }),
  })
}

function readCopyRequest(sent: unknown): SocialFigmaCopy {
  const post = readDrawnPost(sent)
  if (!post) throw new Error('Invalid copy request.')
  const { name, fit, rasters, text } = sent as Record<string, unknown>
  // The spread comes first so that the bounded width replaces the post's own: 20 is raised to 64
  // before the upper limit applies. Unusable entries of fit and rasters are dropped one by one,
  // without failing the copy.
  return {
    ...post,
    width: Math.min(SOCIAL_RENDER_MAX_WIDTH, Math.max(MIN_WIDTH, post.width)),
    name: textStart(trimmedText(name) ?? 'Post', MAX_NAME),
    fit: new Map(entries(fit).filter((entry): entry is [string, number] => isFiniteNumber(entry[1]))),
    rasters: new Map(
      entries(rasters).flatMap(([id, data]) => (isBinary(data) ? [[id, toBuffer(data)]] : [])),
    ),
    text: sanitizeFigmaText(text),
  }
}

/**
 * Anything but a record counts as empty, so a request without fit or rasters still gives two empty
 * maps.
 */
function entries(sent: unknown): [string, unknown][] {
  return Object.entries(isRecord(sent) ? sent : {})
}

function isBinary(value: unknown): value is ArrayBuffer | ArrayBufferView {
  return value instanceof ArrayBuffer || ArrayBuffer.isView(value)
}
