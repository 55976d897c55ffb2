import { BaseEdge, type EdgeProps, getSmoothStepPath } from '@vue-flow/core'
import { type FunctionalComponent, h } from 'vue'
import { lineAroundResults } from '../rules/result-line.ts'

/** A line between two ports. */
export const CanvasLine: FunctionalComponent<EdgeProps> = (ends) => {
  const around =
    ends.targetHandleId === 'output-in'
      ? lineAroundResults({
          source: ends.sourceNode.position,
          target: ends.targetNode.position,
          from: { x: ends.sourceX, y: ends.sourceY },
          to: { x: ends.targetX, y: ends.targetY },
        })
      : null
  return h(BaseEdge, { path: around ?? getSmoothStepPath(ends)[0] })
}
CanvasLine.inheritAttrs = false
