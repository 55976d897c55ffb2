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
import {
  changePostFolders,
  changePostFormats,
  copyPost,
  deletePost,
  movePost,
  postFormats,
} from './organize-posts.ts'
import { editPattern, getBrandPatterns, keepPatterns, makePackshots, suggestPatterns } from './patterns.ts'
import {
  adaptPost,
  createPosts,
  exportPost,
  getBrandPosts,
  getPost,
  refinePost,
  reviewPost,
} from './posts.ts'
import { getFormatBrief, getPostBrief, writePost, writePostFormat } from './written-posts.ts'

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
  getBrandPosts,
  getPost,
  getPostBrief,
  writePost,
  getFormatBrief,
  writePostFormat,
  createPosts,
  adaptPost,
  refinePost,
  reviewPost,
  exportPost,
  copyPost,
  movePost,
  deletePost,
  changePostFolders,
  postFormats,
  changePostFormats,
]
