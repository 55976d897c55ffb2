/** One sentence of the clauses that there are. */
export function joinClauses(...clauses: (string | undefined)[]): string {
  const text = clauses.filter((clause) => clause?.trim()).join(', ')
  return !text || text.endsWith('.') ? text : `${text}.`
}

/** Each clause becomes a sentence of its own. */
export function sentences(...clauses: (string | undefined)[]): string {
  return clauses
    .map((clause) => joinClauses(clause))
    .filter(Boolean)
    .map((sentence) => sentence.charAt(0).toUpperCase() + sentence.slice(1))
    .join(' ')
}
