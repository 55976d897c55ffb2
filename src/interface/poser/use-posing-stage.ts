/*
 * Loads the drawing code once the component is mounted, and joins the stage it creates to the
 * figure's data and the pointer. A pull puts each new pose into `figure.data`, and the watcher
 * hands it to the stage like a change made elsewhere. A pull begins on pointerdown; from then on
 * `useDrag` reports its moves and its end.
 */
import { useEventListener, useResizeObserver } from '@vueuse/core'
import { onMounted, onUnmounted, ref, type Ref, shallowRef, watch } from 'vue'
import { useDrag } from '#interface/base/use-drag.ts'
import { type PictureSize, pictureSize } from './picture-size.ts'
import type { PosingStage } from './scene/posing-stage.ts'
import type { PosedFigure } from './use-posed-figure.ts'

/** Shows a figure on a canvas, and lets it be pulled there. With `mirror`, the other side does the same. */
export function usePosingStage(
  figure: PosedFigure,
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  mirror: () => boolean,
) {
  const posing = shallowRef<PosingStage | null>(null)
  const state = ref<'loading' | 'ready' | 'failed'>('loading')
  const canGrab = ref(false)
  const drag = useDrag<null>()
  let size: PictureSize = { width: 0, height: 0 }
  // The import can arrive after unmounting. A stage created then would never be disposed of.
  let isGone = false

  onMounted(() => show().catch(fail))
  onUnmounted(() => {
    isGone = true
    posing.value?.dispose()
  })
  watch(figure.data, (data) => posing.value?.apply(data))
  useResizeObserver(canvas, ([entry]) => {
    if (entry) size = entry.contentRect
    fit()
  })

  async function show(): Promise<void> {
    const { createPosingStage } = await import('./scene/posing-stage.ts')
    if (isGone || !canvas.value) return
    const noteDrawing = (failure?: unknown) => (failure ? fail(failure) : void (state.value = 'ready'))
    posing.value = createPosingStage(canvas.value, figure.data.value, { look, draw: noteDrawing })
    // Resizing draws at once, so this gives the first picture and ends 'loading'. If no size is
    // known yet, the resize observer does it later.
    fit()
  }

  function fail(cause: unknown): void {
    // Each drawing can fail anew; only the first failure in a row is logged.
    if (state.value !== 'failed') console.error('[poser]', cause)
    state.value = 'failed'
  }

  /** A folded stage has no size, and keeps its picture. */
  function fit(): void {
    if (size.width < 1 || size.height < 1) return
    const { width, height } = pictureSize(size, window.devicePixelRatio)
    posing.value?.resize(width, height)
  }

  function look(camera: PosedFigure['data']['value']['camera']): void {
    // A click beside the figure turns nothing.
    if (JSON.stringify(camera) !== JSON.stringify(figure.data.value.camera)) figure.change({ camera })
  }

  useEventListener(canvas, 'pointermove', ({ clientX: x, clientY: y, buttons }) => {
    // With a button down, a pull or a turn of the camera is going on, and hovering would change
    // which handle is active.
    if (buttons === 0) canGrab.value = posing.value?.hover({ x, y }) ?? false
  })
  useEventListener(canvas, 'pointerleave', () => {
    if (!drag.isActive.value) posing.value?.hover(null)
  })
  // Before the camera's own listener hears of it.
  useEventListener(canvas, 'pointerdown', grab, { capture: true })

  function grab(event: PointerEvent): void {
    const { clientX: x, clientY: y, shiftKey, button } = event
    if (button !== 0 || drag.isActive.value) return
    // A successful grab has already switched the camera controls off, so their own pointerdown
    // listener, which runs later, ignores this event.
    const held = posing.value?.grab({ x, y }, { shiftKey, mirror: mirror() })
    if (!held) return
    const pull = figure.startPull()
    drag.start(event, {
      change({ to, shiftKey: isShiftHeld }) {
        pull.show(held.move(to, isShiftHeld))
        return null
      },
      finish() {
        held.release()
        pull.finish()
      },
      click: held.release,
      cancel() {
        held.release()
        // Going back to the earlier data makes the watcher apply the old pose to the stage.
        pull.cancel()
      },
    })
  }

  return {
    state,
    canGrab,
    isPulling: drag.isActive,
    drawThumb: () => posing.value?.drawThumb(figure.data.value) ?? null,
  }
}
