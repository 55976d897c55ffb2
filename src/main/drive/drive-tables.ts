/*
 * Creates the tables for the account, its folders and the uploads, then adds the columns that
 * older databases lack. The check on `id` keeps `drive_account` to a single row, while folders are
 * keyed by account and scope, so those of several accounts can lie side by side.
 */
import { addMissingColumns, getDatabase } from '#main/core/database/database.ts'

export function migrateDriveSync(): void {
  // `IF NOT EXISTS` skips a table that is already there, whatever its columns. A new column
  // written only into this text would never reach existing databases, so it belongs in the calls
  // below, which need the tables first.
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS drive_account (
       id INTEGER PRIMARY KEY CHECK (id = 1),
       account_sub TEXT NOT NULL,
       email TEXT NOT NULL,
       refresh_cipher BLOB NOT NULL,
       scope TEXT NOT NULL,
       state TEXT NOT NULL,
       connected_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE TABLE IF NOT EXISTS drive_folders (
       account_sub TEXT NOT NULL,
       scope_key TEXT NOT NULL,
       drive_folder_id TEXT NOT NULL,
       name TEXT NOT NULL,
       created_at INTEGER NOT NULL,
       PRIMARY KEY (account_sub, scope_key)
     );
     CREATE TABLE IF NOT EXISTS drive_uploads (
       id TEXT PRIMARY KEY NOT NULL,
       source TEXT NOT NULL,
       generated_image_id TEXT,
       file_name TEXT NOT NULL,
       category TEXT NOT NULL,
       folder_scope TEXT NOT NULL,
       folder_id TEXT,
       status TEXT NOT NULL,
       reserved_file_id TEXT,
       drive_file_id TEXT,
       attempts INTEGER NOT NULL DEFAULT 0,
       next_attempt_at INTEGER NOT NULL,
       last_error TEXT,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE UNIQUE INDEX IF NOT EXISTS idx_drive_uploads_file ON drive_uploads (source, file_name);
     CREATE INDEX IF NOT EXISTS idx_drive_uploads_due ON drive_uploads (status, next_attempt_at);
     CREATE INDEX IF NOT EXISTS idx_drive_uploads_generated ON drive_uploads (generated_image_id)`,
  )
  // 0 for an id under which the folder is still being made.
  addMissingColumns('drive_folders', { is_made: 'INTEGER NOT NULL DEFAULT 1' })
  // SQLite adds a `NOT NULL` column to an existing table only with a default. Older rows start at
  // 0 and 0, as unchanged since they were sent.
  addMissingColumns('drive_uploads', {
    reserved_account_sub: 'TEXT',
    // How often the file has changed here, and how often it had when it was sent.
    changes: 'INTEGER NOT NULL DEFAULT 0',
    sent_changes: 'INTEGER NOT NULL DEFAULT 0',
  })
}
