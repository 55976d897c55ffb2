/*
 * Checks that adminApiOrigin takes the first variable that holds more than blanks, and strips the
 * spaces around it and the slashes behind it, two as well as one.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { adminApiOrigin } from '#main/core/origins.ts'

test("the maker's service is reached where the first variable that says something points", () => {
  const cases: [first: string, second: string, origin: string][] = [
    ['http://studio.test:3000//', 'https://other.test', 'http://studio.test:3000'],
    ['  ', ' https://other.test/ ', 'https://other.test'],
  ]
  for (const [first, second, origin] of cases) {
    process.env['VELLUMTIDE_ADMIN_API_ORIGIN'] = first
    process.env['VELLUMTIDE_ADMIN_MODELS_ORIGIN'] = second
    assert.equal(adminApiOrigin(), origin)
  }
})
