/** Who makes the studio. Fill in the real address before publishing: links and the splash show it. */
export const MAKER_NAME = 'Vellumtide'
export const MAKER_SITE = 'https://vellumtide.example'
