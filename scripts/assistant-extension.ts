import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { zipSync } from 'fflate'
import { build } from 'rolldown'
import sharp from 'sharp'
import { type ControlChannel, serverNameOf } from '#shared/control/handshake.ts'
import { TOOLS } from '#mcp/tools/index.ts'
import { APP_MARK } from '#shared/app-mark.ts'

const SCRIPT = 'corvane-mcp'
/** Other people's Node runs the script: without this beside it, some would take it for a module. */
const PACKAGE = JSON.stringify({ type: 'commonjs' })
/** The same sources make the same file. */
const FIXED_DATE = new Date(2020, 0, 1)
const { version } = JSON.parse(readFileSync('package.json', 'utf8'))

/** Where the studio looks for both, seen from its home: the project, or `build` for the bundled studio. */
const PLACES: Record<ControlChannel, { folder: string; extension: string }> = {
  release: { folder: 'build/mcp', extension: 'build/mcp/corvane.mcpb' },
  dev: { folder: 'mcp', extension: 'build/mcpb/corvane-dev.mcpb' },
}

/** The bridge script as one file, and the extension that installs it in the assistant. */
export async function buildAssistantExtension(channel: ControlChannel): Promise<void> {
  const { folder, extension } = PLACES[channel]
  await build({
    input: { [SCRIPT]: 'src/mcp/corvane-mcp.ts' },
    platform: 'node',
    transform: { target: 'node20' },
    output: { dir: folder, format: 'cjs', entryFileNames: '[name]', codeSplitting: false, minify: true },
    logLevel: 'warn',
  })
  writeFileSync(join(folder, 'package.json'), PACKAGE)
  const files = {
    'manifest.json': Buffer.from(JSON.stringify(extensionManifest(channel), null, 2)),
    'icon.png': await icon(),
    [`server/${SCRIPT}`]: readFileSync(join(folder, SCRIPT)),
    'server/package.json': Buffer.from(PACKAGE),
  }
  mkdirSync(dirname(extension), { recursive: true })
  writeFileSync(extension, zipSync(files, { mtime: FIXED_DATE, level: 9 }))
}

/** The assistant installs it in a folder named after author and name, where the settings look for it. */
export function extensionManifest(channel: ControlChannel) {
  return {
    manifest_version: '0.3',
    name: serverNameOf(channel),
    display_name: channel === 'dev' ? 'Lunet (development)' : 'Lunet',
    version,
    description:
      'Works in Lunet, the design studio on your computer (also called Vellumtide or Corvane): pictures, characters, grades, brands and social posts.',
    author: { name: 'Lunet' },
    icon: 'icon.png',
    server: {
      type: 'node',
      entry_point: `server/${SCRIPT}`,
      mcp_config: {
        command: 'node',
        args: [`\${__dirname}/server/${SCRIPT}`],
        env: { CORVANE_CHANNEL: channel },
      },
    },
    tools: TOOLS.map(({ name, title }) => ({ name, description: title })),
  }
}

function icon(): Promise<Buffer> {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="-12 -12 88 88"><rect x="-12" y="-12" width="88" height="88" rx="20" fill="#4f39f6"/><path d="${APP_MARK.crescent}" fill="#ffffff"/><path d="${APP_MARK.spark}" fill="${APP_MARK.sparkColor}"/></svg>`
  return sharp(Buffer.from(svg)).png().toBuffer()
}

if (import.meta.main) await buildAssistantExtension(process.argv[2] === 'dev' ? 'dev' : 'release')
