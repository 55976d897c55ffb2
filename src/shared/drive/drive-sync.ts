import { ALL_PICTURE_KINDS, type DriveCategory } from '#shared/media/picture-kinds.ts'

/** The application's folder on the drive, until the user names it otherwise. */
export const DRIVE_DEFAULT_FOLDER_NAME = 'Corvane'
export const DRIVE_FOLDER_NAME_MAX = 100
/** How many files a request about upload states may name. */
export const DRIVE_STATUS_BATCH_MAX = 500

export const DRIVE_SETTING_AUTO_UPLOAD = 'gdrive.autoUpload'
export const DRIVE_SETTING_FOLDER_LAYOUT = 'gdrive.folderLayout'
export const DRIVE_SETTING_FOLDER_NAME = 'gdrive.folderName'

export type { DriveCategory }

/** What is uploaded, each with the setting that switches it off. */
export const DRIVE_CATEGORY_SETTING = {
  generations: 'gdrive.upload.generations',
  brand: 'gdrive.upload.brand',
  cutouts: 'gdrive.upload.cutouts',
  upscales: 'gdrive.upload.upscales',
} as const satisfies Record<DriveCategory, string>

/** Settings that hold "1" or "0" and count as on while they hold nothing. */
export const DRIVE_BOOLEAN_SETTINGS = [
  DRIVE_SETTING_AUTO_UPLOAD,
  ...Object.values(DRIVE_CATEGORY_SETTING),
] as const
export type DriveBooleanSetting = (typeof DRIVE_BOOLEAN_SETTINGS)[number]

/** All files in one folder, or a subfolder for each brand. */
export const DRIVE_FOLDER_LAYOUTS = ['flat', 'brand'] as const
export type DriveFolderLayout = (typeof DRIVE_FOLDER_LAYOUTS)[number]

/** Files without a category are never uploaded. */
export function driveCategoryForFileName(fileName: unknown): DriveCategory | null {
  if (typeof fileName !== 'string') return null
  return ALL_PICTURE_KINDS.find(({ prefix, drive }) => drive && fileName.startsWith(prefix))?.drive ?? null
}

export function validateDriveFolderName(raw: unknown): { ok: true; name: string } | { ok: false } {
  const name = typeof raw === 'string' ? raw.trim() : ''
  // eslint-disable-next-line no-control-regex
  const valid = name !== '' && name.length <= DRIVE_FOLDER_NAME_MAX && !/[/\\\u0000-\u001F\u007F]/.test(name)
  return valid ? { ok: true, name } : { ok: false }
}
