/*
 * Answers a request to name and describe a product with a JSON string, without looking at a
 * picture. The brand is read from the message, its industry is matched against known things, and
 * the first thing with a product of its own supplies the pair. Otherwise the trade does, and since
 * the second table has an entry for each trade name, a brand ends up with a product either way.
 */
import { thingsIn } from '../things.ts'
import { readBrand } from './known-brand.ts'
import type { Trade } from './trades.ts'

/**
 * Both tables hold this pair and the reply takes it apart by position, so the name must stay first
 * and the description second.
 */
type Product = readonly [name: string, description: string]

/** What somebody who makes such things would photograph first, by the thing that the industry names. */
const BY_THING: Readonly<Record<string, Product>> = {
  bread: [
    'Loaf of bread',
    'A round loaf with a dark, floured crust and one long cut across its top. It is sliced or torn by hand and eaten.',
  ],
  cake: [
    'Round cake',
    'A low round cake with a smooth top and straight sides. It is cut into slices and served on a plate.',
  ],
  coffee: [
    'Bag of coffee',
    'An upright bag of matt paper with a folded top and a plain label. It is opened by hand, and its beans are scooped out.',
  ],
  'tea-bag': [
    'Tin of tea',
    'A small round tin with a tight lid and a label all around. It is opened by hand, and the tea is spooned out.',
  ],
  wine: [
    'Bottle of wine',
    'A slender bottle of dark glass with a paper label on its lower half. It is poured into glasses.',
  ],
  'beer-stein': [
    'Bottle of beer',
    'A short bottle of brown glass with a crown cap and a narrow label. It is poured or drunk from.',
  ],
  hoodie: [
    'Hoodie',
    'A heavy cotton hoodie with a wide hood, a front pocket and ribbed cuffs. It is worn over other clothes, or hangs on a hook.',
  ],
  sneaker: [
    'Pair of sneakers',
    'Low sneakers with flat soles and broad laces. They are worn, or stand side by side.',
  ],
  flower: [
    'Bunch of flowers',
    'A loose bunch of cut flowers with long stems, wrapped in plain paper. It is carried, or stands in a vase.',
  ],
  'hand-soap': [
    'Bar of soap',
    'A thick bar of soap with rounded edges and a stamped top. It is held under water and rubbed between the hands.',
  ],
  book: ['Book', 'A book with a plain cloth cover and a straight spine. It is held open in both hands.'],
  jar: [
    'Glass jar',
    'A low jar of clear glass with a metal lid and a small label. It is opened by hand, and what is in it is spooned out.',
  ],
  bicycle: [
    'Bicycle',
    'A bicycle with a slim steel frame and a leather saddle. It is ridden, pushed, or leans on a wall.',
  ],
}

/**
 * Keyed by the trade's name, so the type check demands an entry here for each name that Trade
 * allows. That makes it the floor under the table above, which is keyed by plain strings and may
 * have gaps.
 */
const BY_TRADE: Readonly<Record<Trade['name'], Product>> = {
  food: [
    'Paper bag of food',
    'A small bag of plain paper, folded shut at its top, with a label on its front. It is opened by hand, and what is in it is eaten.',
  ],
  care: [
    'Small bottle',
    'A small bottle with rounded shoulders, a plain cap and a quiet label. It is tipped into the palm of a hand.',
  ],
  clothes: [
    'Folded garment',
    'A garment of heavy cloth, folded flat, with its seams and its collar showing. It is unfolded and worn.',
  ],
  software: [
    'App on a phone',
    'A phone with a thin edge, and one clear screen of the app on it. It is held in one hand and tapped.',
  ],
  places: [
    'Key with a tag',
    'A metal key on a tag that bears the name of the house. It is carried in a pocket and turned in a door.',
  ],
  building: [
    'Tool with a handle',
    'A hand tool with a straight edge and a worn handle. It is held in one hand and put down beside the work.',
  ],
  advice: [
    'Notebook',
    'A notebook with a plain cover and rounded corners. It lies open on a table and is written in.',
  ],
  making: [
    'Handmade piece',
    'A piece made by hand, with an even surface and the traces of its tools. It stands on a table and is used every day.',
  ],
}

/** Nobody here can see a photo: the trade says what is on it. */
export function replyAsProductPhotographer(user: string): string {
  const { industry, trade } = readBrand(user)
  // Things without an entry in BY_THING are passed over, so the first thing found need not be the
  // one that is used. If the industry yields a thing without an entry and then bread, the loaf is
  // chosen.
  const known = thingsIn(industry).find((thing) => thing.name in BY_THING)
  // When nothing was found, the lookup misses and the trade's product steps in.
  const [name, description] = BY_THING[known?.name ?? ''] ?? BY_TRADE[trade.name]
  return JSON.stringify({ name, description })
}
