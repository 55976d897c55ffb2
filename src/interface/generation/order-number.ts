let latest = Date.now()

/**
 * Goes with an order that means pictures of its own, also when it asks for the same as one a moment ago. Without it the
 * main process takes that for a double click: only who catches those by a rest after each click may send it.
 */
export function nextOrderNumber(): number {
  latest += 1
  return latest
}
