/*
 * Plays through a restart after the studio died with paid pictures already delivered, and checks
 * that none is paid for twice. Unfinished records go into the database, and their pictures are
 * left behind with details that name the owner. The migrations then run again, the take-up starts,
 * and retries are asked for while it is under way. The outcome is read from the stored records and
 * from the requests that were sent.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { retryCharacter } from '#main/characters/character-runs.ts'
import { characterSheet, type SheetKind } from '#main/characters/character-sheets.ts'
import { characterStore, migrateCharacters } from '#main/characters/character-store.ts'
import { takeUpPaidPictures } from '#main/generation/paid-pictures/take-up.ts'
import { retryStyle } from '#main/styles/style-builds.ts'
import { getStyle, insertStyle, migrateStyles } from '#main/styles/style-store.ts'
import type { CharacterPending } from '#shared/characters/characters.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { leavePicture } from '../../support/left-picture.ts'
import { until } from '../../support/until.ts'

const { openRouter, chats } = await openBrandStudio()
migrateCharacters()
migrateStyles()
const store = characterStore()

async function leaveCharacter(name: string, kind: SheetKind, reached: Partial<CharacterPending>) {
  const { id, input } = store.create({ name })
  store.updatePending(id, { fields: input.fields, ...reached }, kind)
  const details = { characterId: id, kind, recipeTitle: name, features: 'character' }
  await leavePicture(characterSheet.name, `character-${kind}-${name}`, details)
  return id
}

test('sheets that arrived when the studio was killed reach their characters and styles, and are not bought again', async () => {
  // Anna has her face sheet but still lacks a body sheet, while Ben already had his face, so the
  // body sheet completes him.
  const half = await leaveCharacter('Anna', 'face', {})
  const whole = await leaveCharacter('Ben', 'body', { faceFileName: 'character-face-Ben.png' })
  const { id: styleId } = insertStyle({ status: 'generating', sheetPrompt: 'Four quadrants' })
  const owner = { styleId, sheetPrompt: 'Four quadrants' }
  await leavePicture('style', 'style-dusk', { modelId: 'a/b', completion: {}, owner })

  migrateCharacters()
  migrateStyles()
  // Not awaited, so that the retries below meet a take-up that is still going on.
  void takeUpPaidPictures()
  // Asked for before the pictures are back.
  retryCharacter(half)
  retryStyle(styleId, 'en')
  await until(() => [half, whole].every((id) => store.get(id)?.status === 'done'))
  await until(() => getStyle(styleId)?.status === 'done')
  assert.equal(store.get(half)?.current?.faceFileName, 'character-face-Anna.png')
  assert.equal(store.get(whole)?.current?.bodyFileName, 'character-body-Ben.png')
  assert.equal(getStyle(styleId)?.sheetFileName, 'style-dusk.png')
  // The one image request is for Anna's missing body sheet; Ben and the style need none.
  assert.deepEqual([chats().length, openRouter.requestsTo('POST /api/v1/images').length], [0, 1])
})
