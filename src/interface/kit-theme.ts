/** How the control kit looks and moves throughout the studio; read at build time by `vite.config.ts`. */
export const kitTheme = {
  colors: { primary: 'indigo', neutral: 'slate' },
  icons: {
    light: 'i-ph-sun',
    dark: 'i-ph-moon',
    system: 'i-ph-monitor',
    loading: 'i-ph-circle-notch',
  },
  button: {
    slots: {
      base: 'transition-[color,background-color,border-color,box-shadow,transform] duration-100 ease-out not-disabled:not-aria-disabled:active:scale-[0.97]',
    },
  },
}
