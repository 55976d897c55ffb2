import type { FigmaGuid, FigmaNodeChange } from './message.ts'
import { IDENTITY, position } from './placement.ts'

const DOCUMENT_ID: FigmaGuid = { sessionID: 0, localID: 0 }

/** The page that layers stand on, pasted or in a file. */
export const PAGE: FigmaGuid = { sessionID: 0, localID: 1 }

/** Where a file keeps its variables and styles. Nobody sees it. */
export const INTERNAL: FigmaGuid = { sessionID: 0, localID: 2 }

const DOCUMENT: FigmaNodeChange = {
  guid: DOCUMENT_ID,
  phase: 'CREATED',
  type: 'DOCUMENT',
  name: 'Document',
  visible: true,
  opacity: 1,
  transform: IDENTITY,
}

function page(name: string): FigmaNodeChange {
  return {
    guid: PAGE,
    phase: 'CREATED',
    parentIndex: { guid: DOCUMENT_ID, position: position(0) },
    type: 'CANVAS',
    name,
    visible: true,
    opacity: 1,
    transform: IDENTITY,
    backgroundOpacity: 1,
    backgroundEnabled: true,
  }
}

/** The two nodes that open every clipboard. */
export const ENVELOPE: readonly FigmaNodeChange[] = [DOCUMENT, page('Page 1')]

/** The three that open a file. */
export function fileEnvelope(pageName: string): FigmaNodeChange[] {
  return [
    { ...DOCUMENT, documentColorProfile: 'SRGB' },
    { ...page(pageName), backgroundColor: { r: 1, g: 1, b: 1, a: 1 }, isPageDivider: false },
    {
      guid: INTERNAL,
      phase: 'CREATED',
      // After all pages.
      parentIndex: { guid: DOCUMENT_ID, position: '~' },
      type: 'CANVAS',
      name: 'Internal Only Canvas',
      visible: false,
      opacity: 1,
      transform: IDENTITY,
      internalOnly: true,
    },
  ]
}
