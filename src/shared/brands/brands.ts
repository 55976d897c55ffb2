import { failureSentence } from '../failures.ts'
import type { ArchetypeScore, BrandSliders, ImageryStyle, TypographyStyle } from './brand-archetypes.ts'
import type { BrandColor, PreferredColor } from './brand-colors.ts'
import type { AgeRange, BrandLogoVariants, IllustrationSystem } from './brand-fields.ts'
import type { FontSet } from './brand-fonts.ts'
import type { BoardPlan } from './brand-plan.ts'
import type { CreativePlatform } from './brand-text.ts'
import type { FailedOrder } from './failed-order.ts'
import type { PatternAssessment } from './patterns/pattern-proposals.ts'
import type { BrandPattern, PatternMode } from './patterns/pattern-recipes.ts'

/** `generating` and `images_pending` mean that work is running on the brand; `isBrandBusy` knows of all such work. */
export const BRAND_STATUSES = ['draft', 'generating', 'images_pending', 'done', 'error'] as const
export type BrandStatus = (typeof BRAND_STATUSES)[number]

export const BUSY_STATUSES: readonly BrandStatus[] = ['generating', 'images_pending']

/** The error of everything that an exit of the studio has cut short. */
export const BRAND_WORK_LOST_ERROR = failureSentence('brands.errors.interrupted')
/** The error of a brand that has no picture at all; each of them knows its own. */
export const ALL_BRAND_IMAGES_FAILED = failureSentence('brands.errors.allImagesFailed')

/** One brand with everything that hangs off it: a copy as it stood when it was read. */
export interface Brand {
  id: string
  name: string
  companyDescription: string
  preferredColors: PreferredColor[]
  referenceFileNames: string[]
  productShots: ProductShot[]
  logoFileName: string | null
  logoSvgFileName: string | null
  logoVariants: BrandLogoVariants
  /** How the mark can be drawn while there is no logo file. */
  logoIdea: string | null
  logoSummary: string | null
  sliders: BrandSliders
  typographyStyle: TypographyStyle
  preferredFonts: FontSet | null
  inspiration: BrandInspiration | null
  imageryStyle: ImageryStyle
  illustrationLevel: number
  imageryNote: string
  illustrationSystem: IllustrationSystem | null
  archetype: string
  archetypeScores: ArchetypeScore[] | null
  targetAudience: string
  ageRange: AgeRange
  industry: string
  avoidList: string
  language: string | null
  status: BrandStatus
  colors: BrandColor[] | null
  creativePlatform: CreativePlatform | null
  brandSummary: string | null
  brandContext: string | null
  description: string | null
  fonts: FontSet[] | null
  moodImages: MoodImage[] | null
  /** A new board of which no picture came. It waits for a retry, behind the old one. */
  plannedBoard: MoodImage[] | null
  socialFreeUsed: boolean
  imagePrompts: { title: string; prompt: string }[] | null
  buildState: BrandBuildState | null
  boardPlan: BoardPlan | null
  patternMode: PatternMode | null
  patternSelection: string[] | null
  patternAssessment: PatternAssessment | null
  patterns: BrandPattern[]
  generationError: string | null
  /** What the error is about, where a retry can order just that again. */
  failedOrder: FailedOrder | null
  createdAt: number
  updatedAt: number
}

/** Work is running on the brand. A finished one that is built anew stays `done` until its first palette is there. */
export function isBrandBusy({ status, buildState }: Pick<Brand, 'status' | 'buildState'>): boolean {
  return BUSY_STATUSES.includes(status) || buildState?.stage === 'identity_generating'
}

/** It can be shown and worked with: a draft is still a brief. */
export function isBrandReady(brand: Pick<Brand, 'colors' | 'status'>): boolean {
  return (brand.colors?.length ?? 0) > 0 && brand.status !== 'draft'
}

/** A product photo; name and description come with its analysis. */
export interface ProductShot {
  fileName: string
  name: string | null
  description: string | null
}

export interface MoodImage {
  id: string
  model: string
  modelLabel: string
  title: string
  prompt: string
  status: 'processing' | 'completed' | 'failed'
  fileName: string | null
  /** On a completed picture: why its last redo failed. */
  error: string | null
  /** While the picture is drawn again: what stood there, and stands there again should that fail. */
  earlier?: MoodImage
  /** The redo that failed. Its picture may have been paid for, and turn up at the next start. */
  failedRedo?: MoodImage
  kind?: 'clean' | 'applied' | 'identity'
  aspect?: string
  useLogo?: boolean
  hero?: boolean
  department?: string
  type?: string
  slot?: number
  productFileName?: string | null
  referenceFileNames?: string[]
  /** The reference that is the logo; null when there is none. Earlier pictures don't say: there it stands first. */
  logoReferenceFileName?: string | null
  resolution?: string
  quality?: string
  /** Comma-joined, for the statistics. */
  telemetryFeatures?: string
  disliked?: boolean
  /** Only on pictures of a pattern printed on an object. */
  purpose?: 'pattern'
  patternId?: string
  objectId?: string
  patternReferenceFileName?: string
}

