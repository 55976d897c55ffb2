import type { onnx } from 'onnx-proto'
import onnxProto from 'onnx-proto'

const { AttributeProto, ModelProto, TensorProto } = onnxProto.onnx

/**
 * Small networks with the inputs and outputs of the published ones. They run for real and do something
 * visible, so that cut-out and upscaling can be tried without the large downloads.
 */

const SIDE = 1024

/**
 * Cuts out what differs in colour from the upper edge of the image. Answers raw scores, as some published
 * exports do.
 */
export function mattingModel(): Uint8Array {
  return model({
    input: [1, 3, SIDE, SIDE],
    output: [1, 1, SIDE, SIDE],
    constants: {
      from: int64([0]),
      to: int64([12]),
      rows: int64([2]),
      channels: int64([1]),
      // The edge lies where backdrop and subject have mixed about evenly.
      half: float([], [0.45]),
      nothing: float([], [0.4]),
      sharpness: float([], [12]),
    },
    nodes: [
      node('AveragePool', ['input'], 'smooth', { kernel_shape: [5, 5], pads: [2, 2, 2, 2] }),
      node('Slice', ['smooth', 'from', 'to', 'rows'], 'edge'),
      node('ReduceMean', ['edge'], 'backdrop', { axes: [2, 3], keepdims: 1 }),
      node('Sub', ['smooth', 'backdrop'], 'difference'),
      node('Mul', ['difference', 'difference'], 'squared'),
      node('ReduceSum', ['squared', 'channels'], 'sum', { keepdims: 1 }),
      node('Sqrt', ['sum'], 'distance'),
      node('ReduceMax', ['distance'], 'farthest', { axes: [1, 2, 3], keepdims: 1 }),
      node('Mul', ['farthest', 'half'], 'middle'),
      node('Add', ['middle', 'nothing'], 'threshold'),
      node('Sub', ['distance', 'threshold'], 'beyond'),
      node('Mul', ['beyond', 'sharpness'], 'output'),
    ],
  })
}

/** Enlarges four times with smooth edges. `layers` of idle work make it as slow as a published network. */
export function upscalingModel({ layers = 0 } = {}): Uint8Array {
  const width = 64
  const work = Array.from({ length: layers }, (_, layer) =>
    node('Conv', [layer === 0 ? 'wide' : `layer${layer - 1}`, 'weights'], `layer${layer}`, {
      pads: [1, 1, 1, 1],
    }),
  )
  const idle = [
    node('Conv', ['input', 'widen'], 'wide'),
    ...work,
    node('Conv', [`layer${layers - 1}`, 'narrow'], 'nothing'),
    node('Add', ['input', 'nothing'], 'seen'),
  ]
  return model({
    input: [1, 3, 'height', 'width'],
    output: [1, 3, 'tall', 'wide'],
    constants: {
      scales: float([4], [1, 1, 4, 4]),
      ...(layers > 0 && {
        widen: float([width, 3, 1, 1], Array(width * 3).fill(0.001)),
        weights: float([width, width, 3, 3], Array(width * width * 9).fill(1 / (width * 9))),
        narrow: float([3, width, 1, 1], Array(width * 3).fill(0)),
      }),
    },
    nodes: [
      ...(layers > 0 ? idle : []),
      node('Resize', [layers > 0 ? 'seen' : 'input', '', 'scales'], 'output', { mode: 'linear' }),
    ],
  })
}

/** Answers less than an image, as a wrong file would. */
export function brokenModel(): Uint8Array {
  return model({
    input: [1, 3, 'height', 'width'],
    output: [1, 1, 1, 1],
    nodes: [node('ReduceMean', ['input'], 'output', { axes: [1, 2, 3], keepdims: 1 })],
  })
}

type Dimension = number | string

interface Graph {
  input: Dimension[]
  output: Dimension[]
  constants?: Record<string, onnx.ITensorProto>
  nodes: onnx.INodeProto[]
}

function model({ input, output, constants = {}, nodes }: Graph): Uint8Array {
  return ModelProto.encode({
    irVersion: 8,
    opsetImport: [{ domain: '', version: 13 }],
    graph: {
      name: 'stand-in',
      node: nodes,
      initializer: Object.entries(constants).map(([name, tensor]) => ({ ...tensor, name })),
      input: [image('input', input)],
      output: [image('output', output)],
    },
  }).finish()
}

function node(
  opType: string,
  input: string[],
  output: string,
  attributes: Record<string, number | number[] | string> = {},
): onnx.INodeProto {
  return { opType, input, output: [output], attribute: Object.entries(attributes).map(attribute) }
}

function attribute([name, value]: [string, number | number[] | string]): onnx.IAttributeProto {
  const { INT, INTS, STRING } = AttributeProto.AttributeType
  if (typeof value === 'string') return { name, type: STRING, s: new TextEncoder().encode(value) }
  return Array.isArray(value) ? { name, type: INTS, ints: value } : { name, type: INT, i: value }
}

function image(name: string, shape: Dimension[]): onnx.IValueInfoProto {
  const dim = shape.map((size) => (typeof size === 'number' ? { dimValue: size } : { dimParam: size }))
  return { name, type: { tensorType: { elemType: TensorProto.DataType.FLOAT, shape: { dim } } } }
}

function float(dims: number[], floatData: number[]): onnx.ITensorProto {
  return { dims, dataType: TensorProto.DataType.FLOAT, floatData }
}

function int64(int64Data: number[]): onnx.ITensorProto {
  return { dims: [int64Data.length], dataType: TensorProto.DataType.INT64, int64Data }
}
