import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, afterEach, test } from 'node:test'
import { userDataPath } from '#desktop/app.ts'
import { setOnlineCheck } from '#desktop/network.ts'
import { setOpener } from '#desktop/shell.ts'
import { getAccountSummary, readRefreshToken } from '#main/drive/drive-account.ts'
import { connectDrive, disconnectDrive } from '#main/drive/drive-connection.ts'
import { DriveError } from '#main/drive/drive-error.ts'
import { getDriveStatus } from '#main/drive/drive-status.ts'
import { bumpAuthEpoch, clearAccessToken, forceRefresh, getAccessToken } from '#main/drive/google-tokens.ts'
import { startLoopbackServer } from '#main/drive/loopback-server.ts'
import { cancelConnect } from '#main/drive/account-changes.ts'
import { connectAccount } from '#main/drive/sign-in.ts'
import { MIRA, type Consent } from '#stand-ins/google.ts'
import { openDriveStudio, signIn } from '../../support/drive.ts'
import { until } from '../../support/until.ts'

const { google, close } = await openDriveStudio()
after(close)
afterEach(disconnectDrive)

test('after the sign-in the account has its folder, and its lasting token is stored only encrypted', async () => {
  const { answer, page } = await signIn()
  assert.ok(answer.ok, 'the sign-in')
  const [folder] = google.drive.files.values()
  assert.deepEqual(answer.status, {
    configured: true,
    state: 'connected',
    email: MIRA.email,
    folderName: 'Corvane',
    folderUrl: `${google.origin}/drive/folders/${folder?.id}`,
    counts: { pending: 0, uploading: 0, failed: 0, done: 0 },
  })
  assert.match(page, /<h1>All done<\/h1>/)
  const refreshToken = (await readRefreshToken()) ?? assert.fail('no token')
  // SQLite in WAL mode keeps fresh writes in the second file until a checkpoint, so a search of
  // the database file alone could miss a token in plain text.
  for (const file of ['vellumtide.db', 'vellumtide.db-wal']) {
    assert.ok(!readFileSync(join(userDataPath(), file)).includes(refreshToken))
  }
  assert.deepEqual(await connectDrive({}), {
    ok: false,
    error: 'already_connected',
    code: 'already_connected',
  })
})

const refusedSignIns: {
  title: string
  consent?: Consent
  prepare?: () => void
  code: string
  page: RegExp
  /** How many tokens Google is told to forget. */
  revoked?: number
}[] = [
  { title: 'people refuse', consent: { refuse: true }, code: 'consent_denied', page: /was not connected/ },
  {
    title: 'they leave the box for Drive empty',
    consent: { withoutDrive: true },
    code: 'drive_scope_missing',
    page: /Tick the box/,
    revoked: 1,
  },
  {
    title: 'Google gives no lasting token',
    prepare: () =>
      google.answerOnce('POST /token', (request) => {
        const { refresh_token: _, ...body } = google.serve(request).body as Record<string, unknown>
        return { body }
      }),
    code: 'token_exchange_failed',
    page: /was not connected/,
    revoked: 1,
  },
  {
    title: 'the network is gone by then',
    // The hang-up alone doesn't say whose fault it is; the online check is false as well, and the
    // code is 'network'. The 502 in the next case comes with a network and ends as
    // 'token_exchange_failed'.
    prepare: () => {
      setOnlineCheck(() => false)
      google.answerOnce('POST /token', { hangUp: true })
    },
    code: 'network',
    page: /was not connected/,
  },
  {
    title: 'a gateway answers in its place',
    prepare: () => google.answerOnce('POST /token', { status: 502, body: '<html>Bad gateway</html>' }),
    code: 'token_exchange_failed',
    page: /was not connected/,
  },
]

for (const { title, consent, prepare, code, page: expected, revoked = 0 } of refusedSignIns) {
  test(`no account is kept when ${title}, and the browser's tab says so`, async () => {
    google.requests.length = 0
    prepare?.()
    const { answer, page } = await signIn(consent)
    assert.deepEqual(answer, { ok: false, error: code, code })
    assert.match(page, expected)
    assert.equal(getAccountSummary(), null)
    // The online check is shared by the whole process, so it is turned back before the next case.
    setOnlineCheck(() => true)
    // The request to revoke may come after the answer to the sign-in, so the test waits for it.
    await until(() => google.requestsTo('POST /revoke').length === revoked)
  })
}

