import { existsSync } from 'node:fs'
import { Client } from '@modelcontextprotocol/client'
import { StdioClientTransport } from '@modelcontextprotocol/client/stdio'
import { userDataPath } from '#desktop/app.ts'
import {
  getControlServerStatus,
  startControlServer,
  stopControlServer,
} from '#main/control/control-server.ts'
import { handshakePath } from '#main/control/handshake.ts'
import { until } from './until.ts'

export interface ToolAnswer {
  /** The text blocks, one below the other. */
  text: string
  /** The first text block as JSON; undefined when it is none. */
  facts: Record<string, unknown>
  pictures: { mimeType: string; data: string }[]
  refused: boolean
}

export interface Assistant {
  client: Client
  call: (tool: string, input?: Record<string, unknown>) => Promise<ToolAnswer>
  close: () => Promise<void>
}

/** The door for assistants, on a port of its own. Answers how a request to it goes. */
export async function openControlServer() {
  process.env['CORVANE_CONTROL_PORT'] ??= String(20_000 + (process.pid % 20_000))
  startControlServer()
  await until(() => existsSync(handshakePath()))
  const { url, token } = getControlServerStatus()
  return {
    url,
    ask: async (path: string, body?: unknown, headers = { authorization: `Bearer ${token}` }) => {
      const response = await fetch(`${url}${path}`, {
        headers,
        ...(body !== undefined && {
          method: 'POST',
          body: typeof body === 'string' ? body : JSON.stringify(body),
        }),
      })
      const answer = (await response.json()) as { ok: boolean; error?: string } & Record<string, unknown>
      return { status: response.status, body: answer }
    },
    close: stopControlServer,
  }
}

/** How an assistant's settings say that a server is started. */
export interface ServerEntry {
  command: string
  args: string[]
  env: Record<string, string>
}

export interface AssistantOptions {
  /** By default the sources of the bridge script run, for the studio in this process. */
  entry?: ServerEntry
  /** Assistants in use speak either the newest revision of the protocol or an older one. */
  revision?: 'newest' | 'older'
}

/** A client as assistants bring it, with the bridge script as they start it. */
export async function connectAssistant({
  entry = sourcesEntry(),
  revision = 'newest',
}: AssistantOptions = {}): Promise<Assistant> {
  const client = new Client(
    { name: 'test-assistant', version: '1.0.0' },
    { versionNegotiation: { mode: revision === 'newest' ? 'auto' : 'legacy' } },
  )
  await client.connect(new StdioClientTransport({ ...entry }))
  return {
    client,
    call: async (tool, input = {}) => readAnswer(await client.callTool({ name: tool, arguments: input })),
    close: () => client.close(),
  }
}

function sourcesEntry(): ServerEntry {
  return {
    command: process.execPath,
    args: ['src/mcp/corvane-mcp.ts'],
    env: { CORVANE_DATA_FOLDER: userDataPath(), CORVANE_CHANNEL: 'release' },
  }
}

function readAnswer({ content, isError }: Awaited<ReturnType<Client['callTool']>>): ToolAnswer {
  const texts = content.flatMap((block) => (block.type === 'text' ? [block.text] : []))
  return {
    text: texts.join('\n'),
    facts: parse(texts[0]),
    pictures: content.filter((block) => block.type === 'image'),
    refused: isError === true,
  }
}

function parse(text = ''): Record<string, unknown> {
  try {
    return JSON.parse(text)
  } catch {
    return {}
  }
}
