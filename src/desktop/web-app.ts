/** How the studio's windows present themselves to the system. */
export interface WebAppIdentity {
  name: string
  /** An SVG drawing for the task bar. */
  icon: string
  titleBarColor: string
  /** Fills a window until its page has painted. */
  backgroundColor: string
}

export const INSTALL_PATH = '/window/install'
/** An empty page for a window that only asks something, in the system's theme. */
export const QUESTION_PATH = '/window/question'
const MANIFEST_PATH = '/window/manifest.json'
const ICON_PATH = '/window/icon.svg'

/**
 * The browser installs the studio once in its own profile as a web app; that hides the title bar and gives the
 * windows their icon. Only the installing page links the manifest: linked from the studio's page, the browser would
 * look for changes at every start.
 */
export function webAppPages(identity: WebAppIdentity): Record<string, { type: string; text: string }> {
  const manifest = {
    id: '/',
    start_url: '/',
    scope: '/',
    name: identity.name,
    display: 'standalone',
    display_override: ['window-controls-overlay'],
    theme_color: identity.titleBarColor,
    background_color: identity.backgroundColor,
    icons: [{ src: ICON_PATH, sizes: 'any', type: 'image/svg+xml' }],
  }
  return {
    // Without `crossorigin` the manifest would be fetched without the cookie, and refused.
    [INSTALL_PATH]: {
      type: 'text/html; charset=utf-8',
      text: `<!doctype html><title>${identity.name}</title><link rel="manifest" href="${MANIFEST_PATH}" crossorigin="use-credentials">`,
    },
    [QUESTION_PATH]: {
      type: 'text/html; charset=utf-8',
      text: `<!doctype html><title>${identity.name}</title><meta name="color-scheme" content="light dark"><script>document.documentElement.classList.toggle('dark', matchMedia('(prefers-color-scheme: dark)').matches)</script>`,
    },
    [MANIFEST_PATH]: { type: 'application/manifest+json', text: JSON.stringify(manifest) },
    [ICON_PATH]: { type: 'image/svg+xml', text: identity.icon },
  }
}
