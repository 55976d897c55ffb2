import { effectHasAlpha, type ShaderEffect, type ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { encodeCanvas, privateCopy } from './draw-shader.ts'
import { loadMediaBitmap, shaderPlaceholderImage } from './media-bitmaps.ts'
import { runShader } from './shader-renderer.ts'

export const SHADER_PREVIEW_MAX_SIDE = 2400

interface Entry {
  fileName: string | null
  bitmap: Promise<ImageBitmap>
}

export interface ShaderPreview {
  /** Loads the picture ahead, so that `render` needn't wait for it. */
  prepare: (fileName: string | null) => void
  render: (fileName: string | null, effect: ShaderEffect, params: ShaderParams) => Promise<Blob>
  dispose: () => void
}

/** Draws large previews and keeps the picture of the last one. Without a file it draws on a sample picture. */
export function createShaderPreview(): ShaderPreview {
  let current: Entry | null = null

  function entryFor(fileName: string | null): Entry {
    if (current?.fileName === fileName) return current
    dispose()
    const entry: Entry = {
      fileName,
      bitmap: fileName ? loadMediaBitmap(fileName, SHADER_PREVIEW_MAX_SIDE) : shaderPlaceholderImage(),
    }
    current = entry
    entry.bitmap.catch(() => {
      // The next request tries again.
      if (current === entry) current = null
    })
    return entry
  }

  function dispose(): void {
    current?.bitmap.then((bitmap) => bitmap.close()).catch(() => {})
    current = null
  }

  return {
    prepare: (fileName) => void entryFor(fileName),
    async render(fileName, effect, params) {
      const drawn = privateCopy(runShader(await entryFor(fileName).bitmap, effect, params))
      return encodeCanvas(
        drawn,
        effectHasAlpha(effect, params) ? { type: 'image/png' } : { type: 'image/jpeg', quality: 0.9 },
      )
    },
    dispose,
  }
}