test('a sign-in that people cancel, or whose browser can’t be opened, ends at once', async () => {
  setOpener({ open: async () => {}, reveal: async () => {} })
  const waiting = connectDrive({})
  // The second attempt has to meet the first one while it waits for the browser; begun any
  // earlier, it might not find it in progress.
  await until(() => getDriveStatus().state === 'connecting')
  assert.deepEqual(await connectAccount({}), { ok: false, code: 'connect_in_progress' })
  cancelConnect()
  assert.deepEqual(await waiting, { ok: false, error: 'connect_cancelled', code: 'connect_cancelled' })

  setOpener({ open: () => Promise.reject(new Error('No browser')), reveal: async () => {} })
  assert.deepEqual(await connectAccount({}), { ok: false, code: 'no_browser' })
  assert.equal(getDriveStatus().state, 'disconnected')
})

test('only the way back from the consent page ends the wait for the browser', async () => {
  const server = await startLoopbackServer({ state: 's', successTitle: '', failureTitle: '<Not & yet>' })
  const ask = async (path: string, method = 'GET') => {
    const response = await fetch(server.redirectUri + path, { method })
    return [response.status, await response.text()] as const
  }
  // These three requests get 405, 404 and 400 and leave the wait open. The last has a code but the
  // wrong state, and its page shows the failure title with its special characters escaped.
  assert.deepEqual(await ask('/?state=s&code=1', 'POST'), [405, ''])
  assert.deepEqual(await ask('/favicon.ico'), [404, ''])
  const [status, page] = await ask('/?state=other&code=1')
  assert.equal(status, 400)
  assert.match(page, /&lt;Not &amp; yet&gt;/)

  // The tab isn't awaited yet: its page is held back until answerTab says how the sign-in went, so
  // waiting here would never end. The outcome comes first, and a second return with the right
  // state gets 410.
  const tab = ask('/?state=s&code=1')
  assert.deepEqual(await server.outcome, { ok: true, code: '1' })
  assert.equal((await ask('/?state=s&code=2'))[0], 410)
  server.answerTab(true, 'Connected')
  assert.match((await tab)[1], /Connected/)

  const impatient = await startLoopbackServer({
    state: 's',
    successTitle: '',
    failureTitle: '',
    timeLimitMs: 1,
  })
  assert.deepEqual(await impatient.outcome, { ok: false, code: 'connect_timeout' })
})

test('all who need a token share one refresh, and none that was begun for a former account is kept', async () => {
  await signIn()
  // The exchange of the code at sign-in uses the same route, so only bodies with a refresh_token
  // field are counted.
  const refreshes = () =>
    google.requestsTo('POST /token').filter(({ body }) => String(body).includes('refresh_token=')).length
  const before = refreshes()
  clearAccessToken()
  const [first, second] = await Promise.all([getAccessToken(), getAccessToken()])
  assert.equal(first, second)
  assert.equal(refreshes(), before + 1)
  // Two uploads were refused with the same token: the second finds the new one.
  const renewed = await forceRefresh(first)
  // The caller names the token that was refused. It is no longer the current one, so the current
  // one is returned without a request, and the total stays at two refreshes.
  assert.equal(await forceRefresh(first), renewed)
  assert.equal(refreshes(), before + 2)

  clearAccessToken()
  // This refresh is still under way when the epoch changes. The next caller must neither join it
  // nor reuse its result, so the two tokens differ.
  const former = getAccessToken()
  bumpAuthEpoch()
  assert.notEqual(await getAccessToken(), await former)
})

test('access that people took away at Google asks for a new sign-in', async () => {
  await signIn()
  google.endAccess(MIRA)
  await assert.rejects(
    forceRefresh(),
    (error) => error instanceof DriveError && error.cls === 'auth' && error.code === 'needs_reconnect',
  )
})
