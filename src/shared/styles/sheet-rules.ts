/**
 * What a model is told to write for two quadrants of a style sheet. Every sheet shows the same close-up and the same
 * still life, so that an image model can compare like with like.
 */
export const SHEET_SURFACE_RULE =
  "For a drawn or mixed set: an abstract macro close-up at about 3x magnification, at a spot where a line crosses a filled area and the edge of a shadow, so that line weight, edge quality, texture and grain can be seen. For photographs or 3D: a macro of a material surface that is typical of the set, under the set's own light, with its grain or noise, highlight roll-off, depth of field and bokeh, and without invented light sources, streaks or glowing lines. No recognisable object in either case."

export const SHEET_LIGHT_FORM_RULE =
  "A neutral still life of a sphere, a cube and a draped cloth on a plain surface, made in the style's own medium, with exactly its lighting, its way of shading and the colour of its shadows."
