/** The studio's mark, drawn into the view box `MARK_VIEW_BOX`. */
export const MARK_VIEW_BOX = '30 30 140 140'
export const MARK_MOON = 'M90.3 42.3A62 62 0 1 0 157.7 109.7A48 48 0 1 1 90.3 42.3Z'
export const MARK_SPARK =
  'M128 44C130 62 138 70 156 72C138 74 130 82 128 100C126 82 118 74 100 72C118 70 126 62 128 44Z'
