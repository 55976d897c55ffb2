/** The studio's mark: a crescent with a spark beside it, drawn in a square of 64. */
export const APP_MARK = {
  viewBox: '0 0 64 64',
  crescent: 'M24.9 12.2A24 24 0 1 0 51.8 39.1 19 19 0 1 1 24.9 12.2Z',
  spark:
    'M45 7C46.2 16.6 49.4 19.8 59 21 49.4 22.2 46.2 25.4 45 35 43.8 25.4 40.6 22.2 31 21 40.6 19.8 43.8 16.6 45 7Z',
  sparkColor: '#ff4797',
} as const
