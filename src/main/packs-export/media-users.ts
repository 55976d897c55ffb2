/*
 * Finds the brands, styles, characters and posts that use some of the given files. Each kind
 * brings its list of records and a function that names the files of one record, and usersOf
 * compares those with the files asked for. Except for brands, which add some names, these
 * functions are the ones shared with other code.
 */
import type { MediaUser } from '#bridge/media.ts'
import { listBrands } from '#main/brands/brand-store.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { listSocialCreations } from '#main/social/social-creations.ts'
import { listStyles } from '#main/styles/style-store.ts'
import { type Brand, inspirationMashup } from '#shared/brands/brands.ts'
import { socialTemplateFileNames } from '#shared/social/social-pictures.ts'
import { brandMediaNames } from './brand-pack.ts'
import { characterFileNames } from './character-transfer.ts'
import { styleFileNames } from './style-transfer.ts'

/** Who would miss one of the files: a record needs here what it takes along to another studio. */
export function listMediaUsers(fileNames: readonly unknown[]): MediaUser[] {
  // Names are compared exactly, and entries that aren't strings match nothing.
  const asked = new Set(fileNames)
  const usersOf = <Item extends { name: string }>(
    kind: MediaUser['kind'],
    items: readonly Item[],
    namesOf: (item: Item) => readonly string[],
  ): MediaUser[] =>
    items.flatMap((item) => {
      // A record that needs a, b and c, when b and d are asked for, is listed with b alone. One
      // without a match is left out.
      const needed = new Set(namesOf(item)).intersection(asked)
      return needed.size > 0 ? [{ kind, name: item.name, fileNames: [...needed] }] : []
    })
  return [
    ...usersOf('brand', listBrands(), brandFileNames),
    ...usersOf('style', listStyles(), styleFileNames),
    ...usersOf('character', characterStore().list(), characterFileNames),
    ...usersOf('post', listSocialCreations(), ({ layouts }) =>
      socialTemplateFileNames(Object.values(layouts)),
    ),
  ]
}

function brandFileNames(brand: Brand): string[] {
  // A picture that is being drawn again stands there once more should that fail.
  const moodImages = brand.moodImages?.flatMap((image) => [image, ...(image.earlier ? [image.earlier] : [])])
  // The copy of the brand lets brandMediaNames treat earlier pictures as ordinary mood images.
  return [...brandMediaNames({ ...brand, moodImages }), inspirationMashup(brand) ?? '']
}
