/** The kinds of shot: the carrier alone, in somebody's hands, where it belongs, and close up. */
export type MockupShotKind = 'hero' | 'in_use' | 'in_place' | 'detail'

/**
 * One way to photograph a carrier: the shape of the picture together with the words for what is in
 * it. The two are kept as a pair because the right shape changes with the kind of shot as well as
 * with the carrier. The laptop is 3:2 from the front but 16:9 with the room around it, while the
 * sticker goes from 1:1 alone to 4:5 on its object. A default for each kind couldn't express that,
 * so every shot carries its own shape and nothing is inherited from the hero shot.
 */
export interface MockupShot {
  /**
   * Width before height, written like the ids in ASPECT_RATIO_CHOICES, and every value used below
   * is one of those ids. The type is a plain string, so the compiler lets a slip such as 4x5
   * through: ratioValue returns null for it, and nearestAspectRatio then measures from 1, which
   * quietly favours a square. A correct text may still be swapped for a neighbour if it goes
   * through that function. For 4:5 with only 1:1 and 2:3 allowed, the distances are about 0.22 and
   * 0.18 on the logarithmic scale, so 2:3 wins.
   */
  aspect: string
  /**
   * Wording for an image model, in one full sentence that starts with a capital and ends with a
   * full stop, so it can stand beside other sentences of a prompt. It settles angle, crop,
   * distance and surroundings, and says nothing of what the design itself shows, since the same
   * brief has to suit any image. Where hands or people come in, the text also says how the printed
   * side stays uncovered or in view, for instance with fingers only along the edges. Keep such a
   * clause when rewording, because the types can't tell that it went missing.
   */
  brief: string
}

/** A physical thing that an image can be shown on. */
export interface Carrier {
  /**
   * A noun phrase in lower case, with its article and without a full stop, so that it fits into
   * the middle of a sentence. The article carries meaning: carriers that receive a design have
   * "a", as in "a printed box", while product and worn have "the", because there the thing already
   * exists in a photograph and must not be read as just any product or garment. This is not the
   * text by which a carrier gets chosen. That stands in CARRIER_CRITERIA, so a change to what a
   * carrier covers, such as adding cans to bottles and jars, concerns both places.
   */
  name: string
  /** Every carrier can be shown alone; the other kinds only where they make sense. */
  shots: { hero: MockupShot } & Partial<Record<MockupShotKind, MockupShot>>
  /** What a scene with it must not show. */
  never: readonly string[]
}

/**
 * The one list from which the other carrier types follow. The const assertion keeps each id as a
 * literal type; without it the union would widen to string, and the tables below would no longer
 * be checked for missing or misspelt keys. A new id needs an entry in CARRIERS and, unless the
 * filter of CHOSEN_CARRIERS leaves it out, one in CARRIER_CRITERIA too. That filter goes by name
 * and not by position: of the 18 ids here it drops product and worn and keeps 16, so moving an
 * entry changes the order of the choices but not which ones there are.
 */
export const MOCKUP_CARRIERS = [
  'wall_print',
  'street_poster',
  'book',
  'record',
  'box',
  'bottle_jar',
  'pouch_bag',
  'tote',
  'tshirt',
  'cup',
  'phone',
  'laptop',
  'card_paper',
  'shop_sign',
  'sticker',
  'textile',
  'product',
  'worn',
] as const
/**
 * Taken from the list, so the ids are written only once and the union grows with it. It covers
 * product and worn as well, which makes it wider than the key type of CARRIER_CRITERIA: a value of
 * this type can always be looked up in CARRIERS, but has to be narrowed before it is looked up
 * there. The union exists only while compiling. Text that arrives from a model's answer, a request
 * or storage has to be compared with MOCKUP_CARRIERS at run time before it may count as one of
 * these.
 */
export type MockupCarrier = (typeof MOCKUP_CARRIERS)[number]

