export {}
declare module 'vue' {
  interface AllowedComponentProps {
    id?: string
    role?: string
    tabindex?: number
    title?: string
  }
}
