export { deleteSocialForBrand, migrateSocial } from './social-store.ts'
