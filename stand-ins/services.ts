import { type AdminService, startAdminService } from './admin.ts'
import { startCrashReportService } from './crash-reports.ts'
import { startFontService } from './fonts.ts'
import { startGoogle, type GoogleService } from './google.ts'
import { startModelHub } from './model-hub.ts'
import { type OpenRouterService, startOpenRouter } from './openrouter.ts'

export interface OutsideServices {
  admin: AdminService
  openRouter: OpenRouterService
  google: GoogleService
  /** What the studio's environment must hold to talk to all of them. */
  environment: Record<string, string>
  close: () => Promise<void>
}

/** Everything that the studio talks to outside, for the demo and for tests of the whole studio. */
export async function startServices(options: { paceMs?: number } = {}): Promise<OutsideServices> {
  const [admin, openRouter, google, fonts, crashReports, modelHub] = await Promise.all([
    startAdminService(),
    startOpenRouter(options),
    startGoogle(),
    startFontService(),
    startCrashReportService(),
    startModelHub(),
  ])
  return {
    admin,
    openRouter,
    google,
    environment: {
      ...admin.environment,
      ...openRouter.environment,
      ...google.environment,
      ...fonts.environment,
      ...crashReports.environment,
      LUNET_LOCAL_MODELS: modelHub.setting,
    },
    close: async () => {
      await Promise.all(
        [admin, openRouter, google, fonts, crashReports, modelHub].map((service) => service.close()),
      )
    },
  }
}
