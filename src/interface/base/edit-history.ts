import { shallowReactive } from 'vue'

export interface EditHistory<State> {
  /** Call it before each change. Quick changes of one kind, such as typing, make one step. */
  record: (before: State, kind?: string) => void
  undo: (now: State) => State | undefined
  redo: (now: State) => State | undefined
  forget: () => void
  canUndo: () => boolean
  canRedo: () => boolean
}

/**
 * For what the browser's own undo doesn't know, or loses its way in: texts that the program changes too. A pause of
 * `pauseMs` ends a step.
 */
export function createEditHistory<State>({ maxSteps = 200, pauseMs = 1000 } = {}): EditHistory<State> {
  const past = shallowReactive<State[]>([])
  const future = shallowReactive<State[]>([])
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
      const continues = kind !== '' && kind === last.kind && at - last.at < pauseMs && past.length > 0
      last = { kind, at }
      future.length = 0
      if (continues) return
      past.push(before)
      if (past.length > maxSteps) past.shift()
    },
    undo: (now) => step(past, future, now),
    redo: (now) => step(future, past, now),
    forget() {
      past.length = 0
      future.length = 0
    },
    canUndo: () => past.length > 0,
    canRedo: () => future.length > 0,
  }
}
