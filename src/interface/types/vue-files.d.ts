// For tools that read only TypeScript; vue-tsc reads the real components.
declare module '*.vue' {
  const component: import('vue').Component
  export default component
}
