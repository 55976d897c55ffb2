import { onScopeDispose, ref } from 'vue'

export interface Box {
  top: number
  left: number
  width: number
  height: number
}

const MARGIN = 8

export function findTarget(selector: string): Element | null {
  return [...document.querySelectorAll(selector)].find(isVisible) ?? null
}

/** The lit place around one element, in window coordinates, following it as the page moves. */
export function useSpotlightTarget() {
  const hole = ref<Box | null>(null)
  let selector: string | null = null
  let frame = 0
  const resized = new ResizeObserver(measureSoon)

  window.addEventListener('resize', measureSoon)
  // Any part of the page may scroll, and only capturing listeners hear of that.
  window.addEventListener('scroll', measureSoon, true)
  onScopeDispose(() => {
    release()
    window.removeEventListener('resize', measureSoon)
    window.removeEventListener('scroll', measureSoon, true)
  })

  /** False when there is nothing to light. */
  function follow(wanted: string): boolean {
    release()
    const target = findTarget(wanted)
    if (!target) return false
    selector = wanted
    bringIntoView(target)
    resized.observe(target)
    resized.observe(document.body)
    measure()
    return true
  }

  function release(): void {
    selector = null
    resized.disconnect()
    cancelAnimationFrame(frame)
    frame = 0
  }

  function clear(): void {
    release()
    hole.value = null
  }

  function measureSoon(): void {
    if (!selector || frame !== 0) return
    frame = requestAnimationFrame(() => {
      frame = 0
      measure()
    })
  }

  /** A target that is gone for the moment leaves the light where it was. */
  function measure(): void {
    const target = selector ? findTarget(selector) : null
    if (!target) return
    const { top, left, width, height } = target.getBoundingClientRect()
    hole.value = {
      top: top - MARGIN,
      left: left - MARGIN,
      width: width + 2 * MARGIN,
      height: height + 2 * MARGIN,
    }
  }

  return { hole, follow, clear }
}

function bringIntoView(target: Element): void {
  const { top, left, bottom, right } = target.getBoundingClientRect()
  if (top >= 0 && left >= 0 && bottom <= window.innerHeight && right <= window.innerWidth) return
  const calm = window.matchMedia('(prefers-reduced-motion: reduce)').matches
  target.scrollIntoView({ block: 'center', inline: 'center', behavior: calm ? 'instant' : 'smooth' })
}

function isVisible(target: Element): boolean {
  const { width, height } = target.getBoundingClientRect()
  return width > 0 && height > 0
}
