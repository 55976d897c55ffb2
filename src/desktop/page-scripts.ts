import { readFile } from 'node:fs/promises'
import type { BridgeSettings } from './page-bridge/settings.ts'

const COVER_TAG = 'window-cover'
/** Takes the cover off a page. */
export const UNCOVER = `document.querySelector('${COVER_TAG}')?.remove()`

let bundle: Promise<string> | null = null

/** Runs before the page's own scripts. Its settings stand nowhere else, and strict code keeps them to itself. */
export async function bridgeScript(settings: BridgeSettings): Promise<string> {
  bundle ??= readBundle()
  return `(function (bridgeSettings) { 'use strict'; ${await bundle}\n})(${JSON.stringify(settings)})`
}

/** Draws HTML over the page before anything else shows. */
export function coverScript(html: string): string {
  return `(() => {
    if (window !== window.top) return
    const cover = document.createElement('${COVER_TAG}')
    cover.attachShadow({ mode: 'open' }).innerHTML = ${JSON.stringify(html)}
    const put = () => document.documentElement && !document.documentElement.append(cover)
    if (!put()) new MutationObserver((_, page) => put() && page.disconnect()).observe(document, { childList: true })
  })()`
}

/** Lies beside the main process's bundle; a development build makes it anew at each start. */
async function readBundle(): Promise<string> {
  if (!import.meta.url.endsWith('.ts')) return readFile(new URL('./page-bridge.js', import.meta.url), 'utf8')
  const { rolldown } = await import('rolldown')
  const build = await rolldown({ input: new URL('./page-bridge/page-bridge.ts', import.meta.url).pathname })
  const { output } = await build.generate({ format: 'iife' })
  return output[0].code
}
