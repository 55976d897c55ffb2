export * from '#shared/drive/drive-sync.ts'
export * from './drive-limits.ts'
export { migrateDriveSync } from './drive-tables.ts'
