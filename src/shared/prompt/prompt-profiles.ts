/**
 * Holds the catalogue that decides which lines an enriched prompt has and how they should be
 * written, together with the lookups into it. String ids tie the tables together: apart from
 * `unspecified`, a key in TYPE_CRITERIA is also the id of a profile, and a family's fallback is
 * found by adding `_general` to its name. Advice exists separately for the family, the image type
 * and the receiving model, and nothing here merges the three. A lookup that finds nothing does not
 * throw but ends in null, the neutral profile or an empty string.
 */
export const FAMILIES = ['photo', 'illustration', 'render', 'graphic'] as const
/**
 * Derived from the array, so the list of families is written once. `as const` is what keeps the
 * four literals; without it this type would widen to string and the tables keyed by it would
 * accept any key. After adding a family to the array, the compiler demands an entry for it in
 * FAMILY_GUIDANCE and TYPE_CRITERIA. It does not demand a `_general` profile, and without one
 * generalProfile quietly answers with the neutral profile for the new family.
 */
export type PromptFamily = (typeof FAMILIES)[number]

/** A kind of image: what an enriched prompt for it is made of, and what its writer should attend to. */
export interface PromptProfile {
  /**
   * Must be unique across all families, not just within one, because the lookup takes no family
   * and returns the first match; a second profile with the same id could not be reached through
   * it. The type is a plain string, so the compiler does not notice when an id and its key in
   * TYPE_CRITERIA drift apart. Renaming `oil` in the catalogue alone, for example, would still
   * compile, but looking up the criterion's key `oil` would then give null.
   */
  id: string
  /** Null only for the neutral profile. */
  family: PromptFamily | null
  /**
   * Wording for people rather than a key: no lookup in this module compares it, so it can be
   * reworded without breaking one. It may also differ from the id in more than case, as with
   * `watercolor` and 'Watercolour illustration', so neither can be computed from the other.
   */
  label: string
  /** The labels of the enriched prompt's lines, in order; an underscore stands for a blank. */
  fields: readonly string[]
  /**
   * Says what to put into the lines that `fields` names. Some texts refer to a line by its label:
   * the one for `product_lifestyle` explains MOMENT, and the one for `poster` explains IDEA and
   * TEXT. Renaming such a label therefore means changing the guidance too, since both are plain
   * strings and the compiler sees no link between them. Advice that holds for a whole family has
   * its own place in FAMILY_GUIDANCE; this text is for what sets the one type apart.
   */
  guidance: string
}

/** Used when a prompt establishes no family. */
export const NEUTRAL_PROFILE: PromptProfile = {
  id: 'general',
  family: null,
  label: 'General image',
  fields: ['SUBJECT', 'RELATIONSHIPS', 'COMPOSITION', 'DETAILS'],
  guidance:
    'Preserve the requested subjects, relationships and composition in concrete language. Describe observable details while leaving an unspecified medium open and respecting explicitly requested mixed media.',
}

/** An image type by its id, the neutral one included; null for an id that names none. */
export function getPromptProfile(id: string): PromptProfile | null {
  // The neutral profile is not an entry of PROMPT_PROFILES, so without this line a search for
  // 'general' would give null. Keeping it out means that the entries of the list, all built by
  // `profile`, have a family, although the type would also allow null there. Code that runs
  // through the list to offer image types must add the neutral one itself if it wants it. Because
  // this check comes first, a list entry that reused the id 'general' would never be returned.
  if (id === NEUTRAL_PROFILE.id) return NEUTRAL_PROFILE
  // The comparison is exact, so 'Portrait' or 'portrait ' finds nothing. `?? null` turns the
  // undefined that `find` gives on a miss into the one value callers have to test for.
  // PROMPT_PROFILES is a const declared further down; that works because this body runs only when
  // called, but a call made while the module is still loading, above that declaration, would throw
  // a ReferenceError. The result is the catalogue's own object, not a copy, so changing its label
  // or guidance would change it for every later caller.
  return PROMPT_PROFILES.find((candidate) => candidate.id === id) ?? null
}

