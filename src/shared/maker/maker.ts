/** Where the maker is found. Fill in the real addresses before publishing: `.example` names exist for nobody. */
export const MAKER_SITE = 'https://vellumtide.example'
export const MAKER_EMAIL = 'hello@vellumtide.example'
export const MAKER_PROFILE = 'https://instagram.vellumtide.example'
