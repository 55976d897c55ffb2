/**
 * Every sentence in which the studio tells people of a failure, under the key of its translation. What fails throws
 * `failure('errors.folderUnreachable', { folder })`; records keep the sentence, assistants read it, and the window finds
 * key and values again by this table (`recogniseFailure`) to say it in the user's language.
 *
 * A new sentence needs a line here and one in the Polish catalogue. The English catalogue takes it from here, unless
 * its own file words it differently for the window. Where a sentence is reworded, the old one stays behind the new one,
 * because records still hold it.
 */
const FAILURES = {
  'errors.missing.brand': 'Brand not found.',
  'errors.missing.style': 'Style not found.',
  'errors.missing.character': 'Character not found.',
  'errors.missing.image': 'Source image not found.',
  'errors.missing.orchestration': 'Orchestration not found.',
  'errors.missing.recipe': 'Recipe not found.',

  'errors.disk.full': 'There is no space left on the disk. Make some room, then try again.',
  'errors.disk.readOnly': 'The disk is read-only: nothing can be saved on it.',
  'errors.disk.forbidden': 'There is no permission to write or read in that place.',
  'errors.disk.failing':
    'The disk could not be read or written. Check that it is connected and has free space.',
  'errors.folderUnreachable': 'The folder {folder} could not be reached.',
  'settings.general.outputFolder.isCurrent': 'That is already the current folder.',
  'settings.general.outputFolder.notOrdinary': 'Choose an ordinary folder for your images.',

  'errors.pack.unreadable': 'That file is not a readable zip archive.',
  'errors.pack.newer': 'This pack was made by a newer version of the app.',
  'errors.pack.notBrand': ['Not a brand pack.', 'Not a brand pack (no manifest.json).'],
  'errors.pack.notStyle': ['Not a style pack.', 'Not a style pack (no manifest.json).'],
  'errors.pack.notCharacter': ['Not a character pack.', 'Not a character pack (no manifest.json).'],
  'errors.pack.notPosts': ['Not a post pack.', 'Not a post pack (no manifest.json).'],

  // On a canvas.
  'errors.noSettingsConnected': 'No settings connected (link a Prompt settings node)',
  'errors.generationsPaused': 'Generations paused.',
  'errors.noJobId': 'No job id returned.',
  'errors.generationFailed': 'Generation failed',
  'errors.wiredPictureFailed':
    'A connected image could not be made or uploaded, so nothing was ordered. Run again to go on without it.',
  'characterNode.oneCharacter': 'You can attach only one character to a prompt.',
  'characterNode.notReady': "This character isn't ready yet.",
  'styleNode.oneStyle': 'You can attach only one style to a prompt.',
  'styleNode.notReady': "This style isn't ready yet.",
  'orchestrate.globals.oneBrand': 'Choose one brand for this prompt to keep its visual direction consistent.',
} as const satisfies Record<string, string | readonly string[]>

export type FailureKey = keyof typeof FAILURES

type Sentence<Key extends FailureKey> = (typeof FAILURES)[Key] extends readonly [infer First, ...unknown[]]
  ? First
  : (typeof FAILURES)[Key]
type Placeholder<Text> = Text extends `${string}{${infer Name}}${infer Rest}`
  ? Name | Placeholder<Rest>
  : never
type Values<Key extends FailureKey> = [Placeholder<Sentence<Key>>] extends [never]
  ? []
  : [values: Record<Placeholder<Sentence<Key>>, string | number>]

/** The error to throw where the cause is known. */
export function failure<Key extends FailureKey>(key: Key, ...values: Values<Key>): Error {
  return new Error(failureSentence(key, ...values))
}

/** The sentence alone, for answers and records. */
export function failureSentence<Key extends FailureKey>(key: Key, ...[values]: Values<Key>): string {
  const given: Record<string, string | number> = values ?? {}
  return piecesOf(wordingsOf(key)[0]!)
    .map((piece, index) => (index % 2 === 0 ? piece : given[piece]))
    .join('')
}

/** What `failure` was called with, read from its sentence; null for words that aren't the studio's own. */
export function recogniseFailure(
  sentence: string,
): { key: FailureKey; values: Record<string, string> } | null {
  recognisers ??= makeRecognisers()
  const key = recognisers.whole.get(sentence)
  if (key) return { key, values: {} }
  for (const { key: candidate, pieces } of recognisers.withValues) {
    const values = valuesBetween(pieces, sentence)
    if (values) return { key: candidate, values }
  }
  return null
}

/** The sentences as the English catalogue takes them. */
export function failureCatalogue(): Record<FailureKey, string> {
  return Object.fromEntries(failureKeys().map((key) => [key, wordingsOf(key)[0]])) as Record<
    FailureKey,
    string
  >
}

interface Recognisers {
  whole: Map<string, FailureKey>
  /** The wordiest first: a sentence can fit a general one too. */
  withValues: { key: FailureKey; pieces: string[] }[]
}

let recognisers: Recognisers | undefined

function makeRecognisers(): Recognisers {
  const all = failureKeys().flatMap((key) =>
    wordingsOf(key).map((wording) => ({ key, wording, pieces: piecesOf(wording) })),
  )
  const fixedLength = (pieces: string[]) => pieces.filter((_piece, index) => index % 2 === 0).join('').length
  return {
    whole: new Map(all.filter(({ pieces }) => pieces.length === 1).map(({ wording, key }) => [wording, key])),
    withValues: all
      .filter(({ pieces }) => pieces.length > 1)
      .toSorted((one, other) => fixedLength(other.pieces) - fixedLength(one.pieces)),
  }
}

/**
 * Each value ends where the next piece of the sentence first begins, the last one where the sentence's end does. So a
 * value may hold anything, and even a long text is read only once.
 */
function valuesBetween(pieces: string[], sentence: string): Record<string, string> | null {
  const [start = '', ...rest] = pieces
  const end = sentence.length - rest.at(-1)!.length
  if (!sentence.startsWith(start) || !sentence.endsWith(rest.at(-1)!)) return null
  const values: Record<string, string> = {}
  let from = start.length
  for (let index = 0; index < rest.length; index += 2) {
    const [name = '', next = ''] = rest.slice(index)
    const to = index + 2 < rest.length ? sentence.indexOf(next, from) : end
    if (to < from || to > end) return null
    values[name] = sentence.slice(from, to)
    from = to + next.length
  }
  return values
}

/** Fixed texts and names of values in turn, beginning and ending with a text. */
function piecesOf(wording: string): string[] {
  return wording.split(/\{(\w+)\}/)
}

function wordingsOf(key: FailureKey): readonly string[] {
  const entry: string | readonly string[] = FAILURES[key]
  return typeof entry === 'string' ? [entry] : entry
}

function failureKeys(): FailureKey[] {
  return Object.keys(FAILURES) as FailureKey[]
}
