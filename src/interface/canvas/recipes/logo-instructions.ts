/*
 * Holds the wording that tells a model which kind of logo to draw. One table serves both the
 * choice of a type, with its label, and the prompt. A stored value goes through `readLogoType`
 * first, and the type that comes out selects the instruction.
 */
import type { MessageKey } from '../../messages.ts'

export type LogoType = 'symbol' | 'wordmark' | 'combination'

interface LogoKind {
  type: LogoType
  label: MessageKey
  /** Tells the model what to draw. */
  instruction: string
}

export const LOGO_TYPES: readonly LogoKind[] = [
  {
    type: 'symbol',
    label: 'functionNode.logoMaker.typeSymbol',
    instruction:
      'Produce a SYMBOL MARK only — a single iconic graphic with NO letterforms, NO text, NO wordmark. The mark must work standalone as a recognizable visual identifier.',
  },
  {
    type: 'wordmark',
    label: 'functionNode.logoMaker.typeWordmark',
    instruction:
      'Produce a WORDMARK only — a stylized typographic treatment of the brand name. Use creative custom lettering. NO accompanying symbol or icon — only the typography.',
  },
  {
    type: 'combination',
    label: 'functionNode.logoMaker.typeCombination',
    instruction:
      'Produce a COMBINATION MARK — a balanced lockup of a symbol and a wordmark sitting together as a unified, harmonious mark.',
  },
]

/**
 * Added only when there are reference images, as it speaks of an attached one.
 */
const REFERENCE_INSTRUCTION =
  'A reference image is attached. Treat it as visual direction for the mark: follow its shapes, proportions, weight and overall character, but redraw everything as an original, clean vector logo. Do not trace it, do not carry over photographic detail, texture, shading or background, and keep the result pure black on white.'

/**
 * Takes anything: a missing or unknown value, such as 'emblem', becomes 'symbol', while 'wordmark'
 * stays.
 */
export function readLogoType(value: unknown): LogoType {
  return LOGO_TYPES.find(({ type }) => type === value)?.type ?? 'symbol'
}

/**
 * The type's instruction comes first; the one about references follows after a blank line.
 */
export function logoInstructions(logoType: LogoType, hasReferences: boolean): string {
  const instruction = LOGO_TYPES.find(({ type }) => type === logoType)?.instruction ?? ''
  return hasReferences ? `${instruction}\n\n${REFERENCE_INSTRUCTION}` : instruction
}
