import { mkdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { SocialDebugRecord } from '#bridge/social.ts'
import { isPackaged, userDataPath } from '#desktop/app.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { parseRecordOrNull } from '#shared/records.ts'

/** Only while the studio is being developed, and never in anybody's way. */
export function writeSocialDebug(record: SocialDebugRecord): void {
  if (isPackaged()) return
  const write = async () => {
    const path = recordPath(record.templateId)
    if (!path) return
    await mkdir(recordFolder(), { recursive: true })
    await writeFileAtomic(path, Buffer.from(`${JSON.stringify(record, null, 2)}\n`))
  }
  write().catch((error: unknown) => console.warn('[brand-social] could not write the debug record', error))
}

/** Null without a record, and for an id that leads anywhere but into their folder. */
export async function readSocialTemplateDebug(templateId: string): Promise<SocialDebugRecord | null> {
  const path = recordPath(templateId)
  const text = path && (await readFile(path, 'utf8').catch(() => null))
  return parseRecordOrNull(text) as SocialDebugRecord | null
}

function recordPath(templateId: string): string | null {
  return /^\w[\w-]*$/.test(templateId) ? join(recordFolder(), `${templateId}.json`) : null
}

function recordFolder(): string {
  return join(userDataPath(), 'social-debug')
}
