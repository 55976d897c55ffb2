/** Stands in for a function whose author is still writing it. */
export function notBuilt(): never {
  throw new Error('Not built yet.')
}
