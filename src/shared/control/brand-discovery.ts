/** The steps in which an assistant asks its user about a brand, each with the brand's fields that it fills. */
export const DISCOVERY_FIELDS = {
  brief: [
    'name',
    'companyDescription',
    'industry',
    'targetAudience',
    'language',
    'ageRange',
    'preferredColors',
    'avoidList',
  ],
  personality: ['sliders'],
  direction: ['typographyStyle', 'imageryStyle', 'imageryNote', 'archetype', 'patternMode'],
} as const

export type DiscoveryPart = keyof typeof DISCOVERY_FIELDS

export const DISCOVERY_PARTS = ['brief', 'personality', 'direction'] as const satisfies DiscoveryPart[]

/** What an assistant can show its user of a brand. */
export const BRAND_VIEWS = [...DISCOVERY_PARTS, 'visual'] as const

/** Files that one request may attach to a brand. */
export const MAX_BRAND_REFERENCES = 10

/** What the user may have written in the window, too. */
export const BRAND_TEXTS = [
  'name',
  'companyDescription',
  'industry',
  'targetAudience',
  'avoidList',
  'imageryNote',
] as const
export type BrandText = (typeof BRAND_TEXTS)[number]
