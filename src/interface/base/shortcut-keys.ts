/** As this system's keyboard has them. */
export const PASTE_KEYS = /mac/i.test(navigator.platform) ? '⌘V' : 'Ctrl+V'
