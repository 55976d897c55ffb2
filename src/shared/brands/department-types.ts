/*
 * Turns a department code and a brand's context into the list of picture ideas that may be used
 * for it. The ideas sit in one constant table, grouped by department, and a second table holds a
 * test for those that depend on the brand; the two are joined only by the idea's key. A call first
 * settles which departments to read, then flattens their ideas into one list, drops those whose
 * test fails and reshapes the rest into key and description. Nothing is cached or changed between
 * calls, so the result depends on the arguments and the constant tables alone. Both tables are
 * constants set up after the function, so it can be called only once this module has finished
 * loading.
 */
import { type DepartmentContext, DEPARTMENTS, isDrawn, SCORED_DEPARTMENTS } from './brand-departments.ts'
import type { DepartmentCode } from './brand-plan.ts'

/** One kind of picture that a department can make. */
export interface DepartmentType {
  /**
   * The property name from the ideas table, which is also what the conditions table is looked up
   * by. Both tables accept any string as a key, so the compiler doesn't notice when they drift
   * apart: if 'type-hero' were renamed among the ideas only, its test would no longer be found and
   * the idea would be offered even where typeHeroAllowed is false. Rename a key in both places.
   * The result carries no department code, so with 'Q' the key is all that tells a caller where an
   * idea came from.
   */
  key: string
  /** The picture idea, for the language model that writes the prompt. */
  description: string
}

/** What a department can offer for a brand. The wild card draws from every department that is of use to it. */
export function departmentTypes(code: DepartmentCode, context: DepartmentContext): DepartmentType[] {
  // 'Q' has no ideas of its own, and the type of the ideas table leaves it out, so it must be
  // swapped for real departments before the lookup below; testing for it here also lets the
  // compiler narrow the code in the other branch. The requires test runs for 'Q' alone. A
  // department asked for by its own code is taken as given, so a caller that cares whether it
  // suits the brand has to check that first. If no scored department passes, the list is empty and
  // so is the result; if exactly one passes, 'Q' yields the same list as that department.
  const departments =
    code === 'Q' ? SCORED_DEPARTMENTS.filter((each) => DEPARTMENTS[each].requires(context)) : [code]
  // Order survives every step: departments as listed above, then ideas as written in the table,
  // since Object.entries keeps insertion order for keys that aren't whole numbers. A key such as
  // '10' would jump to the front. An idea without a condition gives undefined, which ?? turns into
  // true, while a false from a condition stays false; with || it would become true and no idea
  // would ever be dropped. For 'A' with typeHeroAllowed false, 'type-hero' and 'stacked-crop' go,
  // eight of ten ideas remain and 'identity-board' comes first. Duplicates aren't removed, so a
  // key used in two departments would appear twice for 'Q'.
  return departments
    .flatMap((each) => Object.entries(PICTURE_IDEAS[each]))
    .filter(([key]) => CONDITIONS[key]?.(context) ?? true)
    .map(([key, description]) => ({ key, description }))
}

/** Ideas that don't suit every brand. */
const CONDITIONS: Readonly<Record<string, (context: DepartmentContext) => boolean>> = {
  'type-hero': ({ classification }) => classification.typeHeroAllowed,
  'stacked-crop': ({ classification }) => classification.typeHeroAllowed,
  'illustrated-packaging': isDrawn,
  'environmental-illustration': isDrawn,
  levitation: ({ classification }) => classification.realism === 'studio',
  'kids-garment-in-motion': ({ classification }) => classification.showsChildren,
  'owner-from-behind': ({ classification }) => classification.isPersonalBrand,
}

