/*
 * Gives each brand status its badge color; the Record type rejects a missing status.
 */
import type { BadgeProps } from '@nuxt/ui'
import type { BrandStatus } from '#shared/brands/brands.ts'

export const BRAND_STATUS_COLORS: Record<BrandStatus, NonNullable<BadgeProps['color']>> = {
  draft: 'neutral',
  generating: 'warning',
  images_pending: 'warning',
  done: 'success',
  error: 'error',
}
