/*
 * Builds the system prompts with which a model designs a post, changes one, or lays one out for
 * another canvas. Each prompt is a list of text blocks for joinBlocks, and their order matters:
 * every output block ends in "The types are these:", so the layer contract has to follow it
 * directly. Fixed blocks are constants, while blocks that depend on the canvas come from functions
 * that take a format. The six decisions and the art direction go into all three prompts, so an
 * edit to either changes designing, refining and adapting alike.
 */
import { joinBlocks, ruleBlock } from '#main/brands/generation/prompt-clauses.ts'
import { isSocialDisplayFormat, socialFormat } from '#shared/social/social-formats.ts'
import type { SocialLayoutGrid } from '#shared/social/social-grid.ts'
import { DISPLAY_PICTURE_MIN_PX } from '#shared/social/social-lint.ts'
import { SOCIAL_PICTURE_COVERAGE, SOCIAL_SIX_DECISIONS, socialArtDirection } from './art-direction.ts'
import { socialTemplateContract } from './layer-contract.ts'

/** For the writer of a new post. */
export function socialSystemPrompt(format: string): string {
  // The third block makes "everything below" a default that a knowledgeable client may override. A
  // block moved above it would leave that waiver and read as binding. The shortlist block counts
  // on the user prompt to offer three structures and to list the brand's existing posts.
  return joinBlocks([
    'You are an art director. You are given one brand, you design one post for it, and you answer in JSON.',
    `The post must arrive finished: one reading order, margins that agree, type that fits, contrast that was checked, and no contact that wasn't meant. The person who asked for it can't fix a layout that is nearly right. They publish it today.`,
    `When the brief, the description of the brand or the copy shows that somebody knows the craft, or asks on purpose for something unusual, that person is the art director: do exactly as they say. Everything below is a default for what they left open. Only the arithmetic is never waived: nothing collides.`,
    METHOD,
    SOCIAL_SIX_DECISIONS,
    `THE STRUCTURE SHORTLIST
The brief offers you three structures. Pick one and name it first in "decisions". Below it, the brief lists the posts that this brand already has and how they are built: don't repeat one of them.`,
    SOCIAL_PICTURE_COVERAGE,
    socialArtDirection(format),
    FINAL_CHECK,
    NEW_POST_OUTPUT,
    socialTemplateContract(format),
  ])
}

/**
 * The constants stand below the function that uses them. That works because its body runs only
 * when called, after the module has been evaluated; a call during loading would throw. The "seven
 * decisions" of step 3 are counted again in the refinement prompt, so both numbers have to change
 * together.
 */
const METHOD = `METHOD
1. Read the brand: what it offers, to whom, its archetype, the roles of its palette, its typefaces, its imagery, its mood, and what it refuses.
2. Read what the post is for, the VISUAL DIRECTION if one was planned, and the actual pictures. Decide now which attached slots lose their background, as the brief explains.
3. Choose one visual idea. Write the seven decisions into "decisions" before you write any layer.
4. Write the copy, within its budget.
5. Place the layers into the structure that you chose. Do the arithmetic of the geometry for every one of them.`

/**
 * The four-to-one type scale and the deliberate overlap are asked for again in
 * SOCIAL_REVIEW_INSTRUCTION. If the two lists drift apart, the review will "fix" posts that passed
 * this check.
 */
const FINAL_CHECK = `FINAL DESIGN CHECK
Look at the post at the size of a phone in a feed:
- Is there one hero, and then the hook?
- Is the largest run at least four times the smallest?
- Does something overlap on purpose?
- Does the treatment of the pictures serve the idea, and is a cutout really one?
- Is there one thing that only this brand would do?
- Does all copy fit? Are the objects whole, does the logo have its clear space, is the contrast right, do the margins agree?
If what you see is a generic card in brand colours, or a photograph with a caption, revise it before you answer.`

/**
 * A sketch of the shape, not valid JSON: "?" marks a key that may be left out. "decisions" stands
 * first because a model writes its answer in order, so the choices are made before any layer
 * depends on them. Slots count from 0: of three attached pictures, the last is slot 2.
 */
const NEW_POST_OUTPUT = `OUTPUT
A JSON object and nothing else:
{
  "decisions": one short line for each decision, the structure first
  "name": two to five words in the language of the brief (without a brief, in the brand's), naming the offer, the occasion or the product as a content calendar would list it; never the layout
  "vibe": one line
  "background": Color
  "layoutGrid": { "columns", "margin" }
  "backgroundGradient"?: Gradient
  "cutoutSlots": the 0-based attached slots whose background is really to be removed; [] for none
  "layers": Layer[]
}
"grain" and "vignette" may stand beside them. The types are these:`

