import { createHash } from 'node:crypto'
import { mattingModel, upscalingModel } from './local-models.ts'
import { startStandIn, type StandIn } from './stand-in.ts'

export interface ModelHub extends StandIn {
  /** What `LUNET_LOCAL_MODELS` must hold for the studio to download from here. */
  setting: string
}

/** Serves the networks that the studio runs locally, each at `/<key>.onnx`. */
export async function startModelHub(
  models: Record<string, Uint8Array> = defaultModels(),
  port = 0,
): Promise<ModelHub> {
  const routes = Object.entries(models).map(([key, body]) => [`GET /${key}.onnx`, { body }] as const)
  const hub = await startStandIn(Object.fromEntries(routes), port)
  const sources = Object.entries(models).map(([key, bytes]) => {
    const sha256 = createHash('sha256').update(bytes).digest('hex')
    return [key, { url: `${hub.origin}/${key}.onnx`, sha256 }] as const
  })
  return { ...hub, setting: JSON.stringify(Object.fromEntries(sources)) }
}

function defaultModels(): Record<string, Uint8Array> {
  return { lite: mattingModel(), matting: mattingModel(), upscale: upscalingModel() }
}