/** What a prompt of a family is written by when no type is established; the neutral profile without a family. */
export function generalProfile(family: PromptFamily | null): PromptProfile {
  // For 'photo' this looks up `photo_general`. For null the template produces the text
  // 'null_general', which no profile has as its id, so the lookup misses and the neutral profile
  // is used without a separate branch; that id must stay unused for this to hold. Unlike
  // getPromptProfile, the result is never null. That suits the `unspecified` choice in
  // TYPE_CRITERIA, which is no profile id: looking it up directly gives null, while the family
  // alone is enough to get a profile here.
  return getPromptProfile(`${family}_general`) ?? NEUTRAL_PROFILE
}

/** How to write for the image model that will receive the prompt; empty when there is nothing to say about it. */
export function modelAdapter(modelId: string | null): string {
  // Only the incoming id is lowered, so the texts in MODEL_NOTES must themselves be lower case; an
  // entry written 'Seedream' could never match. A null id becomes the empty string, which contains
  // none of the listed texts and so ends in an empty note. This also means that no listed text may
  // be empty: every string contains the empty one, so such an entry would match any model, and
  // even null, whenever no earlier entry did.
  const id = modelId?.toLowerCase() ?? ''
  // A match anywhere in the id is enough, so a prefix or suffix does no harm:
  // 'vendor/flux-3-image-preview' still gets the note for 'flux-3-image'. The reverse does not
  // hold, and 'gemini-3-pro' alone does not match 'gemini-3-pro-image'. Since the first matching
  // entry wins, a broader text must stand after the narrower ones it would swallow: an entry for
  // 'gpt-image' placed before 'gpt-image-2' would take over its models. Within one entry the order
  // of `ids` makes no difference, as they share one note.
  return MODEL_NOTES.find(({ ids }) => ids.some((part) => id.includes(part)))?.note ?? ''
}

/**
 * Each text has to hold for every type of its family, because a change here is not limited to one
 * of them. The photo entry, for instance, must fit `street` as well as `packshot`, and so it ties
 * capture imperfections to what supports the photograph, while the packshot profile itself asks
 * for almost no grain. The Record type makes a missing family a compile error. There is no entry
 * for null, so code that starts from a profile must deal with the neutral one's null family before
 * it indexes this table.
 */
export const FAMILY_GUIDANCE: Record<PromptFamily, string> = {
  photo:
    'Set the camera position, distance and what is sharp first. Name a lens, film stock or camera treatment only with the visible effect it gives, such as focal compression, subtle grain or a colour cast. Describe natural skin and material texture with light from identifiable sources. Match finish to the brief, keeping catalogue products clean and using capture imperfections only where they support the photograph.',
  illustration:
    'Describe the tool or technique, stroke behaviour, line weight, edges and palette relationships rather than camera parameters. Choose intentional mark variation and a coherent colour system, including a limited palette when suited to the technique. Let paper, ink or paint behaviour explain the surface texture.',
  render:
    'Describe geometry, material roughness, thickness, reflection and translucency as properties in a rendering engine. Specify light sources, camera or projection and a coherent finish. Keep physical scale and material response consistent with the chosen realistic or stylised world.',
  graphic:
    'Specify layout, reading hierarchy, alignment, spacing and colour logic. Put requested literal text in quotes with its position and typographic role. Use only supplied copy and facts, and keep shapes and letterforms consistent at the intended viewing scale.',
}

