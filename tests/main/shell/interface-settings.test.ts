/*
 * Checks which settings the interface may touch and which values each of them takes. Every
 * accepted value is read back, so a write that reports success without storing anything would
 * show.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { readRendererSetting, writeRendererSetting } from '#main/shell/interface-settings.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
migrateAppSettings()

test('the interface reads and writes its own settings, each with the values that it takes', () => {
  // A null error means that the value is accepted. The time 9999999999999999 is a number but lies
  // beyond the last date that JavaScript can hold, 8,640,000,000,000,000 ms. A key that is not a
  // string gets the same answer as a forbidden one.
  const cases: [key: unknown, value: unknown, error: string | null][] = [
    ['sidebar.collapsed', '1', null],
    ['sidebar.collapsed', 'true', 'Invalid setting value.'],
    ['gdrive.folderLayout', 'brand', null],
    ['gdrive.folderLayout', 'grid', 'Invalid setting value.'],
    ['terms.acceptedAt', String(Date.now()), null],
    ['terms.acceptedAt', '', 'Invalid setting value.'],
    ['terms.acceptedAt', '9999999999999999', 'Invalid setting value.'],
    ['messages.dismissedId', '', null],
    ['messages.dismissedId', 'x'.repeat(201), 'Invalid setting value.'],
    ['media_directory', '/', 'Setting is not available to the interface.'],
    ['telemetry.consent', 'granted', 'Setting is not available to the interface.'],
    [7, '1', 'Setting is not available to the interface.'],
  ]
  for (const [key, value, error] of cases) {
    assert.deepEqual(writeRendererSetting(key, value), error ? { ok: false, error } : { ok: true })
    if (!error) assert.deepEqual(readRendererSetting(key), { ok: true, value })
  }
  // A permitted setting that was never written reads as null with ok, unlike a forbidden one,
  // which is refused.
  assert.deepEqual(readRendererSetting('terms.acceptedVersion'), { ok: true, value: null })
  assert.equal(readRendererSetting('media_directory').ok, false)
})
