import type { Brand } from '#shared/brands/brands.ts'
import { translate } from '../messages.ts'

/** As lists and buttons show it: a brand may have no name yet. */
export function brandName({ name }: Pick<Brand, 'name'>): string {
  return name || translate('brands.untitled')
}
