import type { StudioTool } from '../tool.ts'
import {
  addBrandFiles,
  buildBrand,
  getBrand,
  listBrands,
  saveBrandBrief,
  saveBrandDirection,
  saveBrandPersonality,
  showBrand,
  startBrand,
} from './brands.ts'
import { createCharacter, getCharacter, listCharacters, refineCharacter } from './characters.ts'
import { gradePhoto, listGradePresets } from './grades.ts'
import { generateImages, getImages, listModels, listStyles, viewImages } from './images.ts'
import { editPattern, getBrandPatterns, keepPatterns, makePackshots, suggestPatterns } from './patterns.ts'

/** In the order in which an assistant reads them. */
export const TOOLS: readonly StudioTool[] = [
  generateImages,
  getImages,
  viewImages,
  listModels,
  listStyles,
  listCharacters,
  getCharacter,
  createCharacter,
  refineCharacter,
  gradePhoto,
  listGradePresets,
  listBrands,
  getBrand,
  startBrand,
  saveBrandBrief,
  saveBrandPersonality,
  saveBrandDirection,
  addBrandFiles,
  showBrand,
  buildBrand,
  getBrandPatterns,
  suggestPatterns,
  editPattern,
  keepPatterns,
  makePackshots,
]
