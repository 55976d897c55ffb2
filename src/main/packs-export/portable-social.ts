/*
 * Gives social posts the shape in which they travel inside a pack, and checks an unknown value
 * against that shape before it is used. The check reads custom formats and folders first and notes
 * their keys in one shared KnownKeys object, because posts may refer only to keys found there. A
 * fault ends the check by throwing, as an UnfitPost when one post is to blame. The remaining
 * functions work on a checked section: they list its media names, compare them with the files of
 * the pack, and rewrite pictures layout by layout.
 */
import type { PostInPack } from '#bridge/ipc-result.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { isRecord, textOrEmpty, textStart } from '#shared/records.ts'
import { SOCIAL_CUSTOM_FORMAT_LIMITS, SOCIAL_FORMATS } from '#shared/social/social-formats.ts'
import { sanitizeSocialLook, type SocialLook } from '#shared/social/social-look.ts'
import { renamePinnedPictures, socialTemplateFileNames } from '#shared/social/social-pictures.ts'
import { sanitizeSocialCreationLayout } from '#shared/social/social-posts.ts'
import { SOCIAL_POOL_MAX, type SocialTemplate } from '#shared/social/social-template.ts'
import { isSafeMediaName, type PackFiles } from './pack-media.ts'
import { UnfitPost } from './unfit-post.ts'

/** Posts as they travel. Folders and formats of the user are known by keys that mean something in the pack alone. */
export interface PortableSocial {
  posts: PortablePost[]
  folders: PortableFolder[]
  customFormats: PortableCustomFormat[]
}

export interface PortablePost {
  name: string
  /**
   * At least one entry, without repeats; each is a built-in format id or the key of a custom
   * format in the same pack.
   */
  formats: string[]
  /** By format. */
  layouts: Record<string, SocialTemplate>
  approved: boolean
  look: SocialLook | null
  /**
   * Null, or the key of an entry in the pack's folders; readPost refuses a key that no folder has.
   */
  folderKey: string | null
}

export interface PortableFolder {
  key: string
  name: string
}

export interface PortableCustomFormat {
  /**
   * May equal neither a built-in format id nor the key of another custom format in the pack, since
   * layouts are looked up by it.
   */
  key: string
  name: string
  width: number
  height: number
}

const MAX_POSTS = 1000
const MAX_FOLDERS = 1000
/**
 * Bounds three things: the custom formats of a pack, the formats of one post and the layouts of
 * one post.
 */
const MAX_FORMATS = 128
/** Fewer than a post can have. Every studio that takes in packs refuses one with more, so none may be written. */
const MAX_LAYERS = 15
const MAX_KEY_LENGTH = 128
const MAX_NAME_LENGTH = 1000

/** The posts of a pack, which may hold anything. The first thing that is wrong is thrown. */
export function validatePortableSocial(value: unknown): PortableSocial {
  // Anything but a record is read as an empty one. Its three lists are then undefined and isList
  // refuses them, so a missing list is an error and not an empty list.
  const given = isRecord(value) ? value : {}
  const [posts, folders, customFormats] = [given['posts'], given['folders'], given['customFormats']]
  if (!isList(posts, MAX_POSTS) || !isList(folders, MAX_FOLDERS) || !isList(customFormats, MAX_FORMATS)) {
    throw failure('errors.pack.social')
  }
  // Built-in formats are entered under their own ids, which is what makes readCustomFormat refuse
  // a custom key that would shadow one.
  const known: KnownKeys = { formats: new Map(SOCIAL_FORMATS.map(({ id }) => [id, id])), folders: new Set() }
  // The order of the properties matters, as they are evaluated from top to bottom: the first two
  // fill `known`, and readPost looks keys up in it. With posts first, those in folders or custom
  // formats would be refused.
  return {
    customFormats: customFormats.map((format) => readCustomFormat(format, known)),
    folders: folders.map((folder) => readFolder(folder, known)),
    posts: posts.map((post) => readPost(post, known)),
  }
}

