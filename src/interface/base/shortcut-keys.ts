const isMac = /mac/i.test(navigator.platform)

/** As this system's keyboard has them. */
export const COMMAND_KEY = isMac ? 'Cmd' : 'Ctrl'
export const PASTE_KEYS = isMac ? '⌘V' : 'Ctrl+V'
