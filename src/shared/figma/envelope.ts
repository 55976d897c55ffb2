import type { FigmaGuid, FigmaNodeChange } from './message.ts'
import { IDENTITY, position } from './placement.ts'

const DOCUMENT: FigmaGuid = { sessionID: 0, localID: 0 }

/** The page that pasted layers stand on. */
export const FIGMA_PASTE_PAGE: FigmaGuid = { sessionID: 0, localID: 1 }

/** The two nodes that open every clipboard. */
export const ENVELOPE: readonly FigmaNodeChange[] = [
  {
    guid: DOCUMENT,
    phase: 'CREATED',
    type: 'DOCUMENT',
    name: 'Document',
    visible: true,
    opacity: 1,
    transform: IDENTITY,
  },
  {
    guid: FIGMA_PASTE_PAGE,
    phase: 'CREATED',
    parentIndex: { guid: DOCUMENT, position: position(0) },
    type: 'CANVAS',
    name: 'Page 1',
    visible: true,
    opacity: 1,
    transform: IDENTITY,
    backgroundOpacity: 1,
    backgroundEnabled: true,
  },
]