/** Every family's types, then the general profile that each family falls back to. */
export const PROMPT_PROFILES: readonly PromptProfile[] = [
  profile(
    'portrait',
    'photo',
    'Portrait photograph',
    'EXPRESSION POSE SETTING FRAMING LIGHT CAPTURE FINISH',
    'Give the sitter one specific expression and a gesture the body would fall into unposed, and say which side of the face the light reaches first. Keep pores, stray hair and fabric weave believable at the chosen distance; mention grain only when the film or sensor would show it.',
  ),
  profile(
    'street',
    'photo',
    'Street photograph',
    'MOMENT SETTING RELATIONSHIPS FRAMING LIGHT CAPTURE FINISH',
    'Catch one unposed moment and say how the people relate to the street around them: who passes, waits, looks or goes unnoticed. Use the light the place already has, let movement blur as a real shutter would, and allow a crop that cuts into something at the edge.',
  ),
  profile(
    'documentary',
    'photo',
    'Documentary photograph',
    'ACTIVITY ENVIRONMENT RELATIONSHIPS FRAMING AVAILABLE_LIGHT CAPTURE',
    'Describe the activity as it runs without the camera: the people it involves, the place it depends on and the step being done right now. Light it with the lamps and windows already there, keep gestures ordinary, and let worn tools and marked surfaces show real use.',
  ),
  profile(
    'fashion',
    'photo',
    'Fashion editorial photograph',
    'GARMENT STYLING POSE SETTING FRAMING LIGHT CAPTURE',
    'Describe how the garment is built, how it is styled and the one gesture that presents it. Let the weight of the fabric decide where it hangs, folds or pulls tight across the body, and carry the whole frame with a single lighting concept.',
  ),
  profile(
    'packshot',
    'photo',
    'Product packshot photograph',
    'GEOMETRY MATERIALS VIEW BACKGROUND LIGHT FOCUS FINISH',
    "Fix the product's geometry and the camera's view of it, then place each reflection so that it explains a material: a long soft edge on glass, a broad sheen on satin plastic. Reproduce labels exactly, keep the surfaces free of marks, and let almost no grain or capture texture show.",
  ),
  profile(
    'product_lifestyle',
    'photo',
    'Lifestyle product photograph',
    'PRODUCT MOMENT SETTING FRAMING LIGHT FINISH',
    "Show the product in one visible moment of use or a state that proves its quality, such as a jar lid half unscrewed or condensation running down a cold can. Where hands touch it, get grip and scale right; let its material answer the light and bring only the props this moment needs. MOMENT describes something visible, not the product's purpose.",
  ),
  profile(
    'food',
    'photo',
    'Food photograph',
    'INGREDIENTS PREPARATION ARRANGEMENT SURFACE VIEW LIGHT FOCUS',
    'Describe the dish through preparation, ingredients and an intentional serving arrangement. Use natural irregularity, believable moisture and directional light; include steam only for food hot enough to produce it.',
  ),
  profile(
    'architecture',
    'photo',
    'Architectural photograph',
    'STRUCTURE SITE VIEWPOINT SCALE LIGHT MATERIALS CAPTURE',
    'Set the building on its site and stand the camera at one exact spot, so that every edge follows the same perspective and the verticals agree. Show scale through doors, steps or storeys, weathering where water and sun reach, and one sun direction that all shadows share.',
  ),
  profile(
    'interior',
    'photo',
    'Interior photograph',
    'ROOM LAYOUT VIEWPOINT MATERIALS DAYLIGHT PRACTICAL_LIGHT FINISH',
    'Choose the viewpoint from which the plan of the room reads at a glance: what stands where and how one walks through it. Tie every pool of light to a window or a fixture, and leave traces of daily life only where the request speaks of someone living or working there.',
  ),
  profile(
    'landscape',
    'photo',
    'Landscape photograph',
    'TERRAIN FOREGROUND DISTANCE WEATHER TIME LIGHT CAPTURE',
    "Build the view in depth, from the ground at the camera's feet through the middle distance to the horizon, all under the same weather. Separate the planes by the haze, moisture or dust between them, and keep sun height, shadow length and colour true to one time of day.",
  ),
  profile(
    'wildlife',
    'photo',
    'Wildlife photograph',
    'SPECIES BEHAVIOUR HABITAT DISTANCE FRAMING LIGHT CAPTURE',
    'Name the species, what it is doing and the habitat where it truly does so. Keep anatomy and posture right for that behaviour and the camera as far off as a wild animal would allow; describe fur, feathers or scales by how they lie, part and catch the light.',
  ),
  profile(
    'macro',
    'photo',
    'Macro photograph',
    'DETAIL MAGNIFICATION FOCUS_PLANE BACKGROUND LIGHT CAPTURE',
    'Name the small subject, how strongly it is magnified and exactly which part lies in the plane of focus. Describe structure that really exists at that scale, such as fibres, pores or crystal faces, and let whatever lies a few millimetres nearer or farther dissolve.',
  ),
  profile(
    'line_art',
    'illustration',
    'Line art illustration',
    'CONTOUR LINE_WEIGHT STROKE DETAIL_DENSITY NEGATIVE_SPACE COLOR',
    'Name the drawing instrument and let its line carry the form: heavier where a contour turns or overlaps, lighter inside, in a steady rhythm of long and short strokes. Leave paper open, and gather detail only where the eye should stop.',
  ),
  profile(
    'pencil',
    'illustration',
    'Pencil illustration',
    'PENCIL_GRADE STROKE HATCHING VALUES PAPER COMPOSITION',
    'Choose graphite or coloured pencil and say how hard it presses and which way the hatching runs over each form. Build the darks from several layers instead of one grey fill, so that the tooth of the paper still shows between the strokes.',
  ),
  profile(
    'charcoal',
    'illustration',
    'Charcoal illustration',
    'MARKS VALUE_MASSES EDGES SMUDGING PAPER COMPOSITION',
    'Plan the drawing in broad masses on a paper you name, with the deepest darks pressed in compressed charcoal and the highlights lifted out with an eraser. Keep smudging to the places where form turns or recedes, so that soft passages meet crisp and broken edges.',
  ),
  profile(
    'watercolor',
    'illustration',
    'Watercolour illustration',
    'WASHES PIGMENT EDGE_BEHAVIOUR PAPER PALETTE COMPOSITION',
    'Describe which washes run into wet paint and which lie over dry, where pigment pools and where an edge stays sharp. Keep the brightest lights as untouched paper, and let transparent colours overlap only where one is meant to change the other.',
  ),
  profile(
    'gouache',
    'illustration',
    'Gouache illustration',
    'BRUSH SHAPE_MASSES OPACITY EDGES PALETTE PAPER',
    'Compose in opaque, matte areas of colour and name the brush whose shape they keep, flat, round or nearly dry. Let tones meet in visible steps instead of blends, vary hard and broken edges, and mix every colour from the same few pigments.',
  ),
  profile(
    'oil',
    'illustration',
    'Oil painting',
    'BRUSHWORK PAINT_THICKNESS GROUND EDGES PALETTE COMPOSITION',
    'Follow one way of painting from the thin ground to the last thick touches, and say where the paint is scraped, glazed or piled up. Lose some edges in their surroundings and find others sharply; bring detail to a finish only where the composition needs it.',
  ),
  profile(
    'engraving',
    'illustration',
    'Engraving illustration',
    'CUT_LINES HATCHING VALUE_DENSITY INK PAPER COMPOSITION',
    'Describe everything in fine cut lines that follow the form and are crossed where it turns away from the light. Make tone purely by how closely the lines stand, from bare paper to almost solid ink, with no grey washes or gradients.',
  ),
  profile(
    'linocut',
    'illustration',
    'Linocut illustration',
    'CUT_SHAPES CARVING_MARKS INK_LAYERS PALETTE REGISTRATION COMPOSITION',
    'Reduce the subject to shapes a gouge can carve, printed in a few flat inks whose order you name. Let ridges left standing in the cleared areas show the tool; shift the layers slightly out of register only when a handmade print suits the request.',
  ),
  profile(
    'flat_vector',
    'illustration',
    'Flat vector illustration',
    'SHAPE_LANGUAGE CONTOURS PALETTE OVERLAPS NEGATIVE_SPACE COMPOSITION',
    'Settle one shape language, round or angular, and one rule for outlines, then hold corner radius and stroke width throughout. Keep to a short palette of flat fills, and make every figure or object recognisable by its silhouette alone.',
  ),
  profile(
    'editorial',
    'illustration',
    'Editorial illustration',
    'VISUAL_METAPHOR SHAPE_LANGUAGE TECHNIQUE PALETTE HIERARCHY COMPOSITION',
    'Turn the subject into one visual metaphor that reads without a caption, and name the technique it is drawn in. Every motif carries part of that thought; give one of them the focus, and let the palette support the point being made.',
  ),
  profile(
    'manga',
    'illustration',
    'Manga illustration',
    'CHARACTER GESTURE PANEL_FRAMING INKING SCREENTONES BACKGROUND',
    'Tell the emotion through gesture and eyes, inside a panel framing chosen for it: close, tilted or wide. Keep anatomy and inking consistent, and spend screentones, speed lines and background detail so that they lead back to the main character.',
  ),
  profile(
    'pixel_art',
    'illustration',
    'Pixel art illustration',
    'PIXEL_GRID SILHOUETTE CLUSTERS PALETTE SHADING COMPOSITION',
    'State the size of the pixel grid and keep every pixel on it at that one scale. Work in clean clusters from a small fixed palette, shade by placing deliberate steps of colour, and leave curves and diagonals as crisp stairs without blur or smoothing.',
  ),
  profile(
    'product_render',
    'render',
    'Product render',
    'GEOMETRY MATERIALS CAMERA LIGHT_RIG BACKGROUND SURFACE_FINISH',
    "Describe the product as something manufactured: wall thickness, radii, seams and the way its parts join. Set up a studio rig with named lights, and let each material's roughness decide whether it mirrors a softbox, spreads it into a sheen or swallows it.",
  ),
  profile(
    'archviz',
    'render',
    'Architectural visualisation',
    'SPACE LAYOUT SCALE MATERIALS CAMERA DAYLIGHT ARTIFICIAL_LIGHT',
    'Give the space a layout with dimensions one could build, and a camera that explains it from where a visitor might stand. Let light come from sun, windows and fixtures only, and keep the roughness and texture scale of each material the same across the scene.',
  ),
  profile(
    'character_3d',
    'render',
    'Three-dimensional character render',
    'SILHOUETTE PROPORTIONS POSE MATERIALS CAMERA LIGHT FINISH',
    'Choose one modelling language, such as sculpted clay, smooth toy plastic or lifelike anatomy, and hold proportions and level of detail to it. Make the pose readable in silhouette, say how skin, cloth or shell takes the light, and name the light setup.',
  ),
  profile(
    'isometric',
    'render',
    'Isometric render',
    'ELEMENTS SPATIAL_RELATIONS PROJECTION SCALE MATERIALS PALETTE LIGHT',
    'Hold one isometric projection, with parallel edges that never converge, and one scale for every element. Simplify each of them to a few clear volumes, state what stands beside, behind or on top of what, and limit the scene to a handful of materials.',
  ),
  profile(
    'material_study',
    'render',
    'Material study render',
    'SAMPLE_GEOMETRY MATERIAL ROUGHNESS THICKNESS LIGHT CAMERA BACKGROUND',
    'Pick a sample form that shows the material on a flat face, a tight curve and a cut edge, so that texture and thickness can be judged. Describe its roughness, its reflections and how far light sinks in, and place one light that reveals exactly that.',
  ),
  profile(
    'abstract_3d',
    'render',
    'Abstract three-dimensional render',
    'FORM_SYSTEM ARRANGEMENT MATERIALS PALETTE CAMERA LIGHT',
    'State the single rule that generates the forms, such as stacking, slicing, inflating or repeating with a twist, and plan the arrangement: where volumes crowd and where they leave room. Give each group a specific finish, and light that tells them apart.',
  ),
  profile(
    'poster',
    'graphic',
    'Poster design',
    'IDEA LAYOUT TEXT TYPOGRAPHY PALETTE FINISH',
    'Build the poster on one dominant visual device and lead the eye from it through the copy in a clear order. IDEA names that device, a single image, shape or typographic move, not the event it announces. TEXT places each supplied string in quotes with its size relative to the others; choose a deliberate print or screen finish.',
  ),
  profile(
    'typography',
    'graphic',
    'Typographic composition',
    'EXACT_TEXT LETTERFORMS WEIGHT SPACING BASELINE LAYOUT COLOR',
    'Quote the lettering exactly, say where it stands in the frame and describe its letterforms: construction, contrast, terminals. Set the spacing for these particular letters, and keep baseline, weights and rhythm so consistent that any break in them reads as intended.',
  ),
  profile(
    'logo',
    'graphic',
    'Logo design',
    'CONCEPT MARK_CONSTRUCTION SILHOUETTE NEGATIVE_SPACE COLOR TEXT',
    'Put one concept into the construction of the mark, and let the space it leaves open say as much as the shape it fills. Keep the silhouette readable at the size of a browser tab icon, and quote any wordmark exactly, letter for letter.',
  ),
  profile(
    'infographic',
    'graphic',
    'Infographic design',
    'FACTS RELATIONSHIPS LAYOUT HIERARCHY LABELS SYMBOLS PALETTE',
    'Turn the supplied facts into visible relations: what leads to what, what is larger, what belongs together, each with its label along one reading path. Point every arrow the way the process runs, let a symbol mean one thing only, and add no figure, step or word the user did not give.',
  ),
  profile(
    'ui_mockup',
    'graphic',
    'Interface mockup',
    'SCREEN CONTENT COMPONENTS GRID HIERARCHY TYPOGRAPHY PALETTE',
    "Name the screen and the task it serves, then fill it with the user's real content on one component grid. Keep spacing, controls and type sizes to a single system, quote the given copy exactly and say in which component each piece appears.",
  ),
  profile(
    'pattern',
    'graphic',
    'Repeat pattern',
    'MOTIF REPEAT_STRUCTURE SCALE SPACING PALETTE TECHNIQUE',
    'Define the repeat before any ornament: its unit, how it steps or mirrors, how large the motif is and how much ground lies between. Construct every motif the same way, from a chosen palette, in a technique you name, so that the tiles join without a visible seam.',
  ),
  profile(
    'photo_general',
    'photo',
    'Photograph',
    'SUBJECT RELATIONSHIPS SETTING FRAMING LIGHT CAPTURE FINISH',
    'Say who or what is there, what is happening and where a photographer could have stood to see it, under one identifiable light. Let sharpness, motion and depth of field belong to the same exposure, keep materials recognisable by their texture, and the finish restrained.',
  ),
  profile(
    'illustration_general',
    'illustration',
    'Illustration',
    'SUBJECT RELATIONSHIPS COMPOSITION TECHNIQUE LINE EDGES PALETTE',
    'Name one drawing, painting or digital technique and describe the subject and its composition as that technique would make them. Let marks, edges and colours behave alike across the picture, in the background as much as in the main figure.',
  ),
  profile(
    'render_general',
    'render',
    'Three-dimensional render',
    'SUBJECT RELATIONSHIPS GEOMETRY MATERIALS CAMERA LIGHT FINISH',
    "Describe the subject's geometry, what stands where around it and one camera that sees it all in the same perspective. Give materials properties a renderer could set, light them from sources that could exist in the scene, and say how far this world departs from realism.",
  ),
  profile(
    'graphic_general',
    'graphic',
    'Graphic design',
    'SUBJECT LAYOUT HIERARCHY TEXT TYPOGRAPHY PALETTE',
    'Lay the surface out around one dominant element and state what is read second and third. Quote requested text exactly and say where it stands; let type size, weight and colour follow that reading order instead of decorating it.',
  ),
]

