/*
 * Covers tags on media from both ends: naming the colours of a picture and filtering by tags.
 * Pixels are given a colour name, and the counts per name are cut down to the most frequent. On
 * the other side, parseMediaTagFilter turns unknown input into a filter of known tags or null, and
 * matchesMediaTagFilter holds that filter against a picture's tags.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  matchesMediaTagFilter,
  mediaColorForRgb,
  parseMediaTagFilter,
  topMediaColors,
  type MediaColor,
  type MediaTags,
} from '#shared/media/media-tags.ts'

test('a pixel gets the colour that people would name', () => {
  // Hue alone doesn't decide. Brown (120, 80, 40) and orange (240, 130, 20) both have a hue of 30
  // degrees and differ in brightness. Beige lies close to them but is far paler, and a very dark
  // red counts as black.
  const cases: [[number, number, number], MediaColor][] = [
    [[0, 0, 0], 'black'],
    [[30, 10, 10], 'black'],
    [[240, 240, 235], 'white'],
    [[128, 128, 128], 'gray'],
    [[220, 200, 170], 'beige'],
    [[120, 80, 40], 'brown'],
    [[200, 30, 30], 'red'],
    [[250, 200, 210], 'pink'],
    [[230, 30, 150], 'pink'],
    [[240, 130, 20], 'orange'],
    [[240, 220, 30], 'yellow'],
    [[40, 160, 60], 'green'],
    [[30, 170, 170], 'teal'],
    [[30, 60, 200], 'blue'],
    [[120, 40, 200], 'purple'],
  ]
  for (const [rgb, color] of cases) assert.equal(mediaColorForRgb(...rgb), color, String(rgb))
})

test('the three largest colours count, traces of others do not', () => {
  const counts: [MediaColor, number][] = [
    ['red', 6],
    ['blue', 40],
    ['gray', 5],
    ['green', 40],
    ['white', 9],
  ]
  // Blue and green tie at 40 and come out in the order of the Map. White, with 9, takes the third
  // place ahead of red with 6.
  assert.deepEqual(topMediaColors(new Map(counts)), ['blue', 'green', 'white'])
  assert.deepEqual(topMediaColors(new Map()), [])
})

test('a filter keeps known tags only, and none of them is no filter', () => {
  // Repeated and unknown colours go. The mode is case-sensitive, so ALL falls back to any.
  assert.deepEqual(parseMediaTagFilter({ colors: ['red', 'red', 'mauve'], colorMode: 'ALL' }), {
    colors: ['red'],
    colorMode: 'any',
    subjects: [],
    mediums: [],
  })
  // A plain string in place of a list isn't read as a single tag, and an unknown subject leaves
  // nothing to filter by.
  for (const empty of [null, 'red', [], {}, { colors: 'red', subjects: ['dragon'] }]) {
    assert.equal(parseMediaTagFilter(empty), null)
  }
})

test('every kind of tag in a filter has to match', () => {
  const tags: MediaTags = { colors: ['red', 'white'], subjects: ['food'], medium: 'photo' }
  // Only colours have an all mode; for subjects, one hit is enough, so man and food match a
  // picture of food. Tags that are null or absent fail a filter that asks for them.
  const cases: [object, MediaTags | undefined, boolean][] = [
    [{ colors: ['red', 'blue'] }, tags, true],
    [{ colors: ['red', 'blue'], colorMode: 'all' }, tags, false],
    [{ colors: ['red', 'white'], colorMode: 'all' }, tags, true],
    [{ colors: ['red'], subjects: ['man'] }, tags, false],
    [{ subjects: ['man', 'food'], mediums: ['photo'] }, tags, true],
    [{ subjects: ['food'] }, { ...tags, subjects: null }, false],
    [{ mediums: ['photo'] }, { ...tags, medium: null }, false],
    [{ colors: ['red'] }, undefined, false],
  ]
  for (const [filter, of, expected] of cases) {
    // The assertion of non-null holds because every filter above has at least one known tag.
    assert.equal(matchesMediaTagFilter(of, parseMediaTagFilter(filter)!), expected, JSON.stringify(filter))
  }
})
