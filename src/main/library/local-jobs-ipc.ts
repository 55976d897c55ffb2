/*
 * Registers the handlers that start cut-outs and upscales and store shader results. The first two
 * check the untyped payload, start a job in the background and answer with its id before the
 * picture exists. A shader result arrives finished, so its handler starts no job and answers once
 * the write has come back.
 */
import { cutoutMembers } from '#bridge/cutout.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { shaderMembers } from '#bridge/shader.ts'
import { upscaleMembers } from '#bridge/upscale.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { showOnBoard } from '#main/generation/generation-board.ts'
import { writeShaderResult } from '#main/media/shader-results.ts'
import { CUTOUT_BOARD_RECIPE_ID } from '#shared/media/cutout-recipe.ts'
import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'
import { isUpscaleScale } from '#shared/media/upscale-recipe.ts'
import { isRecord } from '#shared/records.ts'
import { startCutoutJob, startUpscaleJob, validateLocalJobFields } from './local-jobs.ts'

/** Work on the user's own machine: cut-out, upscaling and shader effects. */
export function registerLocalJobsIpc(handle: Handle): void {
  registerHandlers(handle, cutoutMembers, {
    startCutout: async (payload) => {
      const fields = validateLocalJobFields(payload)
      if (!fields.ok) return fields
      const { autoCrop, keyed } = isRecord(payload) ? payload : {}
      // Only a literal true switches an option on; a missing flag or the string 'true' counts as
      // off.
      const started = await startCutoutJob({ ...fields, autoCrop: autoCrop === true, keyed: keyed === true })
      if (started.ok && fields.recipeId === CUTOUT_BOARD_RECIPE_ID) showOnBoard(started.jobId)
      return started
    },
  })
  registerHandlers(handle, upscaleMembers, {
    startUpscale: async (payload) => {
      const fields = validateLocalJobFields(payload)
      if (!fields.ok) return fields
      const scale = isRecord(payload) ? payload['scale'] : null
      // Checked here because validateLocalJobFields covers only the fields that both jobs share.
      if (!isUpscaleScale(scale)) return { ok: false, error: 'Invalid scale.' }
      return startUpscaleJob({ ...fields, scale })
    },
  })
  registerHandlers(handle, shaderMembers, {
    writeShader: async (result) => {
      const { data, effect, isStep } = isRecord(result) ? result : {}
      // Without a step the prefix is undefined, which leaves the naming to writeShaderResult.
      const written = await writeShaderResult(
        data,
        isStep === true ? PICTURE_KINDS.effectStep.prefix : undefined,
      )
      if (written.ok && effect === 'grade') trackTelemetry('create', { kind: 'grade' })
      return written
    },
  })
}
