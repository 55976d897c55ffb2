/*
 * Renders a shader effect on a picture and offers the result under an object URL for a view that
 * opens over the page. `enlarge` draws, swaps the address and opens; whoever sets `isOpen` to
 * false thereby revokes the address.
 */
import { onScopeDispose, shallowRef, watch } from 'vue'
import type { ShaderEffect, ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { failureText } from '#interface/base/failure-text.ts'
import { createShaderPreview } from '#interface/photo-edit/effects/shader-preview.ts'

/** The same picture for the full-screen view. Its address is freed when the view closes. */
export function useEnlargedPreview() {
  const preview = createShaderPreview()
  const address = shallowRef('')
  const isOpen = shallowRef(false)
  const isDrawing = shallowRef(false)
  const failure = shallowRef('')
  let isGone = false

  // Sync, so that the address revoked is the one just shown, not whatever stands there at a later
  // flush.
  watch(isOpen, (open) => open || free(), { flush: 'sync' })
  onScopeDispose(() => {
    isGone = true
    preview.dispose()
    free()
  })

  /** What is shown stays while the view fades. */
  function free(): void {
    URL.revokeObjectURL(address.value)
  }

  async function enlarge(fileName: string | null, effect: ShaderEffect, params: ShaderParams): Promise<void> {
    // A second call during a drawing is dropped, not queued.
    if (isDrawing.value) return
    isDrawing.value = true
    failure.value = ''
    try {
      const picture = await preview.render(fileName, effect, params)
      // After disposal nobody would revoke a new address, so none is made.
      if (isGone) return
      free()
      address.value = URL.createObjectURL(picture)
      isOpen.value = true
    } catch (cause) {
      failure.value = failureText(cause)
    } finally {
      isDrawing.value = false
    }
  }

  return { prepare: preview.prepare, enlarge, address, isOpen, isDrawing, failure }
}
