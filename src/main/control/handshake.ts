import { rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { appVersion, userDataPath } from '#desktop/app.ts'
import { type ControlHandshake, HANDSHAKE_FILES } from '#shared/control/handshake.ts'
import { controlChannel, shippedBridgeHash } from './shipped-files.ts'

export function handshakePath(): string {
  return join(userDataPath(), HANDSHAKE_FILES[controlChannel()])
}

/** The bridge script finds the whole file or none, and nobody else on this computer may read it. */
export async function writeHandshake({ port, token }: { port: number; token: string }): Promise<void> {
  const handshake: ControlHandshake = {
    url: `http://127.0.0.1:${port}`,
    token,
    port,
    pid: process.pid,
    channel: controlChannel(),
    appVersion: appVersion(),
    bridgeHash: await shippedBridgeHash(),
    updatedAt: new Date().toISOString(),
  }
  const path = handshakePath()
  const temporary = `${path}.tmp`
  try {
    // One that was left behind would keep the permissions that it has.
    await rm(temporary, { force: true })
    await writeFile(temporary, JSON.stringify(handshake, null, 2), { mode: 0o600, flag: 'wx' })
    await rename(temporary, path)
  } catch (error) {
    console.error('[control-server] could not write handshake file:', error)
  }
}

export async function removeHandshake(): Promise<void> {
  // The bridge script also notices when nobody answers under the address in a file that stayed.
  await rm(handshakePath(), { force: true }).catch(() => {})
}
