import { getGeneratedImage } from '#main/generation/generation-records.ts'
import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import { until } from './until.ts'

/** The records of these jobs once none of them is in progress any more. */
export async function finishedRecords(jobIds: string[]): Promise<GenerationRecord[]> {
  const records = () => jobIds.map((id) => getGeneratedImage(id)).filter((record) => record !== null)
  await until(() => records().every((record) => record.status !== 'processing'))
  return records()
}
