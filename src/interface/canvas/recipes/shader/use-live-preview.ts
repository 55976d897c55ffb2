import { onScopeDispose, type Ref, shallowRef, watch } from 'vue'
import type { ShaderEffect, ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { failureText } from '#interface/base/failure-text.ts'
import { drawShader } from '#interface/photo-edit/effects/draw-shader.ts'
import { loadMediaBitmap, shaderPlaceholderImage } from '#interface/photo-edit/effects/media-bitmaps.ts'

const MAX_SIDE = 900

interface Shown {
  /** A sample picture stands in where there is none. */
  fileName: () => string | null
  effect: () => ShaderEffect
  params: () => ShaderParams
}

/** The effect on a picture, drawn into a canvas of the page: at most once for each display refresh, and only anew. */
export function useLivePreview(
  target: Readonly<Ref<HTMLCanvasElement | null>>,
  { fileName, effect, params }: Shown,
) {
  const failure = shallowRef('')
  const bitmap = shallowRef<ImageBitmap>()
  let frame = 0

  watch(
    fileName,
    async (name, _before, onCleanup) => {
      let isCurrent = true
      onCleanup(() => (isCurrent = false))
      failure.value = ''
      try {
        const loaded = await (name ? loadMediaBitmap(name, MAX_SIDE) : shaderPlaceholderImage())
        if (!isCurrent) return loaded.close()
        bitmap.value?.close()
        bitmap.value = loaded
      } catch (cause) {
        if (isCurrent) failure.value = failureText(cause)
      }
    },
    { immediate: true },
  )
  watch([target, bitmap, effect, params], () => {
    frame ||= requestAnimationFrame(draw)
  })
  onScopeDispose(() => {
    cancelAnimationFrame(frame)
    bitmap.value?.close()
  })

  function draw(): void {
    frame = 0
    if (!target.value || !bitmap.value) return
    try {
      drawShader(target.value, bitmap.value, effect(), params())
    } catch (cause) {
      failure.value = failureText(cause)
    }
  }

  return { failure }
}
