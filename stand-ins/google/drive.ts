/*
 * Answers Drive requests from memory. The routes share the files, the open sessions, the reserved
 * ids and the limit of room, which live as long as the returned object. Every route but the one
 * for pieces first passes a check of the token, which hands the owner on to its handler. New
 * content arrives in one multipart request or piece by piece through a session, and both ways end
 * in the same creation step, which checks id, parents and room before it stores.
 */
import { randomBytes } from 'node:crypto'
import type { Answer, ReceivedRequest } from '../stand-in.ts'
import type { GoogleAccounts } from './accounts.ts'
import type { DriveFile, GoogleAccount } from './records.ts'

const MULTIPART_BYTES = 5 * 1024 ** 2
/** Every piece but the last is a multiple of it. */
const PIECE_STEP_BYTES = 256 * 1024
const LARGEST_DRIVE_BYTES = 15 * 1024 ** 3

/**
 * Owner, metadata and size are settled when the upload begins, because the pieces that follow
 * bring neither token nor metadata.
 */
interface Session {
  owner: GoogleAccount
  metadata: Metadata
  type: string
  size: number
  pieces: Uint8Array[]
}

interface Metadata {
  id?: string
  name?: string
  mimeType?: string
  parents?: string[]
  appProperties?: Record<string, string>
}

export interface GoogleDrive {
  routes: Record<string, (request: ReceivedRequest) => Answer>
  /** Everything that lies in the drives of all accounts, by its id. */
  files: Map<string, DriveFile>
  /** Uploads in pieces that have not ended. Without its session an upload has to begin anew. */
  sessions: Map<string, Session>
  /** What fits into each drive. */
  setRoom: (bytes: number) => void
}

/** In Google's form: `reason` is what programs go by. */
export function driveRefusal(status: number, reason: string, message = reason): Answer {
  return {
    status,
    body: { error: { code: status, message, errors: [{ domain: 'global', reason, message }] } },
  }
}

/** A drive that keeps what it gets. An application sees only what it has made there itself. */
export function createDrive(accounts: GoogleAccounts, origin: () => string): GoogleDrive {
  const files = new Map<string, DriveFile>()
  const sessions = new Map<string, Session>()
  // An id stays in here after its use; a second file with it is refused because the id is found
  // among the files.
  const reservedIds = new Set<string>()
  let room = LARGEST_DRIVE_BYTES

  /** A call on behalf of the account whose token it brings. */
  function authorised(work: (request: ReceivedRequest, owner: GoogleAccount) => Answer) {
    return (request: ReceivedRequest): Answer => {
      const holder = accounts.holderOf(request)
      if (!holder) return driveRefusal(401, 'authError', 'Invalid Credentials')
      const { sub, email, hasDrive } = holder
      if (!hasDrive) return driveRefusal(403, 'insufficientPermissions', 'Insufficient Permission')
      return work(request, { sub, email })
    }
  }

  function find(id: string, owner: GoogleAccount): DriveFile | undefined {
    // Compared by sub, since the token check builds a new owner object for each call. A file of
    // somebody else counts as missing, so callers answer 404 for it.
    const file = files.get(id)
    return file?.owner.sub === owner.sub ? file : undefined
  }

  /** What lies in a folder that was thrown away has been thrown away with it. */
  function isTrashed(file: DriveFile): boolean {
    // The recursion ends because a parent has to exist before its child is made, and no route here
    // changes parents later. Parents that are not among the files are passed over.
    return file.trashed || file.parents.some((id) => files.has(id) && isTrashed(files.get(id)!))
  }

  function describe(file: DriveFile): Answer {
    return { body: { id: file.id, name: file.name, trashed: isTrashed(file) } }
  }

  /** Why a new file can't be made so; null when it can. */
  function objection(owner: GoogleAccount, { id, parents = [] }: Metadata, size: number): Answer | null {
    if (id && files.has(id)) {
      return driveRefusal(409, 'fileIdInUse', 'A file already exists with the provided ID.')
    }
    if (id && !reservedIds.has(id)) return driveRefusal(400, 'invalid', 'The provided file ID is not usable.')
    const missing = parents.find((parent) => !find(parent, owner))
    if (missing) return notFound(missing)
    // Files that were thrown away count as well. With room for 100 bytes and 60 in use, 40 more
    // fit and 41 are refused.
    const used = [...files.values()]
      .filter((file) => file.owner.sub === owner.sub)
      .reduce((sum, { content }) => sum + content.length, 0)
    if (used + size <= room) return null
    return driveRefusal(403, 'storageQuotaExceeded', "The user's Drive storage quota has been exceeded.")
  }

  function create(owner: GoogleAccount, metadata: Metadata, type: string, content: Uint8Array): Answer {
    // A session has passed this check at its start, but another upload may since have taken the id
    // or filled the room. Here the real length counts, not the announced one.
    const refused = objection(owner, metadata, content.length)
    if (refused) return refused
    const file: DriveFile = {
      id: metadata.id ?? newId(),
      owner,
      name: metadata.name ?? 'Untitled',
      mimeType: metadata.mimeType ?? type,
      parents: metadata.parents ?? [],
      appProperties: metadata.appProperties ?? {},
      trashed: false,
      content,
    }
    files.set(file.id, file)
    return { body: { id: file.id } }
  }

  function upload(request: ReceivedRequest, owner: GoogleAccount): Answer {
    if (request.query.get('uploadType') === 'resumable') return beginSession(request, owner)
    const { metadata, type, content } = readMultipart(request)
    if (content.length > MULTIPART_BYTES) return driveRefusal(413, 'uploadTooLarge')
    return create(owner, metadata, type, content)
  }

  function beginSession({ headers, json }: ReceivedRequest, owner: GoogleAccount): Answer {
    const metadata = (json ?? {}) as Metadata
    const size = Number(headers['x-upload-content-length'])
    const refused = objection(owner, metadata, size)
    if (refused) return refused
    const id = randomBytes(24).toString('base64url')
    const type = headers['x-upload-content-type'] ?? 'application/octet-stream'
    sessions.set(id, { owner, metadata, type, size, pieces: [] })
    const location = `${origin()}/upload/drive/v3/files?uploadType=resumable&upload_id=${id}`
    return { headers: { location }, body: '' }
  }

  /** Needs no token: whoever knows the session's address may send. */
  function takePiece({ query, headers, body }: ReceivedRequest): Answer {
    const id = query.get('upload_id') ?? ''
    const session = sessions.get(id)
    if (!session) return { status: 404, body: 'Not Found' }
    const range = /^bytes (\d+)-(\d+)\/(\d+)$/.exec(headers['content-range'] ?? '')
    const arrived = session.pieces.reduce((sum, piece) => sum + piece.length, 0)
    // A piece that starts elsewhere, such as one sent twice, is not stored. The answer at the end
    // then tells the sender how much is there, as it does for a request without a readable range.
    if (range && Number(range[1]) === arrived) {
      // Of 600,000 bytes, two pieces of 262,144 are each answered with 308. The third brings the
      // remaining 75,712, which is no multiple of the step but completes the size and so ends the
      // upload.
      const isLast = arrived + body.length === session.size
      if (!isLast && body.length % PIECE_STEP_BYTES !== 0) return driveRefusal(400, 'badRequest')
      session.pieces.push(body)
      if (isLast) {
        // Gone even if the creation is refused; a further piece then gets 404.
        sessions.delete(id)
        return create(session.owner, session.metadata, session.type, Buffer.concat(session.pieces))
      }
      return incomplete(arrived + body.length)
    }
    return incomplete(arrived)
  }

  return {
    files,
    sessions,
    setRoom: (bytes) => {
      room = bytes
    },
    routes: {
      'GET /drive/v3/files/*': authorised(({ path }, owner) => {
        const file = find(idIn(path), owner)
        return file ? describe(file) : notFound(idIn(path))
      }),
      'GET /drive/v3/files/generateIds': authorised(({ query }) => {
        const ids = Array.from({ length: Number(query.get('count') ?? 10) }, newId)
        for (const id of ids) reservedIds.add(id)
        return { body: { kind: 'drive#generatedIds', space: 'drive', ids } }
      }),
      'POST /drive/v3/files': authorised(({ json }, owner) =>
        create(owner, json ?? {}, 'application/octet-stream', new Uint8Array()),
      ),
      'PATCH /drive/v3/files/*': authorised(({ path, json }, owner) => {
        const file = find(idIn(path), owner)
        if (!file) return notFound(idIn(path))
        file.name = (json as Metadata).name ?? file.name
        return describe(file)
      }),
      'POST /upload/drive/v3/files': authorised(upload),
      'PATCH /upload/drive/v3/files/*': authorised(({ path, body }, owner) => {
        const file = find(idIn(path), owner)
        if (!file) return notFound(idIn(path))
        file.content = body
        return describe(file)
      }),
      'PUT /upload/drive/v3/files': takePiece,
    },
  }
}

