import type { Style } from '#shared/styles/styles.ts'
import { translate } from '../messages.ts'

/** As lists and buttons show it: it has no name until its images are read. */
export function styleName({ name }: Pick<Style, 'name'>): string {
  return name || translate('styles.untitled')
}
