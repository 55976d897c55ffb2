/*
 * Tests the single requests to the maker's service: messages, feedback, call requests and version
 * lists. Feedback is signed with a secret from the environment, while the other requests also work
 * without one. The environment is shared by all tests and changed along the way, so their order
 * matters: the feedback test removes the secret, and the last test sets one again and removes the
 * service address.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import {
  fetchAppVersions,
  fetchLatestAdminMessage,
  requestOnboardingCall,
  sendFeedback,
} from '#main/core/maker/admin-requests.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { startAdminService } from '#stand-ins/admin.ts'
import { openTestStudio } from '../../../support/studio.ts'

const studio = openTestStudio('1.2.3')
const service = await startAdminService()
Object.assign(process.env, service.environment)
after(async () => {
  studio.close()
  await service.close()
})
migrateAppSettings()

test('the latest message comes under the same client id each time; an empty one is none', async () => {
  assert.match((await fetchLatestAdminMessage())?.content ?? '', /Welcome to Lunet/)
  // A message of blanks only is treated as no message.
  service.answerOnce('GET /api/messages/latest', { body: { success: true, message: { content: ' ' } } })
  assert.equal(await fetchLatestAdminMessage(), null)
  const clients = service.requestsTo('GET /api/messages/latest').map(({ headers }) => headers['x-client-id'])
  assert.match(clients[0] ?? '', /^[0-9a-f-]{36}$/)
  // The id is kept between calls, so both requests come from the same client.
  assert.equal(clients[0], clients[1])

  // The status decides before the body is parsed, so an HTML error page still gives the message
  // with the 503.
  service.answerOnce('GET /api/messages/latest', { status: 503, body: '<html>' })
  await assert.rejects(fetchLatestAdminMessage(), { message: 'Messages request failed (503).' })
})

test('feedback arrives signed and cut to its limit, and blank feedback never leaves', async () => {
  await sendFeedback(`  ${'a'.repeat(2500)}`)
  const [request] = service.requestsTo('POST /api/device/ideas')
  // Trimming comes before the cut: of two blanks and 2,500 letters, 2,000 letters remain, not
  // 1,998.
  assert.partialDeepStrictEqual(request?.json, { content: 'a'.repeat(2000) })
  await assert.rejects(sendFeedback('   '), { message: 'Feedback is empty.' })
  // The count is still one, so blank feedback was refused before any request.
  assert.equal(service.requestsTo('POST /api/device/ideas').length, 1)

  // A signature made with a different secret is refused by the service itself, hence the 401.
  // Without any secret the call below fails before it could be signed.
  process.env['VELLUMTIDE_HEARTBEAT_SECRET'] = 'another secret'
  await assert.rejects(sendFeedback('hello'), { message: 'Feedback request failed (401).' })
  delete process.env['VELLUMTIDE_HEARTBEAT_SECRET']
  await assert.rejects(sendFeedback('hello'), { message: 'This build cannot send signed requests.' })
})

test('a call request names what is asked for', async () => {
  await requestOnboardingCall(' ada@example.com ', 'onboarding')
  // The address is trimmed, and the place the request was made from becomes part of the source.
  assert.deepEqual(service.requestsTo('POST /api/signups')[0]?.json, {
    email: 'ada@example.com',
    offer: 'CONSULTATION',
    groupSize: 'SOLO',
    source: 'app/onboarding',
  })
  // The malformed address is sent as it is, and the refusal comes from the service as a 400.
  await assert.rejects(requestOnboardingCall('not an address', 'onboarding'), {
    message: 'Request failed (400).',
  })
})

test('versions without a number are left out', async () => {
  const versions = [
    { id: 2, version: ' ' },
    { id: 1, version: '0.9.0' },
  ]
  service.answerOnce('GET /api/app-versions', { body: { success: true, versions } })
  // The entry with a blank version is dropped although its id is higher, and a missing changelog
  // becomes null.
  assert.deepEqual(
    (await fetchAppVersions()).map((entry) => [entry.id, entry.version, entry.changelog]),
    [[1, '0.9.0', null]],
  )
  assert.equal((await fetchAppVersions(2)).length, 2)
})

test("without the maker's service nothing is asked for and nothing can be sent", async () => {
  delete process.env['VELLUMTIDE_ADMIN_API_ORIGIN']
  // With a secret present, sending can fail only for want of a service, which is the reason the
  // test looks for.
  process.env['VELLUMTIDE_HEARTBEAT_SECRET'] = 'secret'
  const asked = service.requests.length
  assert.equal(await fetchLatestAdminMessage(), null)
  assert.deepEqual(await fetchAppVersions(), [])
  await assert.rejects(sendFeedback('hello'), /knows no service of its maker/)
  assert.equal(service.requests.length, asked)
})
