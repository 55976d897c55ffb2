interface Area {
  left: number
  top: number
  right: number
  bottom: number
}

const GAP_PX = 12
/** Half of the popover's width, and the height that it needs above the selection. */
const HALF_WIDTH_PX = 140
const HEIGHT_PX = 96

export interface PopoverPlace {
  /** Its middle. */
  x: number
  /** Its lower edge when it stands above the selection, else its upper one. */
  y: number
  above: boolean
}

/** Where the colours of a selection are offered, in the stage's own coordinates. */
export function popoverPlace(stage: { width: number; height: number }, selection: Area): PopoverPlace {
  const middle = (selection.left + selection.right) / 2
  const x = Math.max(HALF_WIDTH_PX, Math.min(stage.width - HALF_WIDTH_PX, middle))
  const above = selection.top - GAP_PX
  if (above >= HEIGHT_PX) return { x, y: above, above: true }
  // A logo that fills the stage leaves no room below either.
  return { x, y: Math.min(selection.bottom + GAP_PX, stage.height - HEIGHT_PX), above: false }
}
