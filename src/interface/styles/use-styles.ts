import { computed } from 'vue'
import type { StyleAnswer } from '#bridge/styles.ts'
import { livingList } from '#interface/base/living-list.ts'
import { isReadyStyle } from '#shared/styles/styles.ts'
import { bridge, optionalBridge } from '../bridge.ts'

const list = livingList({
  ask: () => bridge.listStyles(),
  itemsIn: (answer) => answer.styles,
  order: (a, b) => b.createdAt - a.createdAt,
  listen: () => [optionalBridge.onStyleUpdated?.((style) => list.put(style))],
})
const { items: styles, loading, hasArrived, isAwaited, failure, refresh } = list
/** Those that an image can be made in. */
const readyStyles = computed(() => styles.value.filter(isReadyStyle))

/**
 * The one list of styles, the newest first. It is current as long as a component that uses it lives, or as `isNeeded`
 * holds there.
 */
export function useStyles(isNeeded?: () => boolean) {
  list.keepCurrent(isNeeded)
  return { styles, readyStyles, loading, hasArrived, isAwaited, failure, refresh }
}

/** For the window's own requests: the list learns of the style that they answer with. */
export async function heard(request: Promise<StyleAnswer>): Promise<StyleAnswer> {
  const answer = await request
  if (answer.ok) list.put(answer.style)
  return answer
}

export const forgetStyle = list.drop
