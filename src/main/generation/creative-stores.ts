/** What generation reads of a character: enough to speak of it in a prompt. */
export interface CharacterForPrompts {
  name: string
  /** Null until the first version is finished. */
  current: { fields: { top: string; bottom: string; shoes: string; accessories: string } } | null
}

export interface StyleForPrompts {
  /** Null until the style's images have been read. */
  dna: { type: string } | null
  directive: string
  compositionHint: string
}

export interface BrandForPrompts {
  name: string
  industry: string
  companyDescription: string
  imageryNote: string
  avoidList: string
  creativePlatform: { centralIdea: string; photographicSignature: string; colorLogic: string } | null
}

/** The part of a generation request that a character changes. */
export interface CharacterRequest {
  prompt?: string
  fullPrompt?: string
  referenceFileNames?: string[]
  characterId?: string | null
}

/** Characters, styles and brands build on generation, so their stores are handed in at start-up. */
export interface CreativeStores {
  getCharacter: (id: string) => CharacterForPrompts | null
  getStyle: (id: string) => StyleForPrompts | null
  getBrand: (id: string) => BrandForPrompts | null
  /** The text about the brand's look that was written for the brand as it is now; null when there is none. */
  getBrandEssence: (brandId: string) => string | null
  /** Puts a chosen or mentioned character into the request. Throws the sentence to show when that can't be done. */
  resolveGenerationCharacter: <Request extends CharacterRequest>(request: Request) => Request
}

let stores: CreativeStores = {
  getCharacter: () => null,
  getStyle: () => null,
  getBrand: () => null,
  getBrandEssence: () => null,
  resolveGenerationCharacter: (request) => request,
}

export function setCreativeStores(given: Partial<CreativeStores>): void {
  stores = { ...stores, ...given }
}

export function creativeStores(): CreativeStores {
  return stores
}

/** Texts that the user wrote, the blank ones left out. */
export function joinTexts(texts: readonly string[], separator: string): string {
  return texts
    .map((text) => text.trim())
    .filter(Boolean)
    .join(separator)
}

/** The same as one paragraph. A text that ends its own sentence gets no second full stop. */
export function joinSentences(texts: readonly string[]): string {
  return joinTexts(texts, '. ').replaceAll(/([.!?…])\. /g, '$1 ')
}
