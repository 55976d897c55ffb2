import type { Brand } from '#shared/brands.ts'
import { notBuilt } from './not-built.ts'

export interface LogoOrder {
  apiKey: string
  brandId: string
  brand: Brand
  logoIdea: string
  logoSummary: string
  /** The drawing becomes the brand's logo, unless this is false. */
  persist?: boolean
}

/** Null when the drawing failed. */
export const generateBrandLogo: (
  order: LogoOrder,
) => Promise<{ fileName: string; svgFileName: string } | null> = notBuilt
