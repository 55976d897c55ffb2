/*
 * Turns a stored character into a pack and a pack back into a character. An export collects the
 * media of the record, drops references whose files are missing and zips the rest with a manifest.
 * An import gives importPack two steps: `read` checks the manifest, the snapshot and the files
 * without storing anything, and `insert` stores the character under the file names that it got
 * here. Both directions take the needed names from characterFileNames, so what is packed and what
 * is demanded on arrival follow one rule.
 */
import { randomUUID } from 'node:crypto'
import { CHARACTER_NOT_FOUND, characterStore } from '#main/characters/character-store.ts'
import { isMediaFileName } from '#main/media/media-names.ts'
import {
  emptyCharacterFields,
  mergeCharacterFields,
  normalizeCharacterDraft,
} from '#shared/characters/character-rules.ts'
import {
  type Character,
  CHARACTER_SHEET_PREFIXES,
  type CharacterDraft,
  type CharacterVersion,
  isCharacterInWork,
} from '#shared/characters/characters.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { isRecord, textOrEmpty, textStart } from '#shared/records.ts'
import { slugify } from '#shared/slugify.ts'
import { readPackArchive, zipPack } from './pack-archive.ts'
import { importPack } from './pack-import.ts'
import {
  type PackBuildResult,
  type PackImportResult,
  type PackManifest,
  readPackManifest,
  requireFirstVersion,
  requirePackFiles,
} from './pack-manifest.ts'
import {
  collectPackMedia,
  isSafeMediaName,
  mediaKey,
  validatePackFiles,
  validatePackMedia,
} from './pack-media.ts'
import { packFailure } from './unfit-post.ts'

/**
 * Compared exactly on import: with another value here, packs that carry this one would be refused.
 */
const CHARACTER_PACK_FORMAT = 'corvane.character-pack'
/** Two sheets, two portraits and five photos of outfits. */
const MAX_FILES = 9
/**
 * Applied on import, after each run of white space has become one space: 'tall', two line breaks
 * and 'hero' arrive as 'tall hero'.
 */
const SUMMARY_MAX = 100
/**
 * Unlike the summary, an instruction keeps its white space and is only cut.
 */
const INSTRUCTION_MAX = 2000
const NO_CHARACTER = failureSentence('errors.pack.noCharacter')

/** A character as it travels: its version in use, without the earlier ones. */
interface CharacterSnapshot {
  /**
   * Its fields are those of `current`, on export as on import, so the draft and the version agree.
   */
  input: CharacterDraft
  current: CharacterVersion
}

export async function buildCharacterPack(id: string, appVersion: string): Promise<PackBuildResult> {
  // What is thrown in here comes back as the answer of packFailure, so callers look at `ok`.
  try {
    const character = characterStore().get(id)
    if (!character) throw new Error(CHARACTER_NOT_FOUND)
    const { name, input, current } = character
    if (!current || isCharacterInWork(character)) {
      throw failure('errors.pack.characterUnfinished')
    }
    // The order of the spread matters: the name of the record and the fields of the version
    // replace what the draft holds.
    const snapshot = { input: { ...input, name, fields: current.fields }, current }
    const { files, payload, missing } = await collectPackMedia(characterFileNames(snapshot))
    // characterFileNames leaves these references out, so collectPackMedia can't report them. Added
    // here, they reach the user through missingFiles.
    for (const reference of referenceNames(input)) if (!isMediaFileName(reference)) missing.add(reference)
    // An import demands both sheets, so a missing one ends the export. A missing reference only
    // drops out of the pack.
    if (missing.has(current.faceFileName) || missing.has(current.bodyFileName)) {
      throw failure('errors.pack.characterSheetGone')
    }
    const manifest: PackManifest & { character: CharacterSnapshot } = {
      format: CHARACTER_PACK_FORMAT,
      version: 1,
      appVersion,
      exportedAt: Date.now(),
      character: withReferences(snapshot, (reference) => !missing.has(mediaKey(reference))),
      files,
    }
    return {
      ok: true,
      data: zipPack(manifest, payload),
      fileName: `${slugify(name, 'character')}-character.zip`,
      missingFiles: [...missing],
    }
  } catch (error) {
    return packFailure(error, 'Could not build the character pack.')
  }
}

