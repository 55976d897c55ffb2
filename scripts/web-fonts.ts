// Renews the list of web fonts that serves without a key of the font service: node scripts/web-fonts.ts
// Run it now and then; the list is committed.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { mapFont } from '#main/core/maker/font-catalogue.ts'

const PACKAGE = 'google-font-metadata'
const LIST = 'src/main/core/maker/web-fonts.json'

const folder = mkdtempSync(join(tmpdir(), 'lunet-fonts-'))
const archive = execFileSync('npm', ['pack', PACKAGE, '--silent', '--pack-destination', folder], {
  encoding: 'utf8',
}).trim()
execFileSync('tar', ['-xzf', join(folder, archive), '-C', folder])
const items: unknown[] = JSON.parse(
  readFileSync(join(folder, 'package', 'data', 'api-response.json'), 'utf8'),
)
const families = items.flatMap((item) => mapFont(item) ?? [])
const lines = families.map(({ family, category, weights, subsets }) =>
  [family, category, weights.join(' '), subsets.join(' ')].join('|'),
)
writeFileSync(LIST, `${JSON.stringify(lines, null, 2)}\n`)
rmSync(folder, { recursive: true })
console.log(`${lines.length} families listed`)