/** By department and key. A desk that makes no choice of its own gets the first free one, so the order counts. */
const PICTURE_IDEAS: Readonly<Record<Exclude<DepartmentCode, 'Q'>, Readonly<Record<string, string>>>> = {
  A: {
    'type-hero':
      'The brand name as the unmistakable hero: very large, cropped by one or more canvas edges on a flat dominant colour field, with one precise typographic gesture from the strategy.',
    'identity-board':
      "The wordmark, a strip of the palette and one graphic detail arranged flat like a designer's presentation board, with wide margins and nothing else.",
    'editorial-split':
      "A frame cut in two: one half a quiet photograph from the brand's world, the other a flat colour field with the name set small and hard against the dividing line.",
    'poster-line':
      'One short line of real copy set large on a poster, pasted on a rough wall in raking side light, the name small in a lower corner.',
    'lettering-on-material':
      'The name carved, pressed or cast in one honest material, shot so close that light catches the edge of every letter.',
    'painted-wordmark':
      'The name painted by hand on a wall, shutter or board, brush marks and a slight overrun visible, seen straight on in daylight.',
    'stacked-crop':
      'The name repeated in tight rows that fill the frame and run off both sides, a single row standing out in the accent colour.',
    'diagram-system-map':
      "A spare diagram of how the offer works in three or four steps with one real word each, drawn in the identity's own line weight on a plain ground.",
    'monogram-lockup':
      'The initials drawn as one compact sign, small in the middle of a generous colour field, the full name in quiet type beneath it.',
    'caption-card':
      "A small printed card with a single caption leaning against one object from the brand's world, soft shadow, most of the frame left empty.",
  },
  B: {
    'packaging-hero':
      'One pack standing alone with its front square to the camera, lit from one side so that edges, print and closure read at once.',
    'packaging-macro':
      'The spot where label, fold and closure meet, in macro: ink sinking into fibre, a crisp edge, a hint of embossing.',
    'product-family':
      'Every size and variant of the range gathered as one family, the shared label system obvious, the colour coding telling the members apart.',
    'unboxing-system':
      'An opened parcel from straight above, its layers folded back in order: outer box, printed wrap, insert and product, each carrying the identity.',
    'label-system':
      'Flat labels before they are applied, laid out in a strict grid, so that the rules of type, colour and hierarchy can be compared.',
    'shelf-ready-case':
      'An open shipping case on a shop shelf, its printed front torn off along the perforation, the packs behind it lined up like a small storefront.',
    'refill-and-insert':
      'A refill pouch standing beside the container it belongs to, cap off and ready to pour, a folded insert leaning against both.',
    'seal-sticker-detail':
      'A round seal sticker holding a paper flap closed, slightly wrinkled at its rim, close enough to fill a third of the frame.',
    'sample-sachet-set':
      'Small sachets fanned out like a hand of cards on a coloured ground, one torn open at the notch with its contents just showing.',
    'gift-set':
      'A gift set with the lid leaning behind it, each piece bedded in its own recess, a ribbon loose across one corner.',
    'illustrated-packaging':
      'A pack wrapped in one continuous drawing, turned slightly so that the scene runs round the corner and on to the pack beside it.',
  },
  C: {
    'logo-pattern':
      'The logo mark repeated as an even, quiet field in two neighbouring palette tones, seen straight on, without name or caption.',
    'brand-motif-pattern':
      "A scattered pattern grown from one shape of the brand's own world, in three sizes, with deliberate gaps where the ground may breathe.",
    'pattern-application':
      'One plain household object covered completely by the pattern, on a ground of the same colour, so that only its shadow sets it apart.',
    'motif-crop':
      'A single motif enlarged until it leaves the frame on two sides, its curve dividing the picture into two flat colours.',
    'seamless-motif-pattern':
      'A broad sheet printed with the endless repeat, hanging from a rail in deep soft folds that bend the rhythm without breaking it.',
    'monogram-repeat':
      'The initials woven tone on tone like a jacquard lining, lit at such a low angle that they appear and vanish across the cloth.',
    'tissue-and-wrap':
      'Thin printed tissue crumpled round a half-hidden parcel, the pattern broken by creases, light glowing through the paper.',
    'tile-and-wall':
      'Glazed tiles carrying the motif on a real wall, grout lines and small irregularities included, cut by one diagonal of sunlight.',
    'endpaper-liner':
      'The inside of an opened book, case or envelope lined with the pattern, a plain calm outside framing the surprise.',
  },
  D: {
    storefront:
      'The shopfront straight on at dusk, the sign glowing above lit windows, wet pavement picking up the colours of the identity.',
    signage:
      'A single projecting sign seen from below against the sky, its bracket, thickness and shadow as well made as its lettering.',
    'wayfinding-system':
      'Broad colour bands and large pictograms leading round the corner of a corridor, one arrow and one number at most.',
    'spatial-installation':
      'One form from the identity built taller than a person as an installation to walk through, a single visitor giving the scale.',
    'retail-display':
      'A free-standing display in a shop aisle, products stepped like a small stage, one clear header and empty floor around it.',
    'vehicle-livery':
      'A van, cargo bike or trailer in livery passing through the streets it serves, its side panel sharp, the surroundings blurred by speed.',
    'window-vinyl':
      'Cut vinyl on a window, shot at an angle so that the lettering, the reflected street and the room behind lie over each other.',
    'branded-environment':
      'A room in which colour, furniture and lamps carry the identity by themselves, with one small mark on the wall for confirmation.',
    'event-booth':
      'A booth at a fair minutes before the doors open: one bold wall, a bare counter, somebody taping down the last cable.',
    'reception-desk':
      "The reception desk from a visitor's eye level, the mark set into the wall behind it, a coat left over the nearest chair.",
    'environmental-illustration':
      'A large drawing across a facade or stairwell that makes windows, pipes and steps part of its scene.',
  },
  E: {
    'collateral-still':
      'Card, letterhead and envelope as a still life in hard morning light, sheets overlapping, one corner lifted by its own shadow.',
    'service-touchpoint':
      'The small printed thing that a customer is left with during the service, lying exactly where they find it: on a tray, a seat or a pillow.',
    'business-card-macro':
      'The edge of a stack of business cards so close that the layers of board, a painted edge and the bite of the print can be seen.',
    'hang-tag':
      'A tag on a short string turning slightly in the air, its eyelet sharp, the thing it belongs to no more than a colour behind it.',
    'ticket-receipt':
      'A ticket with its stub torn half off, held between two fingers at an entrance, nothing on it but a few short real words.',
    'menu-card':
      'A menu or price card standing on a table in use among crumbs and glasses, a handful of lines in generous type.',
    'welcome-kit':
      'Everything a new customer or member is given, laid out from above in the order in which it is unpacked, one piece already taken.',
    'stationery-in-use':
      'An open notebook and a half-folded letter on a working desk, a sleeve and a writing hand entering from the edge.',
  },
  F: {
    'device-in-context':
      'A phone or tablet lying where it is really used, its screen awake on one simple view, the things around it telling the occasion.',
    'app-icon-macro':
      "The app icon on a phone's home screen, so close that the thickness of the glass and a smudged fingerprint become visible.",
    'phone-in-hand-state':
      'A hand holding a phone in the second of success: one large confirmation on the screen, the thumb just lifted from it.',
    'kiosk-projection':
      "A public screen or projection throwing the interface's colours on to floor and walls, a few huge shapes, one hand reaching in.",
    'social-grid-on-phone':
      "A profile's nine pictures on a phone leaning against a cup, their shared colours and rhythm plain to see, no caption in view.",
    'notification-card':
      'One notification on a locked phone in a dark room, its three or four real words the brightest thing in the picture.',
    'laptop-over-shoulder':
      'A laptop seen past a blurred shoulder, a single uncluttered view on its screen, one hand resting beside the keys.',
    'wearable-screen':
      'A watch face with a single number or shape, on a wrist in the middle of some activity, sleeve pushed back, background in motion.',
  },
  G: {
    'garment-label-macro':
      'A woven label stitched into a collar, every thread visible, the cloth of the garment filling the rest of the frame.',
    tote: "A canvas bag swinging from a shoulder in mid-step, heavy with the day's things, its print bending with the cloth.",
    'cap-beanie':
      'A cap or beanie from behind on somebody looking out over a wide view, the small embroidery the only sharp detail.',
    'uniform-detail':
      'The sleeve, pocket or button row of a team uniform during work, a tool clipped exactly where it belongs.',
    'apron-workwear':
      'An apron back on its hook after the shift, creases and stains included, the mark on its chest still clean.',
    'embroidered-patch':
      'An embroidered patch half sewn on to denim or canvas, the needle still in the cloth and a loop of thread lying free.',
    'lookbook-page':
      'A full figure in the garments before a plain painted wall, at ease, placed to one side like a page of a lookbook.',
    'sock-or-scarf-detail':
      'A strip of patterned knit between shoe and trouser hem or between coat and chin, the one loud colour in a muted outfit.',
  },
  H: {
    'character-system':
      'Four or five characters of one drawing style in a row, told apart by silhouette and posture alone.',
    'motif-family':
      'A dozen small motifs on one sheet, all built from the same few curves and a single line weight, evenly spaced, nothing labelled.',
    'spot-asset-family':
      'Small drawings of everyday things around the offer, each complete in itself, placed loosely with plenty of ground between them.',
    'hero-illustration':
      'One large drawn scene with a clear leading figure and a background reduced to three or four planes, strong enough to hold a wall.',
    'narrative-poster':
      'A poster-like drawing that tells a small story at once: something has just happened, and something is about to.',
    'illustrated-editorial':
      "The offer's main idea turned into a visual metaphor, drawn like a magazine illustration in two or three inks, with one surprising change of scale.",
    'scalable-scene-system':
      'A drawn town, landscape or set of shelves made of modules that could be rearranged, seen from a strict raised angle.',
    'character-pose-set':
      'One character in six poses between resting and running, proportions, line and clothes the same throughout.',
    'product-story-sequence':
      'Three drawn panels without words that follow the product from its raw material to the hand that uses it.',
    'panoramic-scene':
      'A very wide drawn scene full of small encounters, with one path through it that the eye can follow from left to right.',
    'narrative-sequence':
      "Four drawn moments of one person's day, the light changing from panel to panel while one object stays with them.",
  },
  I: {
    'product-hero':
      'The product alone on a styled palette surface, the sharpest and best-lit subject, captured through the shared photographic signature.',
    'group-lineup':
      'The range in a row by height on one horizon line, lit evenly from the front, the gaps as regular as the products.',
    'colour-matched-set':
      'The product on a ground, against a wall and among props of exactly its own colour, set off only by light and edge.',
    'plinth-and-shadow':
      'The product on a low plinth under one hard lamp, its long shadow drawn as clearly as the object itself.',
    'flat-lay':
      'The product and three things that are used with it, from straight above, aligned to an invisible grid in soft sourceless light.',
    'ingredients-still-life':
      'What the product is made of gathered round it like a painted still life, dark ground, window light from the left.',
    'product-texture-macro':
      'So close to the product that its own substance fills half the frame, the peak of a cream, a weave or a brushed edge, while enough of shape and label stays in view to know it by.',
    'deconstructed-set':
      'The product taken apart, its components laid out in the order of assembly, each with a small shadow of its own.',
    'wet-dew-macro':
      "Fine drops on the product's cool surface, lit from behind so that each carries a tiny highlight, the label sharp between them.",
    levitation:
      'The product held in mid-air above its own shadow, its parts or contents drifting just apart, frozen by flash.',
    'scale-object':
      'The product beside one familiar thing, a coin, a matchbox or a lemon, so that its size is understood at a glance.',
  },
  J: {
    'hand-modelling-ring':
      'A relaxed hand wearing the ring, fingers slightly apart on fabric or skin, natural nails, light caught by its edge.',
    'hand-modelling-bracelet':
      'A forearm raised in mid-gesture, the bracelet slipping towards the elbow, skin left as it is, the face out of frame.',
    'neck-and-ear-crop':
      'From jaw to collarbone in profile, earring or necklace in focus, hair tucked behind the ear, no eyes in the picture.',
    'wrist-watch-crop':
      'One hand pushing back a cuff to read the watch on the other, the forearm diagonal across the frame, street light on the glass.',
    'hair-accessory-in-hair':
      'The back of a head, clip or band holding real and slightly undone hair, a few loose strands lit from behind.',
    'garment-on-body-editorial':
      'The garment on a whole figure that leans, sits or turns, so that cut and fall of the cloth can be read; the place stays plain.',
    'kids-garment-in-motion':
      'A child wearing the garment while playing or moving, whole body, age-appropriate, never posed like an adult.',
    'shoe-foot-crop':
      'Shoes from the ankle down at the moment of a step, one heel lifted, the ground as real as the sole that meets it.',
    'eyewear-portrait-crop':
      'Glasses on a face cropped from brow to lips, a window mirrored in one lens, the gaze passing just beside the camera.',
    'bag-carried':
      'The bag on somebody walking away, its strap under tension, flowers or a rolled newspaper showing how much it holds.',
    'layered-stack-detail':
      'Several pieces worn over each other, rings, chains or knits, so close that only their order and their overlaps matter.',
    'back-view-label':
      'A figure from behind lifting the hair with one hand, the collar turned out just enough to show its label.',
  },
  K: {
    'pour-apply-eat-operate':
      'The decisive second of use, pouring, spreading, biting or switching on, with hands and product filling the frame.',
    'customer-ritual':
      'A small habit round the product that its owner repeats without thinking, watched from across the table.',
    'unboxing-by-person':
      'Somebody on the floor with an opened parcel between the knees, lid thrown aside, lifting the product into the light.',
    'shelf-context-at-home':
      'The product on a lived-in shelf between books, keys and a leaning photograph, clearly used and clearly in its place.',
    'in-bag-in-pocket':
      'The product half out of an open bag or pocket among the other things of a day, glimpsed from above in passing.',
    'product-in-world':
      'A wide view of the place where the product does its work, with the product in the foreground, large enough to read its shape and label.',
    'branded-service-moment':
      "The service under way on site, the worker's movement slightly blurred, the mark on tool, case or vehicle sharp.",
    'threshold-parcel-arrives':
      'A parcel changing hands on a doorstep, seen from inside the dark hallway with daylight flooding in round both figures.',
    'morning-routine':
      'The product in the first minutes of a day, steam, wet hair or an unmade bed round it, low warm light.',
    'shared-use':
      'Two or three people using one product together, hands crossing above it, absorbed in it and not in the camera.',
    'repair-refill':
      'The product being mended, refilled or sharpened on a worn bench, its years of use visible and cared for.',
    'travel-carry':
      "The product under way, strapped to a bicycle or on a train's folding table, the landscape sliding past behind it.",
  },
  L: {
    'signature-portrait':
      "One person in the brand's own light and colour, close, calm and direct, a single detail hinting at what they do.",
    'people-together':
      'Three or four people busy with the same thing round a table, seen from its corner, nobody aware of the camera.',
    'service-moment':
      'The point of a service at which attention is complete: a fitting, an explanation, two people bent over one plan.',
    'event-community':
      'A gathering seen from within the crowd, shoulders dark in the foreground, one lit face turning round.',
    'lifestyle-portrait':
      'Somebody in a pause of an ordinary day, at home or outside, the surroundings half the picture, sun on one side of the face.',
    'editorial-brand-story':
      "A believable scene that states the brand's main idea through what passes between two people, lit like a film still.",
    'cultural-object-kept':
      'A person showing something they have kept for years, a ticket, a record or a medal, the thing as important as the face.',
    'teaching-handoff':
      'One pair of hands guiding another through a task for the first time, both heads leaning in over the work.',
    'waiting-anticipation':
      'People in the minutes before it begins, in a queue, behind a curtain or on a bench, each filling the time differently.',
    'candid-mid-laugh':
      'Laughter caught a moment too early for a posed picture, head thrown back, the framing slightly off.',
    'owner-from-behind':
      'The owner shown only from behind, over the shoulder or as a silhouette, at work or in their world; never a recognisable face.',
    'youth-independent-behaviour':
      'Young adults absorbed in something of their own in a corner of the city, observed from a respectful distance, nobody performing.',
    'motion-mid-stride':
      'A figure crossing the frame at full stride, coat and hair in motion, the background drawn out into streaks.',
  },
  M: {
    'environment-interior':
      'A room made ready and still empty, one chair slightly askew, window light lying across the floor.',
    'architectural-detail':
      'A joint, handrail or corner of the building, framed so that two materials and one shadow make the whole picture.',
    'place-mood-wide':
      'The place from far away in its landscape or skyline, small in the frame, weather and hour setting the mood.',
    'light-moment':
      'A patch of late sun on a plain wall with the outline of a window or leaves in it, gone a minute later.',
    'threshold-door':
      'A door standing ajar with brighter light behind it, the step worn down in the middle, an invitation with nobody there.',
    'seasonal-shift':
      'The place marked by its season, wet leaves on the sill, frost on the pane or dust in summer heat, otherwise unchanged.',
    'after-hours-empty':
      'The place after closing, chairs up, one lamp left on, its reflection long in a freshly mopped floor.',
    'view-from-inside':
      'The world outside through a window of the place, frame, sill and plant as dark shapes in the foreground.',
    'street-context':
      'The street before the front door with its trees, awnings and parked bicycles, the place itself one facade among others.',
    'table-after':
      'A table that people have just left, plates pushed back, a napkin unfolded, rings of glasses in the evening sun.',
    'corner-with-signature-colour':
      'A quiet corner where one wall, chair or curtain carries the signature colour and everything else steps back.',
  },
  N: {
    'hands-at-work':
      'Two hands at the hardest step of the craft, grip and pressure visible, the face out of frame.',
    'tools-of-the-trade':
      'Well-used tools hanging in their own order, handles darkened by years, one outline empty because its tool is in use.',
    'process-moment':
      'The instant in which a material changes, dough rising, metal glowing or ink meeting paper, everything round it dark.',
    'workshop-wide':
      'The whole workshop from its doorway, unfinished pieces on every surface, a shaft of dusty light down the middle.',
    'transformation-sequence':
      'The same piece at four stages between raw and finished, side by side on one bench in the same light.',
    'test-and-measure':
      'A gauge, scale or template held against the piece to check it, a pencil mark beside it, the fingers steady.',
    'maker-from-behind':
      "The maker's bent back under a low lamp, elbows out, the work itself hidden but for a glint between the hands.",
    'materials-laid-out':
      'All the material for one piece, measured and sorted on a clean board before the first cut, seen from above.',
  },
  O: {
    'texture-macro':
      'The main material in extreme close-up, raked by low light until its surface reads like a landscape, free of any lettering.',
    'raw-material-arrangement':
      'Grains, stones, fibres or offcuts poured into plain bands of colour that fill the frame, without container or label.',
    'colour-field-with-material':
      'One palette colour as a real surface of plaster, felt or lacquer from edge to edge, broken only by a slow falloff of light.',
    'abstract-product-crop':
      'A crop so close the subject becomes abstract form and surface; nothing that could pass for the product itself.',
    'fabric-weave':
      'Coarse cloth pulled slightly out of true, threads thick enough to count, one fold running from corner to corner.',
    'surface-finish':
      'Two finishes of one material meeting in a clean line, matt against gloss or polished against raw, nothing printed on either.',
    'liquid-foam-macro':
      'Liquid, oil or foam in motion at a tiny scale, swirls and bubbles in palette tones, no vessel in view.',
    'motif-crop-background':
      'A fragment of the motif pressed faintly into paper or plaster, calm enough to carry type later, itself without a letter.',
    'paper-and-ink':
      'Ink soaking into the torn edge of uncoated paper, a third colour appearing where two layers meet, no writing.',
    'light-on-surface':
      'Ripples of refracted light or the stripes of a blind drifting over a bare surface, the material modest, the light the subject.',
  },
  P: {
    'responsive-overlay':
      'A photograph on which drawn lines react to what is there: they bend round an object, bounce off an edge and stop at a hand.',
    'drawn-continuation':
      'A thing photographed up to the middle and drawn from there on, the seam exact, the line freer the further it gets.',
    'illustrated-frame':
      'A quiet photograph within a drawn border that grows into the picture at one corner and wraps itself round the subject.',
    'character-in-contact':
      'A small drawn character leaning on, pushing or sitting upon a real object, its weight convincing, its colour flat.',
    'selective-translation':
      'One thing in a real scene replaced by its flat drawn version in a single ink, same size and place, all else untouched.',
    'process-annotation':
      'A photographed work step with drawn arrows, circles and dashes that show how the movement goes, without a written word.',
    'handwritten-note-on-photo':
      'A photograph with one short real phrase across its calmest area, handwritten as if with a paint marker on the print.',
    'timing-and-steam-lines':
      'Drawn curls and ticks above a real scene that make the invisible visible: heat, scent, sound or passing time.',
  },
  R: {
    'gradient-field':
      'Two palette colours dissolving into each other across the whole frame, the brightest zone slightly off centre, nothing else.',
    'colour-block-composition':
      'Four or five flat blocks of unequal size, edge against edge, the accent the smallest, the balance just short of tipping.',
    'bauhaus-geometry':
      'Circle, bar and quarter arc in strict alignment, overlapping exactly once, flat colour on a pale ground.',
    'grain-and-glow':
      'One soft glow in a dark field under coarse film grain, without an edge that the eye could hold on to.',
    'generative-lines':
      'Hundreds of fine parallel lines displaced by an unseen swell, so that a relief appears out of nothing.',
    'dot-grid-rhythm':
      'A regular grid of dots that swell and shrink like a passing wave, one colour on another, cropped in mid-rhythm.',
    '3d-abstract-form':
      'A single smooth form without meaning or use, folded or knotted, afloat in even light above its soft shadow.',
    'refraction-glass':
      'Colour fields as if behind ribbed glass, split into shifted strips with thin spectral edges.',
    'paper-cut-layers':
      'Layers of cut paper in a shallow relief, each with a crisp little shadow, curves opening on to the deepest colour.',
    'riso-overprint':
      'Two or three coarse ink layers printed slightly out of register, a new colour where they overlap, paper showing through.',
    'typographic-texture': 'Letterforms used as texture, cropped until no word can be read.',
    'brand-shape-explosion':
      "The identity's basic shape bursting from one point in many sizes and angles, its largest pieces leaving the frame.",
  },
}
