import type { GradeRenderResult } from '#bridge/grade.ts'
import type { GradeRenderJob } from '#bridge/render-jobs.ts'
import { bridge, optionalBridge } from '#interface/bridge.ts'

/** Draws the grades that agents ask for. Answers how to stop it. */
export function startGradeRenderService(): (() => void) | undefined {
  return optionalBridge.onGradeRender?.(async (job) => {
    await bridge.finishGradeRender(await renderGrade(job))
  })
}

async function renderGrade({ requestId, fileName, params }: GradeRenderJob): Promise<GradeRenderResult> {
  try {
    // The effects come with the first job: the studio starts quicker without them.
    const { saveGrade } = await import('./shader-results.ts')
    return { requestId, ok: true, fileName: await saveGrade(fileName, params) }
  } catch (cause) {
    return { requestId, ok: false, error: cause instanceof Error ? cause.message : String(cause) }
  }
}
