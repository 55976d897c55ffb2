import { notBuilt } from './not-built.ts'

export const assertBrandBalance: (imageCents?: number) => Promise<void> = notBuilt