/** The last two only follow from a photographed thing: the decision model can't choose them. */
export const CHOSEN_CARRIERS = MOCKUP_CARRIERS.filter(
  (carrier) => carrier !== 'product' && carrier !== 'worn',
)

/** How the decision model knows them. */
export const CARRIER_CRITERIA: Record<(typeof CHOSEN_CARRIERS)[number], string> = {
  wall_print: 'A framed or pinned print on an interior wall.',
  street_poster: 'A poster pasted on a street wall, in a bus shelter or in a shop window.',
  book: 'A physical book or magazine.',
  record: 'A vinyl sleeve or CD case.',
  box: 'A printed box or carton.',
  bottle_jar: 'A label on a bottle, jar or can.',
  pouch_bag: 'A printed pouch, paper bag or shopping bag.',
  tote: 'A printed tote bag.',
  tshirt: 'A printed t-shirt or sweatshirt.',
  cup: 'A printed cup or mug.',
  phone: 'A phone screen.',
  laptop: 'A laptop or desktop screen.',
  card_paper: 'A business card, flyer, menu or sheet of paper.',
  shop_sign: 'A shop sign, facade lettering or wayfinding sign.',
  sticker: 'A die-cut sticker on an object.',
  textile: 'Fabric, a cushion, a scarf or wrapping paper.',
}

/**
 * The Record type demands an entry for every carrier, so a lookup by id always finds one, and so
 * does its hero shot. Any other kind may be undefined and needs a check or a fallback: sticker has
 * neither in_use nor detail, and shop_sign has no in_use, in line with its ban on a hand holding
 * the sign. Every entry happens to have in_place today, but the type doesn't promise it. An empty
 * never list means that the carrier adds no ban of its own, so text built around the list has to
 * read well without entries. The objects are shared by all importers, so copy one before changing
 * it.
 */
