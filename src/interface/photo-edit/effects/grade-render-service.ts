import type { GradeRenderJob, GradeRenderResult } from '#bridge/grade.ts'
import { sanitizeShaderParams, shaderEffect } from '#shared/photo-edit/shader-effects.ts'
import { bridge, optionalBridge } from '#interface/bridge.ts'

/** Draws the grades that agents ask for. Answers how to stop it. */
export function startGradeRenderService(): (() => void) | undefined {
  return optionalBridge.onGradeRender?.(async (job) => {
    await bridge.finishGradeRender(await renderGrade(job))
  })
}

async function renderGrade({ requestId, fileName, params }: GradeRenderJob): Promise<GradeRenderResult> {
  const grade = shaderEffect('grade')
  try {
    // The renderer comes with the first job: the studio starts quicker without it.
    const { saveShaderResult } = await import('./shader-results.ts')
    const stored = await saveShaderResult(fileName, grade, sanitizeShaderParams(grade, params))
    return { requestId, ok: true, fileName: stored }
  } catch (cause) {
    return { requestId, ok: false, error: cause instanceof Error ? cause.message : String(cause) }
  }
}
