import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { answering, answeringBody, Refusal, str3 } from './answers.ts'

const TELEMETRY_MCP_TOOL_NAME = /^[a-z0-9_]{1,64}$/

/** Lets the bridge script see that the studio is there, and the studio that an assistant is. */
export const routeHealth = answering(() => ({}))

export const routeTelemetryTool = answeringBody((body) => {
  const name = str3(body, 'name')
  if (!TELEMETRY_MCP_TOOL_NAME.test(name)) throw new Refusal(400, 'Unknown tool.')
  trackTelemetry('mcp', { kind: name })
  return {}
})
