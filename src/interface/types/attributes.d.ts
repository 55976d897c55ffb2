export {}
declare module 'vue' {
  interface AllowedComponentProps {
    /** `data-brand-failure`: the compiler reads attributes of components in this form. */
    dataBrandFailure?: boolean
    id?: string
    inert?: boolean
    role?: string
    tabindex?: number
    title?: string
  }
}

declare module '@vue/runtime-dom' {
  interface HTMLAttributes {
    [attribute: `data-${string}`]: string | undefined
  }
  interface SVGAttributes {
    [attribute: `data-${string}`]: string | undefined
  }
}
