export {
  BRAND_PACK_FORMAT,
  BRAND_PACK_VERSION,
  brandMediaNames as referencedFileNames3,
  buildBrandPack,
  importBrandPack,
  withoutMissingFiles as stripMissingReferences,
} from './brand-pack.ts'
export * from './pack-archive.ts'
export * from './pack-import.ts'
export * from './pack-manifest.ts'
export * from './pack-media.ts'
export * from './portable-social.ts'
export * from './post-pack.ts'
export * from './social-transfer.ts'
export * from './character-transfer.ts'
export * from './style-transfer.ts'
