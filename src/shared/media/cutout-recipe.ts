import { PICTURE_KINDS } from './picture-kinds.ts'

/** Cut-outs that belong to another feature's work. Their records stay off the generation board. */
export const CUTOUT_RECIPE_ID = 'bundled-cutout'

/** Cut-outs that the user follows on the generation board. */
export const CUTOUT_BOARD_RECIPE_ID = 'bundled-cutout-board'

/** How carefully a background is removed: the model, and whether the subject gets a second, closer look. */
export type CutoutQuality = 'fast' | 'fine' | 'hair'

export const CUTOUT_QUALITY: CutoutQuality = 'fine'
export const CUTOUT_FILE_PREFIX = PICTURE_KINDS.cutout.prefix
export const CUTOUT_MODEL_ID = 'local/birefnet-lite'