export function importCharacterPack(archive: Buffer): Promise<PackImportResult<{ character: Character }>> {
  return importPack({
    read: async () => {
      const entries = await readPackArchive(archive)
      const manifest = readPackManifest(entries, { format: CHARACTER_PACK_FORMAT, kind: 'character' })
      requireFirstVersion(manifest)
      const snapshot = readSnapshot(manifest['character'])
      // Strict: each listed file needs its size and digest, and a list of ten is refused.
      const files = validatePackFiles(manifest['files'], entries, MAX_FILES, true)
      await validatePackMedia(files)
      // Taken from the snapshot as readSnapshot has tidied it. A file that the pack lists but the
      // snapshot doesn't name is checked, yet never written.
      const names = characterFileNames(snapshot)
      requirePackFiles(names, files)
      return { snapshot, files, names }
    },
    insert: ({ snapshot: { input, current } }, newName) => {
      // The plan knows files by their mediaKey, so the lookup has to use it too. A name that the
      // plan doesn't hold stays as it is.
      const rename = (name: string) => newName(mediaKey(name)) ?? name
      return {
        character: characterStore().insertImported(
          {
            ...input,
            faceReferences: input.faceReferences.map(rename),
            itemReferences: input.itemReferences.map((item) => ({
              ...item,
              fileName: rename(item.fileName),
            })),
          },
          {
            ...current,
            faceFileName: rename(current.faceFileName),
            bodyFileName: rename(current.bodyFileName),
          },
        ),
      }
    },
    fallbackError: 'Could not import the character pack.',
    prefixes: ['character-face', 'character-body', 'ref'],
  })
}

/** The character to insert. Throws when the pack holds none. */
export function readSnapshot(value: unknown): CharacterSnapshot {
  // Only `current` has to be a record. Whatever stands in `input` goes on to
  // normalizeCharacterDraft.
  if (!isRecord(value) || !isRecord(value['current'])) throw new Error(NO_CHARACTER)
  const { current } = value
  // A sheet needs a plain file name that begins with the prefix of its kind. A face sheet named as
  // the body, or one with a folder before its name, refuses the whole pack.
  const sheet = (key: 'faceFileName' | 'bodyFileName', prefix: string) => {
    const name = textOrEmpty(current[key])
    if (!isSafeMediaName(name) || !name.startsWith(prefix)) throw new Error(NO_CHARACTER)
    return name
  }
  const faceFileName = sheet('faceFileName', CHARACTER_SHEET_PREFIXES.face)
  const bodyFileName = sheet('bodyFileName', CHARACTER_SHEET_PREFIXES.body)
  const fields = mergeCharacterFields(emptyCharacterFields(), current['fields'])
  // Only the keys written out here get into the version. It gets its own id and time, so a pack
  // imported twice gives two versions with different ids.
  return {
    input: { ...normalizeCharacterDraft(withoutStrangeFiles(value['input'])), fields },
    current: {
      id: randomUUID(),
      createdAt: Date.now(),
      fields,
      summary: textStart(textOrEmpty(current['summary']).replaceAll(/\s+/g, ' ').trim(), SUMMARY_MAX),
      faceFileName,
      bodyFileName,
      modelId: textOrEmpty(current['modelId']),
      instruction: textStart(textOrEmpty(current['instruction']), INSTRUCTION_MAX),
    },
  }
}

/** A reference that no pack can carry could mean another file of that name here. The others still arrive. */
function withoutStrangeFiles(input: unknown): unknown {
  if (!isRecord(input)) return input
  // Drops a name only if it is a plain file name that isMediaFileName refuses. Empty names and
  // those with a slash pass, and are left to normalizeCharacterDraft.
  const keeps = (name: unknown) => !isSafeMediaName(textOrEmpty(name)) || isMediaFileName(name)
  const { faceReferences: faces, itemReferences: items } = input
  return {
    ...input,
    faceReferences: Array.isArray(faces) ? faces.filter(keeps) : faces,
    itemReferences: Array.isArray(items)
      ? items.filter((item) => !isRecord(item) || keeps(item['fileName']))
      : items,
  }
}

/**
 * Filters into a copy, so the lists of the stored character stay whole. The sheets aren't asked
 * about, as the export has stopped by now if one is missing.
 */
function withReferences(
  { input, current }: CharacterSnapshot,
  keeps: (name: string) => boolean,
): CharacterSnapshot {
  return {
    input: {
      ...input,
      faceReferences: input.faceReferences.filter(keeps),
      itemReferences: input.itemReferences.filter(({ fileName }) => keeps(fileName)),
    },
    current,
  }
}

function referenceNames({ faceReferences, itemReferences }: CharacterDraft): string[] {
  return [...faceReferences, ...itemReferences.map(({ fileName }) => fileName)]
}

/**
 * Sheets come first, and without a current version only references remain. Duplicates go after
 * mediaKey has trimmed the names: a face 'a.png' and a body ' a.png' give one 'a.png'.
 */
export function characterFileNames({ input, current }: Pick<Character, 'input' | 'current'>): string[] {
  const sheets = current ? [current.faceFileName, current.bodyFileName] : []
  const names = [...sheets, ...referenceNames(input).filter(isMediaFileName)]
  return [...new Set(names.map(mediaKey))].filter(Boolean)
}
