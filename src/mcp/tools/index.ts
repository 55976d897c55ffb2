import type { StudioTool } from '../tool.ts'
import { listModels, viewImage } from './images.ts'

/** In the order in which an assistant reads them. */
export const TOOLS: readonly StudioTool[] = [listModels, viewImage]
