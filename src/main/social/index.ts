export { deleteSocialForBrand, migrateSocial } from './social-store.ts'
export { socialThumbPath } from './social-thumbs.ts'
