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

export interface AssistantOptions {
  /** How it is started; by default the sources. */
  script?: string
  /** Where the studio keeps its data. */
  userData?: string
  /** Assistants in use speak either the newest revision of the protocol or an older one. */
  revision?: 'newest' | 'older'
}

/** A client as assistants bring it, with the bridge script as they start it. */
export async function connectAssistant({
  script = 'src/mcp/corvane-mcp.ts',
  userData = userDataPath(),
  revision = 'newest',
}: AssistantOptions = {}): Promise<Assistant> {
  const client = new Client(
    { name: 'test-assistant', version: '1.0.0' },
    { versionNegotiation: { mode: revision === 'newest' ? 'auto' : 'legacy' } },
  )
  await client.connect(
    new StdioClientTransport({
      command: process.execPath,
      args: [script],
      env: { CORVANE_DATA_FOLDER: userData, CORVANE_CHANNEL: 'release' },
    }),
  )
  return {
    client,
    call: async (tool, input = {}) => readAnswer(await client.callTool({ name: tool, arguments: input })),
    close: () => client.close(),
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
