// Writes a model in the ONNX format, which is protocol buffers. The numbers are the field numbers of onnx.proto.

const varint = (value: number): Buffer => {
  const bytes: number[] = []
  for (let rest = BigInt.asUintN(64, BigInt(value)); ; rest >>= 7n) {
    if (rest < 128n) return Buffer.from([...bytes, Number(rest)])
    bytes.push(Number(rest & 127n) | 128)
  }
}

const int = (field: number, value: number): Buffer => Buffer.concat([varint(field << 3), varint(value)])

const bytes = (field: number, ...parts: (Uint8Array | string)[]): Buffer => {
  const body = Buffer.concat(parts.map((part) => Buffer.from(part)))
  return Buffer.concat([varint((field << 3) | 2), varint(body.length), body])
}

const FLOAT = 1
const ATTRIBUTE_TYPE = { int: 2, ints: 7 }

/** A dimension is a size, or the name of one that varies. */
type Shape = (number | string)[]
type Node = [op: string, inputs: string[], output: string, attributes?: Record<string, number | number[]>]

/** From the input "x" to the output "y". */
export interface OnnxModel {
  input: Shape
  output: Shape
  weights: Record<string, { shape: number[]; values: number[] }>
  nodes: Node[]
  metadata: Record<string, string | number>
}

const attribute = ([name, value]: [string, number | number[]]) =>
  Array.isArray(value)
    ? bytes(5, bytes(1, name), ...value.map((one) => int(8, one)), int(20, ATTRIBUTE_TYPE.ints))
    : bytes(5, bytes(1, name), int(3, value), int(20, ATTRIBUTE_TYPE.int))

const node = ([op, inputs, output, attributes = {}]: Node) =>
  bytes(
    1,
    ...inputs.map((name) => bytes(1, name)),
    bytes(2, output),
    bytes(4, op),
    ...Object.entries(attributes).map(attribute),
  )

const weight = ([name, { shape, values }]: [string, OnnxModel['weights'][string]]) =>
  bytes(
    5,
    ...shape.map((size) => int(1, size)),
    int(2, FLOAT),
    bytes(8, name),
    bytes(9, new Uint8Array(new Float32Array(values).buffer)),
  )

const port = (field: number, name: string, shape: Shape) => {
  const dimensions = shape.map((size) => bytes(1, typeof size === 'number' ? int(1, size) : bytes(2, size)))
  return bytes(field, bytes(1, name), bytes(2, bytes(1, int(1, FLOAT), bytes(2, ...dimensions))))
}

/**
 * The beginning of a model file of `size` bytes. The rest is its description, which is all zeros, so a file that is
 * lengthened to the size is the whole model.
 */
export const onnxFile = ({ input, output, weights, nodes, metadata }: OnnxModel, size: number): Buffer => {
  const graph = [...nodes.map(node), bytes(2, 'tones'), ...Object.entries(weights).map(weight)]
  const model = Buffer.concat([
    int(1, 7), // IR version
    bytes(7, ...graph, port(11, 'x', input), port(12, 'y', output)),
    bytes(8, int(2, 13)), // operator set
    ...Object.entries(metadata).map(([key, value]) => bytes(14, bytes(1, key), bytes(2, String(value)))),
    varint((6 << 3) | 2),
  ])
  const room = size - model.length
  return Buffer.concat([model, varint(room - varint(room).length)])
}