function notFound(id: string): Answer {
  return driveRefusal(404, 'notFound', `File not found: ${id}.`)
}

function incomplete(arrived: number): Answer {
  // The end of a range is inclusive: 262,144 bytes read as bytes=0-262143. With nothing arrived
  // there is no such range, so the header is left out.
  return { status: 308, body: '', headers: arrived > 0 ? { range: `bytes=0-${arrived - 1}` } : {} }
}

function idIn(path: string): string {
  return decodeURIComponent(path.split('/').at(-1) ?? '')
}

function newId(): string {
  return `1${randomBytes(24).toString('base64url')}`
}

/** Two parts: what the file is called and where it belongs, then its bytes. */
function readMultipart({ headers, body }: ReceivedRequest) {
  const boundary = /boundary=(\S+)/.exec(headers['content-type'] ?? '')?.[1] ?? ''
  // A view of the same memory, not a copy. The offset matters because the body may itself be a
  // section of a larger buffer.
  const bytes = Buffer.from(body.buffer, body.byteOffset, body.length)
  // The first boundary opens the body without a line break before it, so this finds the one
  // between the two parts. The closing one is searched from the back, past whatever the file
  // contains.
  const second = bytes.indexOf(`\r\n--${boundary}\r\n`, boundary.length)
  const end = bytes.lastIndexOf(`\r\n--${boundary}--`)
  const first = splitPart(bytes.subarray(0, second))
  // The 6 are the two line breaks and the two dashes around the boundary.
  const file = splitPart(bytes.subarray(second + boundary.length + 6, end))
  return {
    metadata: JSON.parse(first.content.toString()) as Metadata,
    type: /content-type: (\S+)/i.exec(file.head)?.[1] ?? 'application/octet-stream',
    content: file.content,
  }
}

function splitPart(part: Buffer) {
  const headEnd = part.indexOf('\r\n\r\n')
  return { head: part.subarray(0, headEnd).toString(), content: part.subarray(headEnd + 4) }
}
