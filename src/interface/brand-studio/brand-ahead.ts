import type { RouteLocationNormalized } from 'vue-router'
import { mediaThumbUrl } from '#interface/media/media-urls.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { bridge } from '../bridge.ts'
import { FIRST_TILES } from './board/board-tiles.ts'

export const NEW_BRAND_ID = 'new'
/** The click that leads to a brand must not seem to do nothing. */
const PATIENCE_MS = 100

export function brandIdOf({ params }: Pick<RouteLocationNormalized, 'params'>): string {
  return [params['id']].flat()[0] ?? ''
}

/**
 * On the way to a brand's page: it opens with the brand on it, and the pictures are fetched while it is made. What
 * takes longer, or fails, the page asks for itself.
 */
export async function readBrandAhead(to: RouteLocationNormalized): Promise<void> {
  const id = brandIdOf(to)
  if (id === NEW_BRAND_ID) return
  const patience = new Promise<null>((resolve) => void setTimeout(resolve, PATIENCE_MS, null))
  const answer = await Promise.race([bridge.getBrand(id), patience]).catch(() => null)
  if (!answer?.ok) return
  to.meta['brand'] = answer.brand
  fetchPictures(answer.brand)
}

/** For the page's first look alone: later it would be outdated. */
export function takeBrandAhead({ meta }: Pick<RouteLocationNormalized, 'meta'>): Brand | null {
  const brand = (meta['brand'] as Brand | undefined) ?? null
  delete meta['brand']
  return brand
}

export function fetchPictures({ moodImages }: Brand): void {
  for (const { fileName } of moodImages?.slice(0, FIRST_TILES) ?? []) {
    if (fileName) new Image().src = mediaThumbUrl(fileName)
  }
}
