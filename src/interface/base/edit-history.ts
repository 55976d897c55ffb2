const MAX_STEPS = 200
/** A pause as long as this ends a step. */
const STEP_PAUSE_MS = 1000

export interface EditHistory<State> {
  /** Call it before each change. Quick changes of one kind, such as typing, make one step. */
  record: (before: State, kind?: string) => void
  undo: (now: State) => State | undefined
  redo: (now: State) => State | undefined
  forget: () => void
}

/** For text fields whose text is also changed by the program: the browser's own undo loses its way there. */
export function createEditHistory<State>(): EditHistory<State> {
  const past: State[] = []
  const future: State[] = []
  let last = { kind: '', at: 0 }

  function step(from: State[], to: State[], now: State): State | undefined {
    last = { kind: '', at: 0 }
    const state = from.pop()
    if (state !== undefined) to.push(now)
    return state
  }

  return {
    record(before, kind = '') {
      const at = Date.now()
      const continues = kind !== '' && kind === last.kind && at - last.at < STEP_PAUSE_MS && past.length > 0
      last = { kind, at }
      future.length = 0
      if (continues) return
      past.push(before)
      if (past.length > MAX_STEPS) past.shift()
    },
    undo: (now) => step(past, future, now),
    redo: (now) => step(future, past, now),
    forget() {
      past.length = 0
      future.length = 0
    },
  }
}
