/**
 * Types the core build of paper like the package's main entry.
 */
declare module 'paper/dist/paper-core.js' {
  import paper from 'paper'
  export default paper
}
