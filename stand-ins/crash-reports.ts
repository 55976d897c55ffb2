import { isRecord } from '#shared/records.ts'
import { startStandIn, type StandIn } from './stand-in.ts'

export interface CrashReportService extends StandIn {
  /** What the studio's environment must hold to report here. */
  environment: { LUNET_CRASH_REPORT_DSN: string }
  /** The reports as they arrived, without their envelopes. */
  events: () => Record<string, unknown>[]
}

const PUBLIC_KEY = '0123456789abcdef0123456789abcdef'

/** Takes crash reports: each an envelope of JSON lines whose items name their type first. */
export async function startCrashReportService(port = 0): Promise<CrashReportService> {
  const service = await startStandIn({ 'POST /api/1/envelope/': { body: { id: PUBLIC_KEY } } }, port)
  return {
    ...service,
    environment: { LUNET_CRASH_REPORT_DSN: service.origin.replace('://', `://${PUBLIC_KEY}@`) + '/1' },
    events: () =>
      service.requestsTo('POST /api/1/envelope/').flatMap(({ body }) => {
        const lines = Buffer.from(body).toString('utf8').split('\n').filter(Boolean)
        const [, item, event] = lines.map((line): unknown => JSON.parse(line))
        return isRecord(item) && item['type'] === 'event' && isRecord(event) ? [event] : []
      }),
  }
}
