import type { FigmaDomTree } from '#shared/figma/dom-tree.ts'
import type { FigmaTextLayout } from '#shared/figma/text-layout.ts'
import type { SocialRenderLook } from '#shared/social/social-look.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, type BinaryData, request } from './members.ts'

/** One format of a post, for Figma. What only a page can measure and draw comes along, by layer. */
export interface SocialFigmaCopyRequest {
  template: SocialTemplate
  /** Media files by picture slot. */
  pool: string[]
  look: SocialRenderLook
  /** In pixels. */
  width: number
  /** Of the frame. */
  name: string
  /** How large a text is that fits its width, as a share of the canvas width. */
  fit: Record<string, number>
  /** Where the letters of a text stand. */
  text: Record<string, FigmaTextLayout>
  /** PNGs of what Figma can't draw itself. */
  rasters: Record<string, BinaryData>
}

export interface FigmaCopied {
  /** Figma shows them once they are clicked. */
  textsWithoutGlyphs: number
}

export interface FigmaFileSaved extends FigmaCopied {
  exportedPath: string
  /** The parts of the page that didn't find room as a whole. */
  incomplete: string[]
}

export const figmaMembers = {
  /** Puts the post on the clipboard. */
  socialCopyToFigma: request<[request: SocialFigmaCopyRequest], IpcResult<FigmaCopied>>(
    'social:copy-to-figma',
    asIs,
  ),
  /** Asks where to save a page as a .fig file, and writes it there. */
  figmaExportDom: request<[page: FigmaDomTree, name: string], IpcResult<FigmaFileSaved>>(
    'figma:export-dom',
    (payload, name) => [{ payload, name }],
  ),
}
