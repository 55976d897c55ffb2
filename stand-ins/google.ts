import { CLIENT, createAccounts, type Consent, type GoogleAccounts } from './google/accounts.ts'
import { createDrive, type GoogleDrive } from './google/drive.ts'
import { folderPage, page } from './google/pages.ts'
import { JONAS, MIRA } from './google/records.ts'
import { isRouteOf, startStandIn, type Answer, type ReceivedRequest, type StandIn } from './stand-in.ts'

export type { Consent } from './google/accounts.ts'
export { driveRefusal } from './google/drive.ts'
export { FOLDER_TYPE, JONAS, MIRA, type DriveFile } from './google/records.ts'

const ORIGIN_VARIABLES = [
  'LUNET_GOOGLE_SIGN_IN_ORIGIN',
  'LUNET_GOOGLE_TOKEN_ORIGIN',
  'LUNET_GOOGLE_API_ORIGIN',
  'LUNET_GOOGLE_DRIVE_ORIGIN',
] as const

export interface GoogleService extends StandIn, Pick<GoogleAccounts, 'endAccess' | 'setTokenLife'> {
  /** What the studio's environment must hold to talk to this service. */
  environment: Record<string, string>
  drive: Omit<GoogleDrive, 'routes'>
  /**
   * What a request does and is answered when nothing goes wrong. With it a script can take a file and lose the answer:
   * `answerOnce(route, (request) => { serve(request); return { hangUp: true } })`.
   */
  serve: (request: ReceivedRequest) => Answer
}

/** Sign-in and Drive: a consent page for the user's browser, tokens, and a drive that keeps what it gets. */
export async function startGoogle(port = 0): Promise<GoogleService> {
  let origin = ''
  const accounts = createAccounts([MIRA, JONAS])
  const { routes: driveRoutes, ...drive } = createDrive(accounts, () => origin)
  const lastPart = ({ path }: ReceivedRequest) => path.split('/').at(-1) ?? ''
  const routes: Record<string, (request: ReceivedRequest) => Answer> = {
    ...accounts.routes,
    ...driveRoutes,
    'GET /drive/folders/*': (request) => folderPage(drive.files, lastPart(request)),
    'GET /drive/content/*': (request) => {
      const file = drive.files.get(lastPart(request))
      return file ? { headers: { 'content-type': file.mimeType }, body: file.content } : { status: 404 }
    },
    'GET /drive/trash/*': (request) => {
      const file = drive.files.get(lastPart(request))
      if (file) file.trashed = true
      return page('Thrown away', '')
    },
    'GET /permissions/end/*': (request) => {
      const account = [MIRA, JONAS].find(({ sub }) => sub === lastPart(request))
      if (account) accounts.endAccess(account)
      return page('Lunet has no access any more', '')
    },
  }
  const service = await startStandIn(routes, port)
  origin = service.origin
  return {
    ...service,
    environment: {
      LUNET_GOOGLE_CLIENT_ID: CLIENT.id,
      LUNET_GOOGLE_CLIENT_SECRET: CLIENT.secret,
      ...Object.fromEntries(ORIGIN_VARIABLES.map((variable) => [variable, origin])),
    },
    drive,
    endAccess: accounts.endAccess,
    setTokenLife: accounts.setTokenLife,
    serve: (request) => {
      const route = Object.keys(routes).findLast((candidate) => isRouteOf(candidate, request))
      return route && routes[route] ? routes[route](request) : { status: 404 }
    },
  }
}

/**
 * What the person's browser does with a consent page that was opened: it sends their choice and follows the way back to
 * the studio. Answers the page on which it ends.
 */
export function answerConsent(address: string, consent: Consent = {}): Promise<Response> {
  const { account = MIRA, refuse = false, withoutDrive = false } = consent
  const choice = new URL(address)
  choice.pathname = '/consent'
  choice.searchParams.set('account', account.sub)
  if (refuse) choice.searchParams.set('refuse', '1')
  if (!withoutDrive) choice.searchParams.set('drive', 'on')
  return fetch(choice)
}
