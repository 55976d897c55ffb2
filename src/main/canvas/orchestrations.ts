/*
 * Stores canvas documents in the orchestrations table: nodes and edges as JSON text, the global
 * settings in a column each. Writes normalise the title and globals and serialise the lists; full
 * reads undo this through readRow and globalsOf. What the nodes contain isn't checked on writing,
 * only that they come as a list. migrateOrchestrations has to run first, and create and update
 * return the row as read back afterwards.
 */
import { addMissingColumns, getDatabase, statement } from '#main/core/database/database.ts'
import {
  emptyGlobals,
  normalizeGlobals,
  normalizeTitle,
  type Orchestration,
  type OrchestrationGlobals,
  type OrchestrationSummary,
} from '#shared/canvas/canvas-document.ts'
import { isRecord, parseListOrNull } from '#shared/records.ts'

const PREVIEWS_IN_LIST = 3

export function migrateOrchestrations(): void {
  // AUTOINCREMENT keeps SQLite from giving the id of a deleted canvas to a new one.
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS orchestrations (
       id INTEGER PRIMARY KEY AUTOINCREMENT,
       title TEXT NOT NULL DEFAULT 'Untitled',
       nodes TEXT NOT NULL DEFAULT '[]',
       edges TEXT NOT NULL DEFAULT '[]',
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_orchestrations_updated ON orchestrations (updated_at DESC)`,
  )
  // Without defaults, rows that were there before hold NULL in these. globalsOf reads that as
  // false for the logo and leaves the rest to normalizeGlobals.
  addMissingColumns('orchestrations', {
    global_model: 'TEXT',
    global_aspect_ratio: 'TEXT',
    global_number_of_runs: 'INTEGER',
    global_brand_id: 'TEXT',
    global_brand_logo: 'INTEGER',
  })
}

/** The one that was changed last comes first. */
export function listOrchestrations(): OrchestrationSummary[] {
  return statement(
    'SELECT id, title, nodes, created_at, updated_at FROM orchestrations ORDER BY updated_at DESC, id DESC',
  )
    .all()
    .map((row) => ({
      id: Number(row['id']),
      title: String(row['title']),
      createdAt: Number(row['created_at']),
      updatedAt: Number(row['updated_at']),
      previewFileNames: extractRecentOutputFileNames(row['nodes'], PREVIEWS_IN_LIST),
    }))
}

export function getOrchestration(id: number): Orchestration | null {
  const row = statement('SELECT * FROM orchestrations WHERE id = ?').get(id)
  return row ? readRow(row) : null
}

export function createOrchestration(payload: unknown): Orchestration {
  const { title, nodes, edges, globals } = isRecord(payload) ? payload : {}
  const now = Date.now()
  const { lastInsertRowid } = statement(
    `INSERT INTO orchestrations (title, nodes, edges, global_model, global_aspect_ratio, global_number_of_runs,
       global_brand_id, global_brand_logo, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    normalizeTitle(title),
    JSON.stringify(Array.isArray(nodes) ? nodes : []),
    JSON.stringify(Array.isArray(edges) ? edges : []),
    ...globalColumns(normalizeGlobals(globals, emptyGlobals())),
    now,
    now,
  )
  const created = getOrchestration(Number(lastInsertRowid))
  if (!created) throw new Error('Failed to create orchestration.')
  return created
}

/** What the request leaves out stays as it is. */
export function updateOrchestration(id: number, payload: unknown): Orchestration | null {
  // The raw row rather than getOrchestration: lists that weren't sent are written back as the
  // stored text, so text that doesn't parse isn't replaced by '[]'.
  const row = statement('SELECT * FROM orchestrations WHERE id = ?').get(id)
  if (!row) return null
  const given = isRecord(payload) ? payload : {}
  // Anything but a list under nodes or edges counts as not sent. For the globals, the stored ones
  // are the fallback given to normalizeGlobals.
  statement(
    `UPDATE orchestrations SET title = ?, nodes = ?, edges = ?, global_model = ?, global_aspect_ratio = ?,
       global_number_of_runs = ?, global_brand_id = ?, global_brand_logo = ?, updated_at = ? WHERE id = ?`,
  ).run(
    'title' in given ? normalizeTitle(given['title']) : String(row['title']),
    Array.isArray(given['nodes']) ? JSON.stringify(given['nodes']) : String(row['nodes']),
    Array.isArray(given['edges']) ? JSON.stringify(given['edges']) : String(row['edges']),
    ...globalColumns(normalizeGlobals(given['globals'], globalsOf(row))),
    Date.now(),
    id,
  )
  return getOrchestration(id)
}

export function deleteOrchestration(id: number): boolean {
  return statement('DELETE FROM orchestrations WHERE id = ?').run(id).changes > 0
}

/** The newest results come first: each run adds its own at the end. */
function extractRecentOutputFileNames(nodes: unknown, limit: number): string[] {
  // A Set takes a repeated file name once, so it counts once towards the limit. With completed
  // outputs a, b, c, c, d and a limit of 3 the result is d, c, b.
  const names = new Set<string>()
  for (const node of (parseListOrNull(nodes) ?? []).toReversed()) {
    if (names.size === limit) break
    if (!isRecord(node) || node['type'] !== 'output' || !isRecord(node['data'])) continue
    const { status, fileName } = node['data']
    if (status === 'completed' && typeof fileName === 'string' && fileName !== '') names.add(fileName)
  }
  return [...names]
}

/**
 * Text that doesn't hold a list reads as an empty one, so a damaged column doesn't keep the rest
 * of the canvas from being read.
 */
function readRow(row: Record<string, unknown>): Orchestration {
  return {
    id: Number(row['id']),
    title: String(row['title']),
    nodes: parseListOrNull(row['nodes']) ?? [],
    edges: parseListOrNull(row['edges']) ?? [],
    globals: globalsOf(row),
    createdAt: Number(row['created_at']),
    updatedAt: Number(row['updated_at']),
  }
}

function globalsOf(row: Record<string, unknown>): OrchestrationGlobals {
  return normalizeGlobals(
    {
      model: row['global_model'],
      aspectRatio: row['global_aspect_ratio'],
      numberOfRuns: row['global_number_of_runs'],
      brandId: row['global_brand_id'],
      brandLogo: row['global_brand_logo'] === 1,
    },
    emptyGlobals(),
  )
}

/**
 * The order has to match the five global columns in both the INSERT and the UPDATE, as the values
 * are spread into positional parameters.
 */
function globalColumns({ model, aspectRatio, numberOfRuns, brandId, brandLogo }: OrchestrationGlobals) {
  return [model, aspectRatio, numberOfRuns, brandId, brandLogo ? 1 : 0] as const
}
