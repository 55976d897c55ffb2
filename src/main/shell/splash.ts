/*
 * Builds the splash screen as one piece of HTML that carries its styles and its drawing with it.
 * The values in the markup come from shared constants and the running version, and the look lives
 * in a single style text below. The display name and the bar's colour are also used by start.ts,
 * for the identity of the desktop windows.
 */
import { appVersion } from '#desktop/app.ts'
import { APP_MARK } from '#shared/app-mark.ts'
import { MAKER_SITE } from '#shared/maker/maker.ts'

/**
 * In the markup this is the spoken label of the mark, for people who use a screen reader.
 */
export const APP_DISPLAY_NAME = 'Lunet'
/** The window's own controls and the interface's strip beside them are one bar. */
export const TITLE_BAR_COLOR = '#4f39f6'

/** Drawn over the window until the interface has painted. It follows the system's theme by itself. */
export function splashHtml(): string {
  // Values are inserted without escaping, so each must be text that can stand in HTML as it is.
  // The maker's address must be a full one: `new URL` throws otherwise, and only its host is
  // shown.
  return `<style>${STYLE}</style>
<main lang="pl"><section class="shell"><div class="card">
  <div class="ring"></div>
  <svg class="mark" viewBox="${APP_MARK.viewBox}" role="img" aria-label="${APP_DISPLAY_NAME}">
    <path d="${APP_MARK.crescent}"/><path d="${APP_MARK.spark}" fill="${APP_MARK.sparkColor}"/>
  </svg>
  <div class="lines">
    <p class="name">Vellumtide</p>
    <p class="site">${new URL(MAKER_SITE).host}</p>
    <p class="version">${appVersion()}</p>
  </div>
</div></section></main>`
}

/**
 * The dark theme replaces only the variables, so colours that should follow the theme have to go
 * through them. The mask cuts out the content box and leaves the 2px padding of `.ring` visible as
 * a rim. Behind it turns a 520px square: the card measures 392 by 272, about 477 across the
 * diagonal, so the square covers the corners at any angle. `backwards` hides the mark during its
 * 60ms delay. With reduced motion the entrances go, and the ring slows from 2.2s to 6s a turn.
 */
const STYLE = `
main {
  --surface: #ffffff; --accent: #4f46e5; --idle: rgba(15,23,42,0.08); --title: #0f172a;
  --muted: rgba(15,23,42,0.45); --glow: rgba(79,70,229,0.16);
  position: fixed; inset: 0; z-index: 2147483647; display: grid; place-items: center; background: var(--surface);
  border-top: env(titlebar-area-height, 0px) solid ${TITLE_BAR_COLOR};
  font-family: system-ui, sans-serif; user-select: none; cursor: default; app-region: drag;
}
@media (prefers-color-scheme: dark) {
  main {
    --surface: #0f172a; --accent: #818cf8; --idle: rgba(255,255,255,0.10); --title: #f1f5f9;
    --muted: rgba(241,245,249,0.45); --glow: rgba(79,70,229,0.32);
  }
}
.shell {
  width: 400px; height: 280px; box-sizing: border-box; padding: 4px; border-radius: 24px;
  background: var(--surface); outline: 1px solid var(--idle);
  animation: rise 320ms cubic-bezier(0.16, 1, 0.3, 1) backwards;
}
.card {
  position: relative; overflow: hidden; width: 100%; height: 100%; border-radius: 20px;
  display: flex; flex-direction: column; align-items: center; justify-content: center; gap: 20px;
  background: radial-gradient(70% 55% at 50% 0%, var(--glow), transparent 70%), var(--surface);
}
.ring {
  position: absolute; inset: 0; padding: 2px; border-radius: inherit; overflow: hidden;
  mask: linear-gradient(#000 0 0) content-box exclude, linear-gradient(#000 0 0);
}
.ring::before {
  content: ''; position: absolute; width: 520px; height: 520px; left: calc(50% - 260px); top: calc(50% - 260px);
  background: conic-gradient(var(--idle) 0deg 120deg, rgba(99,102,241,0.30) 230deg, var(--accent) 320deg,
    #c7d2fe 350deg, rgba(99,102,241,0.30) 358deg, var(--idle) 360deg);
  animation: turn 2.2s linear infinite;
}
.mark { width: 72px; fill: var(--accent); animation: pop 480ms 60ms cubic-bezier(0.16, 1, 0.3, 1) backwards; }
.lines { display: grid; gap: 5px; text-align: center; }
p { margin: 0; }
.name { font-size: 18px; font-weight: 600; letter-spacing: -0.01em; color: var(--title); }
.site { font-size: 12px; color: var(--muted); }
.version { font-size: 11px; color: var(--muted); font-variant-numeric: tabular-nums; }
@keyframes rise { from { opacity: 0; transform: translateY(8px) scale(0.985); } }
@keyframes pop { from { opacity: 0; transform: scale(0.9); } }
@keyframes turn { to { transform: rotate(360deg); } }
@media (prefers-reduced-motion: reduce) {
  .shell, .mark { animation: none; }
  .ring::before { animation-duration: 6s; }
}
`
