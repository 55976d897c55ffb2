/*
 * Adds versions made without a region or a model: cut-outs and upscales run as local jobs, and
 * effects that arrive as a finished file. Both entry points check the request, reserve a version,
 * act only if the reservation is fresh and return the history as it then stands. A local job goes
 * on after that answer and ends its version later, while an effect's version has ended before the
 * answer is given.
 */
import type { PhotoEditShaderRequest, PhotoEditToolRequest } from '#bridge/photo-edit.ts'
import { workErrorMessage } from '#main/core/channel-errors.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { launchCutoutJob, type LocalJob, runUpscaleJob } from '#main/library/local-jobs.ts'
import { resolveMediaFilePath } from '#main/media/media-folder.ts'
import { failureSentence } from '#shared/failures.ts'
import { CUTOUT_RECIPE_ID } from '#shared/media/cutout-recipe.ts'
import { UPSCALE_RECIPE_ID } from '#shared/media/upscale-recipe.ts'
import type { PhotoEditHistory, PhotoEditVersion } from '#shared/photo-edit/photo-edit-history.ts'
import { PHOTO_EDIT_SHADER_TOOLS } from '#shared/photo-edit/photo-edit.ts'
import { SHADER_FILE_PREFIX } from '#shared/photo-edit/shader-effects.ts'
import { isRecord } from '#shared/records.ts'
import { baseVersion, getEdit, versionRequest } from './edit-requests.ts'
import { finishPhotoEditVersion, reservePhotoEditVersion, UNNAMED_FAILURE } from './photo-edit-store.ts'

/**
 * The keys are the tool names that requests send and versions store. satisfies checks the
 * signatures but keeps the exact keys, from which the type and the list below are derived. A new
 * name must also pass isPhotoEditTool, or the store reads it back as null.
 */
const LOCAL_JOBS = {
  cutout: (fileName) => launchCutoutJob({ fileName, recipeId: CUTOUT_RECIPE_ID }),
  'upscale-2': (fileName) => runUpscaleJob({ fileName, recipeId: UPSCALE_RECIPE_ID, scale: 2 }),
  'upscale-4': (fileName) => runUpscaleJob({ fileName, recipeId: UPSCALE_RECIPE_ID, scale: 4 }),
} satisfies Record<string, (fileName: string) => Promise<LocalJob>>

type LocalTool = keyof typeof LOCAL_JOBS

export const LOCAL_TOOLS = Object.keys(LOCAL_JOBS) as LocalTool[]

/**
 * Returns the matching entry of the list rather than the value sent, which gives the narrow type
 * without a cast.
 */
export function assertPhotoEditToolAllowed(value: unknown): LocalTool {
  const tool = LOCAL_TOOLS.find((known) => known === value)
  if (!tool) throw new Error('Unknown recipe.')
  return tool
}

/** Starts a cut-out or an upscale of a version. */
export async function startTool(sent: unknown): Promise<PhotoEditHistory> {
  const request = versionRequest(sent)
  const tool = assertPhotoEditToolAllowed(isRecord(sent) && sent['tool'])
  // Awaited before the reservation, so a base that is refused leaves no version behind in
  // 'processing'.
  const parentFileName = await baseVersion(request)
  const { fresh, version } = reservePhotoEditVersion({ ...request, tool } satisfies PhotoEditToolRequest)
  // Not awaited, so the history returned can still show the version as processing. A repeated
  // request isn't fresh and starts no second job.
  if (fresh) void runPhotoEditTool(version, parentFileName, tool)
  return getEdit(request.editId)
}

/** Never fails: the version says how it ended. */
export async function runPhotoEditTool(
  { id }: Pick<PhotoEditVersion, 'id'>,
  parentFileName: string,
  tool: LocalTool,
): Promise<void> {
  try {
    // Two waits: the first gives the id of the started job, the second its file. A failure in
    // either ends in the catch below.
    const { jobId, done } = await LOCAL_JOBS[tool](parentFileName)
    const { fileName } = await done
    const result = { fileName, rawFileName: null, drift: false, generatedImageId: jobId }
    // Inside the try on purpose: if the table refuses the file, the version still ends as failed.
    await patientTransaction(() => finishPhotoEditVersion(id, result))
  } catch (error) {
    const scope = `photo-edit-${tool}`
    captureHandled(error, scope)
    const message = workErrorMessage(error, UNNAMED_FAILURE, scope)
    // This write also frees the history, which accepts no new edit while the version is in
    // 'processing'.
    await patientTransaction(() => finishPhotoEditVersion(id, { error: message }))
  }
}

export async function assertPhotoEditShaderResult(
  sent: unknown,
): Promise<Pick<PhotoEditShaderRequest, 'tool' | 'fileName'>> {
  // Anything but a record leaves both fields undefined and fails the first check.
  const { tool, fileName } = isRecord(sent) ? sent : {}
  if (typeof tool !== 'string' || !PHOTO_EDIT_SHADER_TOOLS.includes(tool)) throw new Error('Unknown recipe.')
  const isResult = typeof fileName === 'string' && fileName.startsWith(SHADER_FILE_PREFIX)
  // The prefix is tested first, so a name without it is never looked up in the media folder.
  if (!isResult || !(await resolveMediaFilePath(fileName)).ok) throw new Error('Shader result not found.')
  return { tool, fileName }
}

/** Adds an effect that the interface has drawn and stored. */
export async function addShader(sent: unknown): Promise<PhotoEditHistory> {
  const request = versionRequest(sent)
  const { tool, fileName } = await assertPhotoEditShaderResult(sent)
  // Called for its check alone: the effect is already drawn, so the base's file name isn't needed.
  await baseVersion(request)
  const { fresh, version } = reservePhotoEditVersion({ ...request, tool })
  if (fresh) finishShader(version, fileName)
  return getEdit(request.editId)
}

function finishShader({ id }: PhotoEditVersion, fileName: string): void {
  try {
    finishPhotoEditVersion(id, { fileName, rawFileName: null, drift: false, generatedImageId: null })
  } catch (error) {
    // The refused update changed nothing, so the version is still in 'processing' and the second
    // call can end it.
    console.error('[photo-edit]', id, error)
    // A file is one version only: the table refuses it a second time.
    finishPhotoEditVersion(id, { error: failureSentence('errors.photo.resultElsewhere') })
  }
}