/** For whoever changes a post. */
export function socialRefineSystemPrompt(format: string, layoutGrid?: SocialLayoutGrid): string {
  // Since the answer is the whole post, a layer that the model forgets can't be told from one it
  // removed on purpose. That is why scope, additions and preservation each get a block of their
  // own, ahead of the design rules. Visible breakage is the one thing that may be fixed unasked,
  // and "reply" has to mention it.
  return joinBlocks([
    `You are the art director of this post. You are asked for one change, and you return the whole post as JSON. Everything may move if the change needs it. Your answer is the complete post, not a diff and not a patch.`,
    `SCOPE
Do what was asked, and what that forces, and nothing else. When you are unsure whether something belongs to it, leave it.`,
    `NOTHING ARRIVES UNASKED
Add no layer and remove no layer that the user didn't ask for. When you miss an idea, say so in "reply" instead.`,
    USER_PICTURES,
    PRESERVED_IN_CHANGE,
    `An instruction that is impossible, harmful or against the brand gets the nearest good result. Explain it in "reply".`,
    `LANGUAGE
The copy on the post is always in the brand's language. "reply" and "plan" are in the language of the user's instruction.`,
    `WHAT THE USER SEES
When the first attached image is the rendered post, the instruction speaks of what can be seen there. Fix visible breakage that you meet on the way, and mention it in "reply". The attachments after it are the pictures of the post, in the order of their slots.`,
    `The post already answers the seven decisions. Only those that the instruction moves change.`,
    SOCIAL_SIX_DECISIONS,
    socialArtDirection(format),
    `THEN CHECK YOUR WORK
Do the geometry and the contrast again for every layer that you touched, and for every layer next to one.`,
    REFINE_OUTPUT,
    socialTemplateContract(format, layoutGrid),
  ])
}

/**
 * Suppose the layers use slots 0 and 1, and the NEW picture is slot 2. To replace the hero on slot
 * 0, its layer keeps its frame and gets "slot": 2, while the other layer stays on 1. To add the
 * picture, one more image layer points at 2.
 */
const USER_PICTURES = `USER-SUPPLIED PICTURES
A picture marked NEW was attached for this very change. When the wording is to replace, keep the existing frame and point its "slot" at the new picture; with several frames and no number, take the first visible hero image. When the wording is to add, add one image layer. Other image layers keep their slots. Never claim to have used a new picture while every layer still has its old slot.`

/**
 * The "id" ties a layer to its earlier self. Returned under a new one, it would look like one
 * layer removed and another added.
 */
const PRESERVED_IN_CHANGE = `WHAT TO PRESERVE
Layers that survive keep their "id"; only new layers get new ones. "hidden": true stays hidden, unless the instruction is about that very run. Invent no slots. The post stays the kind of post that it is, with the same purpose.`

/**
 * Unlike the shape for a new post, this has "plan" and "reply" in place of "decisions". An empty
 * "cutoutSlots" means that nothing new is to be isolated, not that earlier cutouts get their
 * background back.
 */
const REFINE_OUTPUT = `OUTPUT
A JSON object and nothing else:
{
  "plan": what was asked, what it forces, what stays
  "reply": one short line to the user, in their language
  "name": unchanged, unless the post is now about something else
  "vibe": one line
  "background": Color
  "layoutGrid": { "columns", "margin" }
  "backgroundGradient"?: Gradient
  "cutoutSlots": only slots that the current instruction asks to isolate; otherwise []
  "layers": Layer[]
}
"grain" and "vignette" stay beside them when the post has them. The types are these:`

/**
 * For whoever lays an approved post out for another canvas. The source is the finished format that is nearest to the
 * new one; it may be the approved one itself. Corrected means that the user changed it by hand.
 */
