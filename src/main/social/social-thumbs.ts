import { join } from 'node:path'
import { userDataPath } from '#desktop/app.ts'

/** Where a post's thumbnail lies. Null for a name of any other form, so that none leads out of the folder. */
export function socialThumbPath(name: string): string | null {
  return /^[0-9a-f]{32,64}\.jpg$/.test(name) ? join(userDataPath(), 'social-thumbs', name) : null
}
