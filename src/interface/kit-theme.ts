/** In the dark theme a shadow hardly shows, so what floats is a little lighter than the page. */
const FLOATING = 'dark:bg-floating'

/** Stands for the raised piece until the kit knows where that belongs. */
const BEFORE_MEASURED = 'in-[[data-slot=list]:not(:has([data-slot=indicator]))]:data-[state=active]:before'

/** How the control kit looks and moves throughout the studio; read at build time by `vite.config.ts`. */
export const kitTheme = {
  colors: { primary: 'indigo', neutral: 'slate' },
  icons: {
    light: 'i-ph-sun',
    dark: 'i-ph-moon',
    system: 'i-ph-monitor',
    loading: 'i-ph-circle-notch',
    close: 'i-ph-x',
    check: 'i-ph-check',
    chevronDown: 'i-ph-caret-down',
    chevronLeft: 'i-ph-caret-left',
    chevronRight: 'i-ph-caret-right',
    chevronUp: 'i-ph-caret-up',
    chevronDoubleLeft: 'i-ph-caret-double-left',
    chevronDoubleRight: 'i-ph-caret-double-right',
    ellipsis: 'i-ph-dots-three',
    external: 'i-ph-arrow-up-right',
    search: 'i-ph-magnifying-glass',
    minus: 'i-ph-minus',
    plus: 'i-ph-plus',
  },

  button: {
    slots: {
      base: 'transition-[color,background-color,border-color,box-shadow,transform,scale] duration-100 ease-out not-disabled:not-aria-disabled:active:scale-[0.97] disabled:opacity-50 aria-disabled:opacity-50',
    },
    compoundVariants: [
      // At work, not out of reach.
      { loading: true, class: { base: 'disabled:opacity-75 aria-disabled:opacity-75' } },
      // Its words stay readable under the pointer.
      {
        color: 'primary',
        variant: 'solid',
        class: { base: 'hover:bg-primary/85 active:bg-primary/85' },
      },
    ],
  },
  alert: { slots: { description: 'opacity-100' } },
  card: { slots: { header: 'sm:px-5', body: 'sm:p-5', footer: 'sm:px-5' } },
  tabs: {
    compoundVariants: [
      // Indigo is kept for what moves things forward: the chosen one is only a raised piece.
      {
        color: 'primary',
        variant: 'pill',
        class: {
          indicator: 'bg-default dark:bg-accented',
          trigger: `data-[state=active]:text-highlighted ${BEFORE_MEASURED}:bg-default dark:${BEFORE_MEASURED}:bg-accented`,
        },
      },
    ],
  },
  table: {
    slots: {
      th: 'px-3 py-2.5 text-xs font-medium text-muted first:ps-5 last:pe-5',
      td: 'px-3 py-2.5 first:ps-5 last:pe-5',
      empty: 'px-5 text-balance',
    },
  },
  switch: {
    slots: {
      // Off is a state too, and has to be seen.
      base: 'data-[state=unchecked]:bg-(--ui-text-dimmed)',
      thumb: 'shadow-sm',
    },
  },
  slider: {
    slots: {
      root: 'cursor-pointer',
      // What moves is neither clipped nor transformed: the browser would arrange all layers anew with every step.
      track: 'overflow-visible',
      thumb:
        'transform-none! cursor-grab active:cursor-grabbing shadow-sm transition-shadow duration-100 hover:ring-3 active:ring-3',
    },
    variants: {
      size: {
        xs: { thumb: 'size-4 -ms-2' },
        sm: { thumb: 'size-4 -ms-2' },
        md: { thumb: 'size-5 -ms-2.5' },
        lg: { thumb: 'size-5 -ms-2.5' },
        xl: { thumb: 'size-6 -ms-3' },
      },
      orientation: { horizontal: { root: 'min-h-6' } },
    },
  },

  inputNumber: {
    slots: {
      increment: '*:text-muted *:hover:text-highlighted',
      decrement: '*:text-muted *:hover:text-highlighted',
    },
  },

  // What lies over what is told in `main.css`.
  modal: {
    slots: {
      overlay: 'z-(--layer-dialog)',
      content: `z-(--layer-dialog) ${FLOATING}`,
      // Above a long body it would lose its padding.
      header: 'shrink-0',
      // On one line with the button that closes, and clear of it.
      title: 'py-1.5 pe-9 leading-5',
      description: 'mt-0 text-pretty',
      footer: 'justify-end',
    },
    variants: { overlay: { true: { overlay: 'app-dialog-backdrop' } } },
  },
  drawer: {
    slots: { overlay: 'z-(--layer-dialog) app-dialog-backdrop', content: `z-(--layer-dialog) ${FLOATING}` },
  },
  slideover: {
    slots: { overlay: 'z-(--layer-dialog) app-dialog-backdrop', content: `z-(--layer-dialog) ${FLOATING}` },
  },
  popover: { slots: { content: `z-(--layer-menu) ${FLOATING}` } },
  select: { slots: { content: `z-(--layer-menu) ${FLOATING}` } },
  selectMenu: { slots: { content: `z-(--layer-menu) ${FLOATING}` } },
  inputMenu: { slots: { content: `z-(--layer-menu) ${FLOATING}` } },
  dropdownMenu: { slots: { content: `z-(--layer-menu) ${FLOATING}` } },
  contextMenu: { slots: { content: `z-(--layer-menu) ${FLOATING}` } },
  tooltip: {
    slots: {
      // The kit's own takes the clicks that are meant for what it covers, and stays a little after the pointer has left.
      content: `pointer-events-none data-[state=closed]:animate-none z-(--layer-tooltip) h-auto max-w-xs py-1 text-center ${FLOATING}`,
      text: 'overflow-visible whitespace-normal break-words',
    },
  },
  // Paths and addresses can be longer than a line.
  toast: { slots: { root: FLOATING, description: 'break-words' } },
  toaster: { slots: { viewport: 'z-(--layer-toast)' } },
}