export function adaptSystemPrompt(
  primary: string,
  source: string,
  target: string,
  isCorrected: boolean,
  layoutGrid?: SocialLayoutGrid,
): string {
  // Puts the ratio label into the prompt instead of the format's id, so that the model reads
  // proportions.
  const canvas = (format: string) => `${socialFormat(format).ratioLabel} canvas`
  // Empty when the approved post is itself the source; isCorrected then has no effect. The text
  // starts with a space because it is spliced in right after a full stop.
  const history =
    source === primary
      ? ''
      : ` You have already laid it out on a ${canvas(source)} too${isCorrected ? ', which the client then corrected by hand' : ''}.`
  // Art direction and contract are built for the target, since the answer has to obey that canvas
  // and not the source's. The cutout block must come after the one that orders a new crop, because
  // it names that rule and overrides it.
  return joinBlocks([
    `You are an art director. Your social post on a ${canvas(primary)} was approved by the client.${history} Now lay the SAME post out on a ${canvas(target)}, and return it as JSON.`,
    `The same post means: the same copy word for word, the same pictures on the same slots, the same palette tokens, typefaces, forms and idea. Only the geometry changes. A layout that is stretched, squeezed or letterboxed is a failed adaptation. Place and size every layer anew, crop every picture anew with "focus" and "zoom", and do the arithmetic under GEOMETRY again for this canvas.`,
    `TRANSPARENT CUTOUTS. An isolated object that is whole keeps its whole silhouette in every format. Resize and move its frame, with "fit": "contain" and no zoom crop. Never cut it into a circle or an arch, never tint its transparent frame, never bring a photographic background back. This outranks the rule to crop anew. Request no new background removals.`,
    visualReferences(source !== primary, isCorrected),
    preservedInAdaptation(target),
    SOCIAL_SIX_DECISIONS,
    socialArtDirection(target),
    ADAPTATION_OUTPUT,
    socialTemplateContract(target, layoutGrid),
  ])
}

/**
 * The wording fixes the order of the attachments: the approved render, then the sibling's if there
 * is one, then the pictures. With a sibling the pictures start at the third attachment, otherwise
 * at the second.
 */
function visualReferences(hasSibling: boolean, isCorrected: boolean): string {
  // Settles which render wins a conflict: a sibling corrected by the client beats the approved
  // post, one laid out by the app yields to it.
  const sibling = isCorrected
    ? 'The second is the finished format closest in shape to this canvas. The client corrected it: where it departs from the approved post, follow it.'
    : 'The second is the finished format closest in shape to this canvas. The app laid it out: take it as a guide to the geometry, and let the approved post win where they differ.'
  // Joined by single line breaks, so that joinBlocks gets all three paragraphs as one block under
  // one heading.
  return [
    `VISUAL REFERENCES. Renders of the finished post come ahead of the pictures. The first is the approved post.${hasSibling ? ` ${sibling}` : ''}`,
    `Find out what makes the design: how dominant the hero is and how large against the type, where image and type overlap on purpose, what lies in front of what, where the empty space is, how pictures are cropped, which way a gradient runs. Keep these relations in the new ratio. Never turn a giant object with type across it into a photo card with a caption beside it. Every essential word stays legible.`,
    `The JSON gives you the exact copy and the identity of the layers; the references show what the design looks like. An existing arrangement comes second to the visual idea of the post.`,
  ].join('\n')
}

/**
 * Display targets may drop the picture or the supporting line and gain a "cta" layer; other
 * targets lose a layer only for want of room and gain none.
 */
function preservedInAdaptation(target: string): string {
  // Why fractions can't simply be copied: type at 0.1 of the width is 108 px on a canvas of 1080
  // px, but 30 px on one of 300 px. A radius follows its own layer instead: 0.1 gives 20 px on a
  // shorter side of 200 px and 8 px on one of 80 px.
  return ruleBlock('WHAT TO PRESERVE.', [
    'Intentional overlaps and the relative dominance of the hero: recompose them together.',
    'Explicit line breaks and gradients. An image with "clip": false stays unclipped, and uses "contain" with the zoom and the focus that were approved.',
    'Every layer keeps its "id". "hidden": true stays hidden.',
    isSocialDisplayFormat(target)
      ? `DISPLAY PLACEMENT: the same idea, palette, type and mark, but not the same layers. Drop the picture when it can't be at least ${DISPLAY_PICTURE_MIN_PX} px wide. Drop the supporting line when the headline carries the message alone. Add a call to action as a text layer with the id "cta" when the approved post has none. The hero word or number may be the only thing on the banner besides the mark and the call to action.`
      : 'Drop a layer only when the canvas really has no room for it, and add none.',
    'Type sizes are fractions of the canvas width: derive every one again, so that the hierarchy reads the same. That holds for every other length that is measured against the canvas too: blur and offset of shadows, widths of strokes, the scale of patterns, the gaps between blocks. A corner "radius" is the one exception: it is a fraction of the shorter side of its own layer and carries over unchanged.',
    'The mark is never under anything. Check its frame against every layer that is painted after it, display type above all: digits leave no gap for a mark.',
  ])
}

/**
 * Has no "cutoutSlots", in keeping with the rule that an adaptation requests no background
 * removals.
 */
const ADAPTATION_OUTPUT = `OUTPUT.
A JSON object and nothing else:
{
  "plan": how the arrangement changes for the new proportions
  "name": unchanged
  "vibe": one line
  "background": Color
  "layoutGrid": { "columns", "margin" }
  "backgroundGradient"?: Gradient
  "layers": Layer[]
}
"grain" and "vignette" come along when the approved post has them. The types are these:`
