/**
 * Gives imports under `virtual:messages/` a message catalog as their default export.
 */
declare module 'virtual:messages/*' {
  const catalog: import('../message-format.ts').Catalog
  export default catalog
}
