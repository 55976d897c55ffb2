/*
 * Gathers what a layout model needs to rebuild an approved post on another canvas: prompts,
 * reference pictures and source pictures. The post's first format holds the approved design; the
 * finished format nearest in shape to the target is added as a second example when it is a
 * different one. Stored layouts are settled against the brand before they are drawn or described.
 * The text numbers the pictures by position, so whoever sends the brief must attach the references
 * first and the pool after them, as adaptFormat does.
 */
import { getBrand } from '#main/brands/brand-store.ts'
import type { ChatAttachment } from '#main/spending/openrouter/chat-completion.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { DEFAULT_SOCIAL_FORMAT, socialFormat } from '#shared/social/social-formats.ts'
import { isWaitingForPictures, type SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { buildSocialBrandBlock, buildSocialLookBlock } from '../prompts/brand-block.ts'
import { socialMediumLines } from '../prompts/medium-lines.ts'
import { describePool } from '../prompts/picture-lines.ts'
import { templateForRefinePrompt } from '../prompts/refine-prompt.ts'
import { adaptSystemPrompt } from '../prompts/system-prompts.ts'
import { readBrandLogoAspect } from './brand-mark.ts'
import type { SocialPoolEntry } from './pool-entries.ts'
import { renderForModel } from './post-render.ts'
import { type LayoutPictures, readLayoutPictures, settledLayout } from './settled-layout.ts'

/**
 * Shared with requireDesign in adapt-post.ts, so a post without its first layout fails with the
 * same sentence before a run and within one.
 */
export const NOT_WRITTEN_YET = failureSentence('errors.post.notWritten')

/** A finished form of the post, and what the model is told of it. */
export interface CompositionReference {
  attachment: ChatAttachment
  /**
   * Written without a full stop at its end, because referenceLines adds one.
   */
  line: string
}

/** All that an approved post is laid out anew from. */
export interface AdaptationBrief {
  system: string
  user: string
  references: CompositionReference[]
  /**
   * The same list as in `pictures`, in slot order; its pictures are attached after the references.
   */
  pool: SocialPoolEntry[]
  pictures: LayoutPictures
  /** The approved layout, with its pictures in their slots. */
  approved: SocialTemplate
  logoAspect: number | null
}

/** `reference` is the approved post as the user saw it, for when the studio can't draw it itself. */
export async function buildSocialAdaptationBrief(
  post: SocialCreation,
  target: string,
  reference?: ChatAttachment | null,
): Promise<AdaptationBrief> {
  const brand = post.brandId ? getBrand(post.brandId) : null
  const [primary = DEFAULT_SOCIAL_FORMAT] = post.formats
  // The first format carries the design. Without its layout, or without readable pictures for it,
  // the brief fails before anything is drawn.
  const stored = post.layouts[primary]
  if (!stored) throw new Error(NOT_WRITTEN_YET)
  const pictures = await readLayoutPictures(stored, brand)
  if (!pictures) throw failure('errors.post.picturesUnreadable')
  const { pool } = pictures
  const approved = settledLayout(stored, brand)
  const logoAspect = await readBrandLogoAspect(brand)
  const source = nearestSourceFormat(post, target)
  // When the approved format is itself the nearest, there is no sibling, so the model doesn't get
  // the same layout twice.
  const nearest = source === primary ? undefined : post.layouts[source]
  const sibling = nearest && {
    format: source,
    layout: settledLayout(nearest, brand),
    // A refinement adds to the brief of the format that it changes.
    isCorrected: (nearest.brief ?? '') !== (stored.brief ?? ''),
  }
  const references = await drawReferences({ post, brand, primary, approved, sibling, reference })
  // A target that was laid out before keeps its own grid; a new one takes over that of the
  // approved layout. adaptFormat picks the grid by the same rule, and the two must agree, as the
  // prompt names the grid that the reply is read with.
  const layoutGrid = post.layouts[target]?.layoutGrid ?? approved.layoutGrid
  return {
    system: adaptSystemPrompt(primary, source, target, sibling?.isCorrected ?? false, layoutGrid),
    user: [
      ...(brand ? buildSocialBrandBlock(brand, logoAspect, target) : buildSocialLookBlock(post.look)),
      '',
      ...referenceLines(references),
      ...(pool.length > 0 ? [`PICTURES — ${pool.length} attached, in slot order:`, describePool(pool)] : []),
      '',
      `THE APPROVED POST, on its ${ratioOf(primary)} canvas:`,
      templateForRefinePrompt(approved),
      ...siblingLines(sibling, approved),
      ...socialMediumLines(target, 'THE NEW CANVAS'),
    ].join('\n'),
    references,
    pool,
    pictures,
    approved,
    logoAspect,
  }
}

/** The finished format whose shape is nearest to that of the new one. */
export function nearestSourceFormat({ formats, layouts }: SocialCreation, target: string): string {
  // The logarithm makes wide and tall shapes comparable: 2:1 gives about 0.69 and 1:2 about -0.69,
  // equally far from a square at 0. With plain ratios, 2 would lie 1 away from the square and 0.5
  // only 0.5.
  const shape = (format: string) => Math.log(socialFormat(format).w / socialFormat(format).h)
  const distance = (format: string) => Math.abs(shape(format) - shape(target))
  // The target is left out even if it has a layout, since it is the one being made anew, and so
  // are layouts that still wait for pictures.
  const finished = formats.filter((format) => {
    const layout = layouts[format]
    return format !== target && layout && !isWaitingForPictures(layout)
  })
  const [primary = DEFAULT_SOCIAL_FORMAT] = formats
  // With nothing finished, the first format of the post is the answer, whatever its shape.
  const [first = primary, ...others] = finished
  // Only a strictly smaller distance replaces the best so far, so the earlier format wins a tie:
  // for a square target, 2:1 stays ahead of a later 1:2.
  return others.reduce((best, format) => (distance(format) < distance(best) ? format : best), first)
}

interface Sibling {
  format: string
  layout: SocialTemplate
  /** The user changed it by an instruction. */
  isCorrected: boolean
}

interface ReferenceSources {
  post: SocialCreation
  brand: Brand | null
  primary: string
  approved: SocialTemplate
  sibling: Sibling | undefined
  reference: ChatAttachment | null | undefined
}

async function drawReferences(sources: ReferenceSources): Promise<CompositionReference[]> {
  const { post, brand, primary, approved, sibling, reference } = sources
  // The studio's own drawing goes first; the picture that the caller passed in is used only when
  // there is none.
  const approvedPicture =
    (await renderForModel(approved, post, brand, 'social format primary')) ?? reference ?? null
  // No substitute exists for this one: if it can't be drawn, the sibling is missing among the
  // references, though siblingLines may still describe its layout.
  const siblingPicture =
    sibling && (await renderForModel(sibling.layout, post, brand, 'social format sibling'))
  // Entries without a picture drop out together with their line, so numbers and attachments stay
  // in step. The result holds none, one or two.
  return [
    {
      attachment: approvedPicture,
      line: `The approved post, rendered in full on its ${ratioOf(primary)} canvas`,
    },
    { attachment: siblingPicture, line: sibling ? describeSibling(sibling) : '' },
  ].flatMap(({ attachment, line }) => (attachment ? [{ attachment, line }] : []))
}

/**
 * Tells the model which side wins a conflict: a sibling changed by the client overrules the
 * approved post where they differ, one laid out by the app gives way to it.
 */
function describeSibling({ format, isCorrected }: Sibling): string {
  const shape = `The same post on ${ratioOf(format)}, the finished format closest in shape to this canvas. `
  return isCorrected
    ? `${shape}The client corrected it: where it departs from the approved post, the client chose that, so follow it`
    : `${shape}The app laid it out: take it as a guide to the geometry of a similar shape, and let the approved post win where they differ`
}

function referenceLines(references: readonly CompositionReference[]): string[] {
  // With no reference attached, the heading and the note on slot order would be wrong, so the
  // whole block is left out.
  if (references.length === 0) return []
  const isOne = references.length === 1
  const [noun, they, are] = isOne
    ? ['a composition reference', 'It', 'is']
    : ['composition references', 'They', 'are']
  return [
    `REFERENCES — ${references.length} attached first. ${they} ${are} ${noun}, not ${isOne ? 'an image slot' : 'image slots'}: never put ${isOne ? 'it' : 'them'} in the layout, and never recreate ${isOne ? 'it' : 'them'} as a flattened poster. Read the visual relations and rebuild them with editable layers.`,
    ...references.map(({ line }, index) => `  ${index + 1}. ${line}.`),
    'The images after that are the source pictures in slot order, starting at slot 0.',
  ]
}

/** Where both draw on the same pictures, the model also sees how the other one is built. */
function siblingLines(sibling: Sibling | undefined, approved: SocialTemplate): string[] {
  // The text below promises the same slots, which holds only for equal pools. Comparing them as
  // JSON makes order count too: the same pictures in another order are a different pool, while two
  // layouts without a pool are equal.
  if (!sibling || JSON.stringify(sibling.layout.pool) !== JSON.stringify(approved.pool)) return []
  const meaning = sibling.isCorrected
    ? "Where its sizes, positions, corner radii and colours differ from the approved post, that is the client's decision: carry it over."
    : 'It shows how the app handled a similar shape. The approved post stays the authority.'
  return [
    '',
    `THE SAME POST ON ${ratioOf(sibling.format)}. Same ids, same slots. ${meaning}`,
    templateForRefinePrompt(sibling.layout),
  ]
}

function ratioOf(format: string): string {
  return socialFormat(format).ratioLabel
}
