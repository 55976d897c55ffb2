/*
 * Answers a request for art direction with JSON whose sentences are fixed except for the brand's
 * name and what its trade leaves behind or is shaped like. The platform is always written, the
 * illustration system only when the system prompt leaves room for it.
 */
import { readBrand, upperFirst } from './known-brand.ts'

export function replyAsArtDirector(user: string, system: string): string {
  const { trade } = readBrand(user)
  // The match is exact, without a space after the colon. A system prompt with any other spacing
  // still gets an illustration system.
  const drawn = !system.includes('"illustrationSystem":null')
  return JSON.stringify({
    creativePlatform: writePlatform(user),
    illustrationSystem: drawn ? writeSystem(trade.forms) : null,
  })
}

/** The art direction of a brand, grown out of its trade. */
export function writePlatform(user: string) {
  const { name, trade } = readBrand(user)
  // The platform speaks of the first form alone, so a trade must have at least one; upperFirst
  // cannot take undefined.
  const [form] = trade.forms
  return {
    centralIdea: `${name} shows its work a moment before it is finished. ${upperFirst(form)} returns as the sign of that moment.`,
    signatureDevice:
      'One straight edge cuts every frame: of shadow in photographs, of colour in designed pieces. The subject reaches a little way across it.',
    photographicSignature: `${upperFirst(trade.trace.en)} in low light from one side; deep shadows with open detail, fine grain, frames taken from close by.`,
    colorLogic:
      'The dominant colour owns one large surface of each frame, the secondary answers it in cloth, paper or paint, and the accent appears once, no larger than a hand.',
    typographyRole: 'One word or the name, set small and hard against the edge; most frames stay silent.',
    humanEnergy: 'unhurried attention',
  }
}

/**
 * With the forms "a low arch" and "a notch", recurringAssets reads "A low arch, and a notch."
 */
export function writeSystem(forms: readonly string[]) {
  return {
    formLogic: 'Figures and things are built from arcs and one straight side, without small detail.',
    lineLogic: 'One even line for what moves, no line around what rests.',
    colorLogic: 'Fills in the dominant and secondary colour, the accent for one thing only.',
    textureLogic: 'Flat fills with exact edges.',
    spatialLogic: 'Two planes without perspective, a third of the ground empty.',
    recurringAssets: `${upperFirst(forms.join(', and '))}.`,
    photoRelationship: 'The line begins at an edge of the photographed thing and goes on where it ends.',
  }
}
