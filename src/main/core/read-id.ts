const ID_MAX = 100

/** The id of a record, as a page sent it. */
export function readId(id: unknown, complaint = 'Invalid id.'): string {
  if (typeof id !== 'string' || id === '' || id.length > ID_MAX) throw new Error(complaint)
  return id
}
