import type { StudioTool } from '../tool.ts'
import { createCharacter, getCharacter, listCharacters, refineCharacter } from './characters.ts'
import { gradePhoto, listGradePresets } from './grades.ts'
import { generateImages, getImages, listModels, listStyles, viewImage } from './images.ts'

/** In the order in which an assistant reads them. */
export const TOOLS: readonly StudioTool[] = [
  generateImages,
  getImages,
  viewImage,
  listModels,
  listStyles,
  listCharacters,
  getCharacter,
  createCharacter,
  refineCharacter,
  gradePhoto,
  listGradePresets,
]
