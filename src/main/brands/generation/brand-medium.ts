export { type BrandMedium, brandMedium } from '#shared/brand-medium.ts'