export const CARRIERS: Record<MockupCarrier, Carrier> = {
  wall_print: {
    name: 'a print on a wall',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'The print framed or pinned on a wall, straight on or slightly angled, filling most of the frame with a sliver of the room around it.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'A person cropped at the shoulders or seen from behind, hanging or straightening the print, which faces the camera and is covered by nothing but fingertips on its frame.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The print at its real size on the wall of a lived-in room, above or beside the furniture it belongs with, lit well enough to read from the doorway.',
      },
      detail: {
        aspect: '4:5',
        brief:
          'A close crop of one corner where frame, mount and paper meet, with ink and paper grain picked out by light from the side.',
      },
    },
    never: ['a bare wall with nothing else in the room'],
  },
  street_poster: {
    name: 'a poster in a public place',
    shots: {
      hero: {
        aspect: '2:3',
        brief:
          'The poster pasted flat or set in its display case, almost straight on, filling most of the frame with a strip of the wall or casing around it.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The poster on its street, seen from a few steps away at believable size, with the pavement, the wall and the light of the hour around it and nothing crossing in front.',
      },
      detail: {
        aspect: '4:5',
        brief:
          'A close crop where paste has wrinkled the paper or the edge of the glass meets it, the printed ink still crisp across the frame.',
      },
    },
    never: ['people or traffic covering the poster'],
  },
  book: {
    name: 'a printed book or magazine',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'One closed copy standing or lying at a slight angle, its cover filling most of the frame and just enough spine or page edge to show how thick it is.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'Two hands holding the closed copy up at reading distance, fingers only along the edges, so that the whole cover faces the camera.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The closed copy lying face up where its reader left it, on a bedside table, a café counter or a shop table, the nearest and clearest thing in view.',
      },
    },
    never: ['an open book that hides the cover'],
  },
  record: {
    name: 'a record sleeve',
    shots: {
      hero: {
        aspect: '1:1',
        brief:
          'The sleeve upright and almost straight on, its square front filling the frame, with the rim of the disc sliding out at one side.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'Hands lifting the sleeve from a crate or holding it at chest height, thumbs at the edges and the front square to the camera.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The sleeve propped beside a turntable or facing out on a shop rack, at its true size against the things around it and readable at once.',
      },
    },
    never: [],
  },
  box: {
    name: 'a printed box',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'One closed box at a three-quarter angle, its printed front filling most of the frame and one side panel showing the depth.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'Hands carrying the box by its sides or lifting its lid, the printed front turned to the camera and free of fingers.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The box where it is sold, delivered or unpacked, on a shelf, a doorstep or a kitchen table, at real size with its front still readable.',
      },
      detail: {
        aspect: '4:5',
        brief:
          'A close crop along one folded edge or flap, near enough to see the thickness of the board, the crease and how the ink sits on it.',
      },
    },
    never: [],
  },
  bottle_jar: {
    name: 'a label on a bottle, jar or can',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'One bottle, jar or can standing upright with the label turned fully to the camera, filling most of the frame from lid to base.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'A hand gripping the container above or below the label to open, pour or pass it, so that the whole label faces the camera.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The container at the front of the shelf, counter or table where it is kept, at its true size, with the label forward and readable.',
      },
    },
    never: ['the label turned away from the camera'],
  },
  pouch_bag: {
    name: 'a printed pouch or paper bag',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'The filled pouch or bag standing on its own base, seen from the front or slightly to one side, its printed face smooth and filling most of the frame.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'A hand carrying the bag by its handles or lifting the pouch by its top edge, the printed face hanging flat towards the camera.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The pouch or bag set down where it is packed or brought home, on a shop counter, a bench or a hallway floor, printed face to the camera at believable size.',
      },
    },
    never: [],
  },
  tote: {
    name: 'a printed tote bag',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'The tote hanging from a hook or a door handle, the cloth pulled straight by a little weight and its printed side filling most of the frame.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'A person cropped at shoulder and hip with the tote hanging from one shoulder, its printed side close to the camera and clear of arms and hair.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The packed tote leaning against a market stall, a bicycle or a café chair, at its size beside them, with the print facing out and readable.',
      },
    },
    never: [],
  },
  tshirt: {
    name: 'a printed t-shirt',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'The shirt alone on a hanger against a wall, front on and filling most of the frame, its cloth falling in folds that leave the print undisturbed.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'A person wearing the shirt, cropped at chin and hips, caught mid-movement with both arms clear of the chest so that the whole print faces the camera.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'A person wearing the shirt where its wearers spend their time, face turned away and chest towards the camera, the print readable from a few steps off.',
      },
      detail: {
        aspect: '1:1',
        brief:
          'A close crop of the print on the cloth, near enough to see ink lying on the knit and one soft fold or seam beside it.',
      },
    },
    never: ['a ghost mannequin', 'a flat lay on white'],
  },
  cup: {
    name: 'a printed cup or mug',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'One cup standing with its printed side straight to the camera and the handle to one side, filling most of the frame from rim to foot.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'One hand on the handle or both around the back of the cup, lifting it off the table with the printed side uncovered and facing the camera.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The cup on the desk, bar or breakfast table where it is drunk from, at its own size among a few used things, print forward.',
      },
    },
    never: [],
  },
  phone: {
    name: 'a phone screen',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'The phone upright and almost parallel to the camera, its lit screen filling most of the frame and every edge of the design inside the glass.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'One hand holding the phone at reading height, thumb resting on the rim, the screen turned to the camera and visible from edge to edge.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The phone propped up or lying where someone would glance at it, on a kitchen counter, a desk or a train table, its screen the sharpest thing in view.',
      },
    },
    never: ['glare across the screen content', 'system bars or a notch covering the design'],
  },
  laptop: {
    name: 'a laptop screen',
    shots: {
      hero: {
        aspect: '3:2',
        brief:
          'The open laptop seen from the front, its screen tilted square to the camera and filling most of the frame above a narrow strip of keyboard.',
      },
      in_use: {
        aspect: '3:2',
        brief:
          'A person at the keyboard, seen over one shoulder and out of focus at the edge of the frame, with the whole screen sharp and unobstructed.',
      },
      in_place: {
        aspect: '16:9',
        brief:
          'The laptop open on the table where the work happens, with enough of the room to tell whose it is and the screen turned to the camera and legible.',
      },
    },
    never: ['glare across the screen content'],
  },
  card_paper: {
    name: 'a printed card or sheet',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'One card or sheet lying flat or leaning at a slight angle, its printed face filling most of the frame and its edge casting a thin shadow.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'Fingers holding the card or sheet by one edge as it is handed over or read, the printed face flat to the camera and uncovered.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The card or sheet where people come across it, on a reception desk, a laid table or a noticeboard, at real size and near enough to read.',
      },
      detail: {
        aspect: '1:1',
        brief:
          'A close crop on one corner, near enough to see paper fibre, the cut of the edge and how the print sits on the sheet.',
      },
    },
    never: [],
  },
  shop_sign: {
    name: 'a shop sign',
    shots: {
      hero: {
        aspect: '3:2',
        brief:
          'The sign on its facade or bracket, almost straight on, filling most of the frame with just enough wall to show how it is fixed.',
      },
      in_place: {
        aspect: '16:9',
        brief:
          'The shopfront from a few steps away at eye level, the sign at its true scale above or beside the door and the first thing to be read.',
      },
      detail: {
        aspect: '4:5',
        brief:
          'A close crop of part of the sign from slightly below, showing the depth of its edges, the fixings and the shadow it throws on the wall.',
      },
    },
    never: ['a hand holding the sign'],
  },
  sticker: {
    name: 'a die-cut sticker',
    shots: {
      hero: {
        aspect: '1:1',
        brief:
          'The sticker smoothed onto one plain object and seen straight on, filling most of the frame, its cut edge visible as a fine raised line.',
      },
      in_place: {
        aspect: '4:5',
        brief:
          'The whole sticker on the laptop lid, helmet, bottle or lamp post it was made for, at believable size and turned to the camera.',
      },
    },
    never: [],
  },
  textile: {
    name: 'a printed textile',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'The textile hung, draped or wrapped in a few broad folds and seen from the front, its printed surface filling most of the frame.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The textile doing its work as a cushion, curtain, scarf or wrapped gift, at real size and turned so that the design reads across its folds.',
      },
      detail: {
        aspect: '1:1',
        brief:
          'A close crop where one fold turns over, near enough to see the weave or paper grain and how the colour lies in it.',
      },
    },
    never: [],
  },
  product: {
    name: 'the product',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'The product alone on a real surface, straight on or at the three-quarter angle that explains its shape best, filling most of the frame.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'The product being held, opened, applied or used by a hand or person (face out of frame or turned away), still the sharpest subject.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'The product standing ready where it is kept or needed, at its true size beside a few neighbouring things, in front of them and sharper than all of them.',
      },
      detail: {
        aspect: '1:1',
        brief:
          'A close crop on the part that shows how the product is made, such as a seam, a closure or a printed mark, in light that grazes the surface.',
      },
    },
    never: ['the product small or far away'],
  },
  worn: {
    name: 'the garment',
    shots: {
      hero: {
        aspect: '4:5',
        brief:
          'The garment alone on a hanger, a hook or the back of a chair, its front to the camera and its whole cut filling most of the frame.',
      },
      in_use: {
        aspect: '4:5',
        brief:
          'A person wearing the garment, cropped so that the face stays out of frame, fastening or adjusting it with its front in full view.',
      },
      in_place: {
        aspect: '3:2',
        brief:
          'A person wearing the garment where it would really be worn, turned away or with the face out of focus, near enough for its cut and details to read.',
      },
      detail: {
        aspect: '1:1',
        brief:
          'A close crop on stitching, a fastening or the cloth where it bends with the body, near enough to judge weight and weave.',
      },
    },
    never: ['a ghost mannequin', 'a flat lay on white'],
  },
}
