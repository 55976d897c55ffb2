/*
 * Turns the colour and text style names found in a page into nodes for Figma's hidden page: a
 * variable set with its colours, and one sample text for each text style. The names are collected
 * first, and the order in which the walk meets them decides the ids and positions of the nodes.
 * Text styles are numbered after the nodes that are already there, so those must be built before
 * them.
 */
import { faceOf, figmaTextFont } from '#shared/figma/dom-nodes.ts'
import type { FigmaDomText, FigmaDomTree } from '#shared/figma/dom-tree.ts'
import { figmaDomWalk } from '#shared/figma/dom-tree.ts'
import { INTERNAL } from '#shared/figma/envelope.ts'
import {
  type FigmaColor,
  type FigmaGuid,
  type FigmaNodeChange,
  figmaTextData,
  solidPaint,
} from '#shared/figma/message.ts'
import { IDENTITY, position } from '#shared/figma/placement.ts'
import { figmaSampleText } from './glyph-text.ts'

/** What a page has names for. Of two things with one name the first counts. */
export interface NamedStyles {
  colors: Map<string, FigmaColor>
  /** A text that is set in the style. */
  texts: Map<string, FigmaDomText>
}

export function namedStyles({ root }: FigmaDomTree): NamedStyles {
  const colors = new Map<string, FigmaColor>()
  const texts = new Map<string, FigmaDomText>()
  figmaDomWalk(root, (node) => {
    // A colour name counts only on a frame that also has a fill; a later frame can still supply it
    // if this one has none.
    if (node.kind === 'frame' && node.colorVar && node.fill && !colors.has(node.colorVar)) {
      colors.set(node.colorVar, node.fill)
    }
    if (node.kind === 'text' && node.textStyle && !texts.has(node.textStyle)) texts.set(node.textStyle, node)
  })
  return { colors, texts }
}

/**
 * Ids 1:1 and 1:2 are taken by the set and its mode, so the variables start at 1:3.
 */
const VARIABLE_SET: FigmaGuid = { sessionID: 1, localID: 1 }
/** It has no node of its own. */
const MODE: FigmaGuid = { sessionID: 1, localID: 2 }

/** One set with a variable for each colour; nothing without colours. */
export function colorVariables(colors: NamedStyles['colors']): FigmaNodeChange[] {
  if (colors.size === 0) return []
  const set: FigmaNodeChange = {
    ...hiddenNode(VARIABLE_SET, 0),
    type: 'VARIABLE_SET',
    name: 'Brand colors',
    isPublishable: true,
    variableSetModes: [{ id: MODE, name: 'Value', sortPosition: position(0) }],
  }
  const variables = Array.from(colors, ([name, color], index): FigmaNodeChange => {
    // The opacity of the frame where the name was met is dropped: a fill with a = 0.5 still gives
    // an opaque variable.
    const value = { colorValue: { ...color, a: 1 } }
    return {
      ...hiddenNode({ sessionID: 1, localID: MODE.localID + 1 + index }, 1 + index),
      type: 'VARIABLE',
      name,
      isPublishable: true,
      description: '',
      sortPosition: position(1 + index),
      variableSetID: { guid: VARIABLE_SET },
      variableResolvedType: 'COLOR',
      variableDataValues: {
        entries: [{ modeID: MODE, variableData: { value, dataType: 'COLOR', resolvedDataType: 'COLOR' } }],
      },
      variableScopes: [],
      codeSyntax: { entries: [{ platform: 'WEB', value: `var(--color-${name.replaceAll('/', '-')})` }] },
    }
  })
  // The highest localID stands last, which is what textStyles relies on when it continues a list.
  return [set, ...variables]
}

/** What a text style shows of itself, as Figma's own do. */
export const STYLE_SAMPLE = 'Ag'

/** Each with its sample. They follow the other nodes of the hidden page. */
export function textStyles(
  texts: NamedStyles['texts'],
  others: readonly FigmaNodeChange[],
  addBlob: (bytes: Uint8Array) => number,
): Promise<FigmaNodeChange[]> {
  // Assumes that the last node has the highest localID. After a set and three colours that is 5,
  // so the first style becomes 1:6 at position index 4.
  const lastLocalID = others.at(-1)?.guid.localID ?? 0
  return Promise.all(
    Array.from(texts, async ([name, text], index): Promise<FigmaNodeChange> => {
      const { size, lineHeight, letterSpacing, color } = text.font
      // Leading is a ratio here: a line height of 24 at size 16 gives 1.5. Without a sample the
      // node is still made, with the font size as its width and no derived text.
      const sample = await figmaSampleText({
        text: STYLE_SAMPLE,
        face: faceOf(text),
        fontSize: size,
        leading: lineHeight / size,
        letterSpacing,
        addBlob,
      })
      // The spread must stay first, since the lines after it undo its hidden look. Ids come from
      // the index, so it doesn't matter which sample is ready first.
      return {
        ...hiddenNode({ sessionID: 1, localID: lastLocalID + 1 + index }, others.length + index),
        visible: true,
        opacity: 1,
        strokeAlign: 'INSIDE',
        strokeJoin: 'MITER',
        type: 'TEXT',
        name,
        isPublishable: true,
        styleType: 'TEXT',
        sortPosition: position(1 + index),
        ...figmaTextFont(text, sample),
        textData: figmaTextData(STYLE_SAMPLE),
        ...(sample && { derivedTextData: sample.derived }),
        textAlignVertical: 'TOP',
        textAutoResize: 'WIDTH_AND_HEIGHT',
        size: { x: sample?.width ?? size, y: lineHeight },
        transform: IDENTITY,
        fillPaints: [solidPaint(color)],
      }
    }),
  )
}

function hiddenNode(guid: FigmaGuid, index: number): Omit<FigmaNodeChange, 'type'> {
  return {
    guid,
    phase: 'CREATED',
    parentIndex: { guid: INTERNAL, position: position(index) },
    visible: false,
    opacity: 0,
    strokeWeight: 0,
    strokeAlign: 'CENTER',
    strokeJoin: 'BEVEL',
  }
}
