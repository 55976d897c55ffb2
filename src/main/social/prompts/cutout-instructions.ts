/*
 * Gives a layout-writing model its rules on background removal: when to ask for it, how to name
 * the pictures and how to place the cutout that comes back. The text is fixed apart from one
 * paragraph at the front, which depends on whether an existing post is being changed. The model
 * answers with slot numbers in "cutoutSlots", so the rules rely on it having seen the pictures in
 * slot order.
 */
import { joinBlocks } from '#main/brands/generation/prompt-clauses.ts'

/** How a writer asks for pictures without their background. */
export function socialCutoutInstructions(refining = false): string {
  // Without refining, the first entry is the value false instead of a paragraph, so joinBlocks has
  // to accept such entries. With it, the scope rule stands before "removal is the default", which
  // would otherwise invite removals during an unrelated change, such as a new headline.
  return joinBlocks([
    refining &&
      "REFINE SCOPE. Ask for a removal only when the user's current instruction wants an object isolated or a background gone. Any other change keeps the pictures as they are treated now.",
    `BACKGROUND REMOVAL — available for attached pictures. You see the actual images. Decide which of them, if any, gain from isolating their subject, and return their 0-based slots in "cutoutSlots", or [] for none. The app then really removes the background, on this computer, and puts a transparent PNG into the slot. It keeps the original pixel bounds and the order of the slots: design from the position that the subject has in the picture now, not from a tight crop that you imagine.`,
    `When: for a clear product, a packshot, a sculpture or another standalone object whose silhouette strengthens the message. For a product or offer post, removal is the default whenever a picture has one clear, complete subject: an object on its own ground, with a shadow, is what makes the structures "object-stage", "number-hero" and "object-on-line" work. The backdrop stays only when the setting is the message. When the user asks for it, do it, for the picture that they mean. Keep the whole object with its proportions, colours, surface and markings. A painting or a framed artwork is taken off its wall or out of its room as a whole; the colours inside it are never background. Scenes, interiors, photographs of a process and compositions whose setting tells the story stay intact unless removal is asked for. Never choose a slot marked BEING DRAWN. A picture that is already transparent needs no second removal.`,
    `Treatment: the image layer of a cutout has "fit": "contain" and "shape": "rect", no tint and no zoom crop, so that its silhouette shows the ground and the forms behind it. Use the order of the layers to let it overlap a shape or large type, while the headline stays readable and the important parts of the object stay visible. A circle or an arch is a geometric crop, not a removal. A plain or white rectangle is not a transparent cutout. Ask only for effects that the layer contract has.`,
  ])
}
