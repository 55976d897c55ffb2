import { useLocalStorage } from '@vueuse/core'

const DEFAULTS = { show: true, color: '#38bdf8' }

export type GridOverlay = typeof DEFAULTS

/** How the grid shows over a post: one choice for all posts, kept over restarts. */
export function useGridOverlay() {
  return useLocalStorage<GridOverlay>('social.layoutGrid', DEFAULTS, {
    serializer: { read: readGridOverlay, write: JSON.stringify },
    onError: () => {},
  })
}

export function readGridOverlay(text: string): GridOverlay {
  try {
    const { show, color }: Partial<Record<keyof GridOverlay, unknown>> = JSON.parse(text) ?? {}
    return {
      show: typeof show === 'boolean' ? show : DEFAULTS.show,
      color: typeof color === 'string' && /^#[0-9a-f]{6}$/i.test(color) ? color : DEFAULTS.color,
    }
  } catch {
    return { ...DEFAULTS }
  }
}