/** What the posts of the section may refer to. */
interface KnownKeys {
  /** With what people know each by. */
  formats: Map<unknown, string>
  folders: Set<unknown>
}

function readCustomFormat(value: unknown, { formats }: KnownKeys): PortableCustomFormat {
  const { key, name, width, height } = isRecord(value) ? value : {}
  const { min, max, maxRatio, nameMax } = SOCIAL_CUSTOM_FORMAT_LIMITS
  // Number.isInteger is false for strings, NaN, infinities and fractions, so the size arithmetic
  // below works on whole numbers alone.
  const isWhole = (side: unknown): side is number => Number.isInteger(side)
  if (
    !isName(key, MAX_KEY_LENGTH) ||
    formats.has(key) ||
    !isName(name, nameMax) ||
    !isWhole(width) ||
    !isWhole(height)
  ) {
    throw failure('errors.pack.format')
  }
  // Sorting the sides makes the limits independent of orientation: 500 by 2000 and 2000 by 500
  // both give shorter 500, longer 2000 and a ratio of 4.
  const [shorter, longer] = [Math.min(width, height), Math.max(width, height)]
  if (shorter < min || longer > max || longer / shorter > maxRatio) {
    throw failure('errors.pack.formatSize')
  }
  // Entered after the checks have passed. From here on a second format with this key is refused,
  // and complaints about a layout can show the name instead of the key.
  formats.set(key, name)
  return { key, name, width, height }
}

function readFolder(value: unknown, { folders }: KnownKeys): PortableFolder {
  const { key, name } = isRecord(value) ? value : {}
  if (!isName(key, MAX_KEY_LENGTH) || folders.has(key) || !isName(name, MAX_NAME_LENGTH)) {
    throw failure('errors.pack.folder')
  }
  // Makes the key available to posts and turns a later folder with the same key into an error.
  folders.add(key)
  return { key, name }
}

function readPost(value: unknown, known: KnownKeys): PortablePost {
  const { name, formats, layouts, approved, look: givenLook, folderKey } = isRecord(value) ? value : {}
  // Sanitized before the checks because the result is part of them: null for anything other than a
  // given null means the look was unusable, and the post is refused instead of losing its look
  // silently.
  const look = sanitizeSocialLook(givenLook)
  if (
    typeof name !== 'string' ||
    name.length > MAX_NAME_LENGTH ||
    !isFormatList(formats, known) ||
    !isRecord(layouts) ||
    Object.keys(layouts).length > MAX_FORMATS ||
    typeof approved !== 'boolean' ||
    (look === null && givenLook !== null) ||
    !(folderKey === null || (typeof folderKey === 'string' && known.folders.has(folderKey)))
  ) {
    // The name itself may be what is wrong, so it is turned into text and cut to 1000 before it
    // goes into the error.
    throw new UnfitPost(failureSentence('errors.pack.post'), {
      name: textStart(textOrEmpty(name), MAX_NAME_LENGTH),
    })
  }
  const read = Object.entries(layouts).map(([format, layout]) => {
    const complaint = complaintAboutLayout(layout, format, known)
    if (complaint) {
      // People see the name of a custom format; a key that the pack doesn't know is shown as it
      // stands.
      const post = { name, format: known.formats.get(format) ?? format }
      throw new UnfitPost(complaint, { ...post, ...excessLayers(layout) })
    }
    return [format, sanitizeSocialCreationLayout(layout, format)] as const
  })
  // Built from the fields read above, so other properties of the incoming post are left behind.
  return { name, formats, layouts: Object.fromEntries(read), approved, look, folderKey }
}

/**
 * Refuses an empty list and repeats: for ['a', 'a'] the set has size 1 and the list length 2.
 */
function isFormatList(value: unknown, { formats }: KnownKeys): value is string[] {
  return (
    isList(value, MAX_FORMATS) &&
    value.length > 0 &&
    new Set(value).size === value.length &&
    value.every((format) => formats.has(format))
  )
}

