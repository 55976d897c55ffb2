import { readFile } from 'node:fs/promises'
import { extname, isAbsolute, join, relative, sep } from 'node:path'
import type { SchemeAnswer } from '#desktop/page-server.ts'
import { contentSecurityPolicy } from './content-security-policy.ts'

const FORBIDDEN: SchemeAnswer = { status: 403, text: 'Forbidden' }

/** Answers `app://./…` with the files of the built interface. */
export async function serveInterface(url: URL, folder: string): Promise<SchemeAnswer> {
  if (url.host !== '.' || url.username !== '' || url.password !== '') return FORBIDDEN
  const path = decodeURIComponent(url.pathname.replace(/^\/+/, '')) || 'index.html'
  const file = join(folder, path)
  const inside = relative(folder, file)
  if (inside === '..' || inside.startsWith(`..${sep}`) || isAbsolute(inside)) return FORBIDDEN
  if (extname(file).toLowerCase() !== '.html') return { file }
  const html = await readFile(file, 'utf8')
  return {
    status: 200,
    text: html,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': contentSecurityPolicy(html),
    },
  }
}