/** The stages of a build in which models work, in their order. */
export const BUILD_STEPS = [
  'identity_generating',
  'logos_generating',
  'patterns_generating',
  'moodboard_generating',
] as const
export type BuildStep = (typeof BUILD_STEPS)[number]

/** In these the build waits for the user. */
export const BUILD_REVIEWS = ['palette_review', 'logo_review', 'patterns_review'] as const
export type BuildReview = (typeof BUILD_REVIEWS)[number]

export type BrandBuildStage = BuildStep | BuildReview | 'complete' | 'error'

export function isBuildStep(stage: unknown): stage is BuildStep {
  return BUILD_STEPS.some((step) => step === stage)
}

export function isBuildReview(stage: unknown): stage is BuildReview {
  return BUILD_REVIEWS.some((review) => review === stage)
}

export interface BrandBuildState {
  mode: 'guided' | 'automatic'
  stage: BrandBuildStage
  /** Where a retry resumes. */
  retryStage?: BuildStep
  moodboardPlanned?: boolean
  paletteProposals: PaletteProposal[]
  selectedPaletteId: string | null
  logoCandidates: LogoCandidate[]
  selectedLogoCandidateId: string | null
  error: string | null
  /** Identifies one build: what arrives for another one is dropped. */
  startedAt: number
  updatedAt: number
  hadPosts?: boolean
}

export interface PaletteProposal {
  id: string
  attempt: number
  colors: BrandColor[]
  fonts: FontSet[]
  brandContext: string | null
  description: string
  brandSummary: string
  createdAt: number
}

export interface LogoCandidate {
  id: string
  source: 'generated' | 'uploaded'
  round?: number
  request?: string | null
  baseCandidateId?: string | null
  intent?: 'refine' | 'replace'
  logoIdea: string | null
  logoSummary: string | null
  status: 'processing' | 'completed' | 'failed'
  fileName: string | null
  svgFileName: string | null
  error: string | null
  createdAt: number
}

/** What was read out of the brand's inspiration images. */
export interface BrandInspiration {
  sourceFileNames: string[]
  status: 'analysing' | 'review' | 'accepted' | 'error'
  text: string
  sheet: { surface: string; lightForm: string; specimen: string; framing: string } | null
  motifs: string[]
  mashupFileName: string | null
  mashupText: string | null
  mashupStatus: 'idle' | 'generating' | 'done' | 'error'
  error: string | null
  updatedAt: number
  /** What was read from the images that the brand showed before: it counts again when they come back. */
  earlier?: BrandInspiration
}

type Inspired = Pick<Brand, 'inspiration' | 'referenceFileNames'>

/** A reading counts only for the images that it was made from, in whatever order they are shown. */
export function sameInspirationSources(readFrom: readonly string[], shown: readonly string[]): boolean {
  return readFrom.length === shown.length && readFrom.every((name) => shown.includes(name))
}

/** All readings that a brand holds, the latest first. */
export function inspirationReadings(inspiration: BrandInspiration | null): BrandInspiration[] {
  return [inspiration, inspiration?.earlier].filter((reading) => reading != null)
}

/** The reading of the images that the brand shows now. */
export function liveInspiration({ inspiration, referenceFileNames }: Inspired): BrandInspiration | null {
  const isLive = ({ sourceFileNames }: BrandInspiration) =>
    sameInspirationSources(sourceFileNames, referenceFileNames)
  return inspirationReadings(inspiration).find(isLive) ?? null
}

export function acceptedInspiration(brand: Inspired): BrandInspiration | null {
  const inspiration = liveInspiration(brand)
  return inspiration?.status === 'accepted' ? inspiration : null
}

export function inspirationNeedsReview(brand: Inspired): boolean {
  return brand.referenceFileNames.length > 0 && !acceptedInspiration(brand)
}

/** The file of the mash-up, as long as it was drawn from the accepted text. */
export function inspirationMashup(brand: Inspired): string | null {
  const accepted = acceptedInspiration(brand)
  return accepted?.mashupFileName && accepted.mashupText === accepted.text ? accepted.mashupFileName : null
}

/** What is made once the user has accepted a palette: the logo and the patterns only where they are still missing. */
export function stageAfterPalette(
  brand: Pick<Brand, 'logoFileName' | 'patternMode' | 'patternSelection'>,
): BuildStep {
  return brand.logoFileName ? stageAfterLogo(brand) : 'logos_generating'
}

export function stageAfterLogo(brand: Pick<Brand, 'patternMode' | 'patternSelection'>): BuildStep {
  const wantsPatterns = brand.patternMode === 'suggest' && brand.patternSelection === null
  return wantsPatterns ? 'patterns_generating' : 'moodboard_generating'
}
