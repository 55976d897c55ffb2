/*
 * Draws an edge as one path: `resultLine` shapes those that end at the port `output-in`, Vue
 * Flow's smooth steps the others.
 */
import { BaseEdge, type EdgeProps, getSmoothStepPath } from '@vue-flow/core'
import { type FunctionalComponent, h } from 'vue'
import { resultLine } from '../rules/result-line.ts'

/** A line between two ports. */
export const CanvasLine: FunctionalComponent<EdgeProps> = (ends) => {
  const path =
    ends.targetHandleId === 'output-in'
      ? resultLine({
          source: ends.sourceNode.position,
          target: ends.targetNode.position,
          from: { x: ends.sourceX, y: ends.sourceY },
          to: { x: ends.targetX, y: ends.targetY },
        })
      : getSmoothStepPath(ends)[0]
  return h(BaseEdge, { path })
}
// Otherwise Vue would also pass class, style and listeners on to `BaseEdge`.
CanvasLine.inheritAttrs = false
