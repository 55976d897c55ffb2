import { getDatabase } from '#main/core/database/database.ts'

/** A row as any version of the studio could have written it. */
export function insertRow(id: string, columns: Record<string, string | number | null> = {}): void {
  const row = {
    id,
    status: 'processing',
    prompt: 'A cat',
    model_id: 'a/b',
    aspect_ratio: '1:1',
    output_format: 'jpg',
    created_at: Date.now(),
    updated_at: 0,
    ...columns,
  }
  const names = Object.keys(row)
  getDatabase()
    .prepare(`INSERT INTO generated_images (${names.join()}) VALUES (${names.map(() => '?').join()})`)
    .run(...Object.values(row))
}