/** What a prompt must ask for to belong to a type: the choices that the decision model is given. */
export const TYPE_CRITERIA: Record<PromptFamily, Record<string, string>> = {
  photo: {
    portrait: 'A person or face is the focus; expression, identity or pose defines the photograph.',
    street:
      'A candid moment in a public street or urban place, with timing and spontaneous interaction central.',
    documentary:
      'An observed event, community, working process or everyday activity shown in its real context.',
    fashion:
      'Clothing, styling or a fashion editorial concept is central, rather than merely a person wearing clothes.',
    packshot: 'An isolated catalogue or studio product view emphasising product geometry and materials.',
    product_lifestyle: 'A product is central and shown in use or a contextual lifestyle setting.',
    food: 'Food, drink, ingredients or a prepared dish is the main subject.',
    architecture: 'Buildings, exteriors or built structures are the main subject.',
    interior: 'A room or interior layout is the main subject.',
    landscape: 'A natural vista, terrain or scenery is the main subject.',
    wildlife: 'An animal and its natural behaviour or habitat is the main subject.',
    macro: 'Explicit macro magnification or an extreme close-up of a small subject and its microstructure.',
    unspecified: 'The photographic subtype is not established or none of the listed subtypes fits.',
  },
  illustration: {
    line_art: 'Contour drawing or line art with open areas and line work defining form.',
    pencil: 'Explicit graphite or coloured-pencil drawing with pencil strokes or hatching.',
    charcoal: 'Explicit charcoal drawing with broad tonal masses, smudges or lifted highlights.',
    watercolor: 'Watercolour with transparent washes, pigment flow and paper showing through.',
    gouache: 'Gouache with opaque matte paint and flat or layered brush shapes.',
    oil: 'Oil painting with painted brushwork, glazing or impasto.',
    engraving: 'Engraving or etching using fine cut lines and dense directional hatching.',
    linocut: 'Linocut or relief print built from carved shapes and limited ink layers.',
    flat_vector: 'Flat vector illustration with clean shapes, controlled outlines and flat colour fills.',
    editorial: 'A conceptual editorial visual metaphor, with no more specific listed technique requested.',
    manga: 'Manga or anime illustration with expressive inking, screentones or cel shading.',
    pixel_art: 'Pixel art with a uniform pixel grid, discrete clusters and a limited palette.',
    unspecified: 'The illustration technique is unspecified, mixed or outside the listed techniques.',
  },
  render: {
    product_render:
      'A three-dimensional product visualisation focused on manufactured geometry and materials.',
    archviz: 'A three-dimensional architectural or interior-space visualisation.',
    character_3d: 'A three-dimensional human, animal or fictional character render.',
    isometric: 'An explicitly isometric three-dimensional scene or diagram with a consistent projection.',
    material_study: 'A render whose primary purpose is to demonstrate a material on sample geometry.',
    abstract_3d: 'An abstract arrangement of three-dimensional volumes rather than a depicted real object.',
    unspecified: 'The render subtype is not established or none of the listed subtypes fits.',
  },
  graphic: {
    poster: 'A poster or designed single-page announcement with a message and visual hierarchy.',
    typography:
      'Letterforms or a typographic composition are the main subject, rather than a logo or full layout.',
    logo: 'A logo, brand mark or wordmark is the requested deliverable.',
    infographic: 'A visual explanation of supplied facts, data, relationships or a process.',
    ui_mockup: 'An interface screen or application mockup with controls and components.',
    pattern: 'A repeating decorative pattern with an explicit motif or repeat structure.',
    unspecified: 'The graphic deliverable is not established or none of the listed subtypes fits.',
  },
}

