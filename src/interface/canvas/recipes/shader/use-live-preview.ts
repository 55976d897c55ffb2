import { onScopeDispose, type Ref, shallowRef, watch } from 'vue'
import type { ShaderEffect, ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { failureText } from '#interface/base/failure-text.ts'
import { drawShader } from '#interface/photo-edit/effects/draw-shader.ts'
import { loadMediaBitmap, shaderPlaceholderImage } from '#interface/photo-edit/effects/media-bitmaps.ts'

const MAX_SIDE = 900
const REST_MS = 400

interface Shown {
  /** A sample picture stands in where there is none. */
  fileName: () => string | null
  effect: () => ShaderEffect
  params: () => ShaderParams
}

/** Cards that have changed. One is drawn with each display refresh: many at once would hold up the page. */
const waiting = new Set<() => void>()
let frame = 0

function drawSoon(draw: () => void): void {
  waiting.add(draw)
  frame ||= requestAnimationFrame(drawNext)
}

function drawNext(): void {
  const [draw] = waiting
  if (draw) waiting.delete(draw)
  frame = waiting.size > 0 ? requestAnimationFrame(drawNext) : 0
  draw?.()
}

/** The effect on a picture, drawn into a canvas of the page whenever something has changed. */
export function useLivePreview(
  target: Readonly<Ref<HTMLCanvasElement | null>>,
  { fileName, effect, params }: Shown,
) {
  const failure = shallowRef('')
  const bitmap = shallowRef<ImageBitmap>()
  const { still, rest, wake } = useStill(target)

  watch(
    fileName,
    async (name, _before, onCleanup) => {
      let isCurrent = true
      onCleanup(() => (isCurrent = false))
      failure.value = ''
      try {
        const loaded = await (name ? loadMediaBitmap(name, MAX_SIDE) : shaderPlaceholderImage(MAX_SIDE))
        if (isCurrent) show(loaded)
        else loaded.close()
      } catch (cause) {
        if (!isCurrent) return
        show(undefined)
        failure.value = failureText(cause)
      }
    },
    { immediate: true },
  )
  watch([target, bitmap, effect, params], () => {
    wake()
    drawSoon(draw)
  })
  onScopeDispose(() => {
    waiting.delete(draw)
    bitmap.value?.close()
  })

  function show(loaded: ImageBitmap | undefined): void {
    bitmap.value?.close()
    bitmap.value = loaded
  }

  function draw(): void {
    if (!target.value) return
    const { width, height } = target.value
    try {
      if (bitmap.value) drawShader(target.value, bitmap.value, effect(), params())
      else target.value.getContext('2d')?.clearRect(0, 0, width, height)
      rest()
    } catch (cause) {
      failure.value = failureText(cause)
    }
  }

  return { failure, still }
}

/**
 * A picture in place of a canvas that nobody draws on. The browser goes through all canvases whenever anything on the
 * page changes, and there may be twenty.
 */
function useStill(target: Readonly<Ref<HTMLCanvasElement | null>>) {
  const still = shallowRef('')
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(wake)

  function rest(): void {
    timer = setTimeout(() => {
      const taken = timer
      target.value?.toBlob(async (picture) => {
        const address = picture ? URL.createObjectURL(picture) : ''
        const image = new Image()
        image.src = address
        await image.decode().catch(() => {})
        if (taken === timer) still.value = address
        else URL.revokeObjectURL(address)
      })
    }, REST_MS)
  }

  function wake(): void {
    clearTimeout(timer)
    timer = undefined
    URL.revokeObjectURL(still.value)
    still.value = ''
  }

  return { still, rest, wake }
}
