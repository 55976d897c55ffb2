import { packageSetting } from '#main/core/package-settings.ts'
import { isRecord, parseJsonOrNull } from '#shared/records.ts'

export type ModelKey = 'lite' | 'matting' | 'upscale'

/** A pinned revision of a published network, with the digest of its file. */
export interface LocalModelSource {
  url: string
  sha256: string
}

const PUBLISHED: Readonly<Record<ModelKey, LocalModelSource>> = {
  lite: {
    url: 'https://github.com/danielgatis/rembg/releases/download/v0.0.0/BiRefNet-general-bb_swin_v1_tiny-epoch_232.onnx',
    sha256: '5600024376f572a557870a5eb0afb1e5961636bef4e1e22132025467d0f03333',
  },
  matting: {
    url: 'https://huggingface.co/emrikol/birefnet-matting-onnx/resolve/0d58d809b3a360b44c556223d2f5812aeace9ba3/birefnet-matting.onnx',
    sha256: 'f0843e38f6a4e88efc8c5fad4178ad7ed6c818346ce12f82e7b579324fe7e0c5',
  },
  upscale: {
    url: 'https://github.com/facefusion/facefusion-assets/releases/download/models-3.0.0/real_esrgan_x4.onnx',
    sha256: 'afa7fa42eed0315a3d7b2a54e79e4e44a672d3c0889c2828c4f84c9ab91edb0b',
  },
}

/**
 * Tests and packages may name other files in `LUNET_LOCAL_MODELS`, one JSON table with an entry
 * `{"url": "…", "sha256": "…"}` for each key. It replaces the whole list: an entry that is missing or incomplete is
 * a model that can't be had.
 */
export function localModelSource(key: ModelKey): LocalModelSource | null {
  const setting = packageSetting('LUNET_LOCAL_MODELS')
  if (!setting) return PUBLISHED[key]
  const table = parseJsonOrNull(setting)
  const entry = isRecord(table) ? table[key] : null
  if (!isRecord(entry)) return null
  const { url, sha256 } = entry
  if (typeof url !== 'string' || !URL.canParse(url)) return null
  if (typeof sha256 !== 'string' || !/^[0-9a-f]{64}$/i.test(sha256)) return null
  return { url, sha256: sha256.toLowerCase() }
}