/**
 * Returns the sentence to show, or null when the layout can be taken in. `key` is the one the
 * layout is stored under; a format named inside the layout must agree with it, and slots still
 * waiting for pictures are refused.
 */
function complaintAboutLayout(layout: unknown, key: string, { formats }: KnownKeys): string | null {
  const { layers, format, pendingSlots, pool } = isRecord(layout) ? layout : {}
  const isValid =
    formats.has(key) &&
    isList(layers, MAX_LAYERS) &&
    layers.every(isRecord) &&
    (format === undefined || format === key) &&
    (pendingSlots === undefined || isList(pendingSlots, 0)) &&
    (pool === undefined || (isList(pool, SOCIAL_POOL_MAX) && pool.every(isPoolEntry)))
  if (!isValid) return failureSentence('errors.pack.layout')
  // An image layer may come without a file name; any other value has to pass isSafeMediaName.
  const pinned = layers.filter(({ type }) => type === 'image').map(({ fileName }) => fileName)
  const isSafe = pinned.every((name) => name === undefined || isSafeMediaName(textOrEmpty(name)))
  return isSafe ? null : failureSentence('errors.pack.unsafeImage')
}

/** The one fault that a post of this studio can have, and that people can mend. */
function excessLayers(layout: unknown): Pick<PostInPack, 'layers'> {
  // Looks at the raw layout again, since the complaint may have been about something else. 18
  // layers give a count of 18 with a max of 15; 15 layers or no list add nothing to the error.
  const layers = isRecord(layout) ? layout['layers'] : null
  const count = Array.isArray(layers) ? layers.length : 0
  return count > MAX_LAYERS ? { layers: { count, max: MAX_LAYERS } } : {}
}

function isPoolEntry(name: unknown): boolean {
  return typeof name === 'string' && (name === '' || isSafeMediaName(name))
}

function isList(value: unknown, max: number): value is unknown[] {
  return Array.isArray(value) && value.length <= max
}

/**
 * Blank text fails, but the value isn't trimmed: surrounding spaces count towards the length and
 * stay in the result.
 */
function isName(value: unknown, max: number): value is string {
  return typeof value === 'string' && value.trim() !== '' && value.length <= max
}

/** The media files that the posts need, once each. */
export function portableSocialFileNames({ posts }: PortableSocial): string[] {
  return [...new Set(posts.flatMap(({ layouts }) => socialTemplateFileNames(Object.values(layouts))))]
}

export function validatePortableSocialMedia(social: PortableSocial, files: PackFiles): void {
  // Stops at the first absent file, so the failure names one even when several are lacking.
  const missing = portableSocialFileNames(social).find((name) => !files.has(name))
  if (missing) throw failure('errors.pack.lacks', { names: missing })
}

/** A picture without a new name is gone. Those behind it in the pool keep their places. */
export function remapPortableSocial(
  social: PortableSocial,
  newName: (name: string) => string | undefined,
): PortableSocial {
  // Pinned pictures and the pool are renamed separately. The pool is mapped, not filtered: if 'b'
  // of ['a', 'b', 'c'] has no new name, its entry is emptied and 'c' stays third. A layout without
  // a pool doesn't gain one.
  const rename = (layout: SocialTemplate): SocialTemplate => ({
    ...renamePinnedPictures(layout, newName),
    ...(layout.pool && { pool: layout.pool.map((name) => (name && newName(name)) || '') }),
  })
  return { ...social, posts: social.posts.map((post) => changeLayouts(post, rename)) }
}

/**
 * Works for stored posts as well as portable ones: the other fields are carried over, the format
 * keys stay, and the given post isn't changed.
 */
export function changeLayouts<Post extends Pick<PortablePost, 'layouts'>>(
  post: Post,
  change: (layout: SocialTemplate) => SocialTemplate,
): Post {
  const layouts = Object.entries(post.layouts).map(([format, layout]) => [format, change(layout)] as const)
  return { ...post, layouts: Object.fromEntries(layouts) }
}