/** The first entry with a text that occurs in the model's id counts. */
const MODEL_NOTES: readonly { ids: string[]; note: string }[] = [
  {
    ids: ['flux-3-image'],
    note: 'Name the medium first, then describe the subject and composition in positive, concrete language. Express desired properties directly, with no exclusion lists of your own; keep each exclusion the user asked for, worded as plainly as possible.',
  },
  {
    ids: ['gpt-image-2'],
    note: 'Use clear natural language and put exact visible text in quotes with its position. A single short line of things to keep or avoid may close the prompt.',
  },
  {
    ids: ['gemini-nano-banana-2.1', 'gemini-3.1-flash-image', 'gemini-3-pro-image'],
    note: 'Use full sentences with explicit counts, relationships and image regions, such as exactly two cups, lower left. State the role of each reference image and the exact location of any requested text.',
  },
  {
    ids: ['seedream'],
    note: 'Describe the layout, relative placement and the sharp regions in words, not through lens or aperture numbers alone. Quote exact visible text with its position, size and reading order, keep every character including diacritics, and allow only that text: no added slogans, captions or label copy.',
  },
  {
    ids: ['krea-2-large'],
    note: 'Name the medium first and choose a restrained capture or surface treatment. Use raw textures such as grain, motion blur or low dynamic range sparingly and only when they support the scene.',
  },
  {
    ids: ['grok-imagine-image-2.0'],
    note: 'Always state the intended finish and register, such as candid documentary photography, matte editorial illustration or polished studio render. Make composition and light concrete.',
  },
  {
    ids: ['recraft-v4.1'],
    note: 'Keep the prompt short and state the technique, line behaviour and colour logic explicitly. Give the subject and layout a clear hierarchy.',
  },
]

/**
 * Has to remain a function declaration: PROMPT_PROFILES, further up, calls it while the module
 * loads, and only a hoisted function exists by then. Rewritten as a const arrow function in this
 * place, it would throw a ReferenceError on import. `family` does not accept null here, which is
 * why the neutral profile is written out as an object instead. The other four parameters are all
 * strings, so two arguments in the wrong order still compile and show up only as a failed lookup
 * or a strange list of fields.
 */
function profile(
  id: string,
  family: PromptFamily,
  label: string,
  fields: string,
  guidance: string,
): PromptProfile {
  // The split is on one single space, with no trimming and no clean-up. 'ROOM DAYLIGHT
  // PRACTICAL_LIGHT' becomes three labels, and the underscore is what holds the last one together;
  // it is still there in the result, so whoever shows the labels has to replace it. A doubled
  // space would add an empty label, as 'SUBJECT  LIGHT' gives 'SUBJECT', '' and 'LIGHT', and an
  // empty string would give one empty label rather than no fields. The order of the words is kept
  // and becomes the order of the lines.
  return { id, family, label, fields: fields.split(' '), guidance }
}
