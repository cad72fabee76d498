// Writes a model in the ONNX format, which is protocol buffers. The numbers are the field numbers of onnx.proto.

const varint = (value: number): Buffer => {
  const bytes: number[] = []
  for (let rest = BigInt.asUintN(64, BigInt(value)); ; rest >>= 7n) {
    if (rest < 128n) return Buffer.from([...bytes, Number(rest)])
    bytes.push(Number(rest & 127n) | 128)
  }
}

const intField = (field: number, value: number): Buffer => Buffer.concat([varint(field << 3), varint(value)])

/** A field of wire type 2: the length, then the bytes. */
const bytesField = (field: number, ...parts: (Uint8Array | string)[]): Buffer => {
  const body = Buffer.concat(parts.map((part) => Buffer.from(part)))
  return Buffer.concat([varint((field << 3) | 2), varint(body.length), body])
}

const FLOAT = 1
const ATTRIBUTE_TYPE = { int: 2, ints: 7 }

/** A dimension is a size, or the name of one that varies. */
type Shape = (number | string)[]
type Node = [op: string, inputs: string[], output: string, attributes?: Record<string, number | number[]>]

/** A model with the input "x" and the output "y". */
export interface OnnxModel {
  input: Shape
  output: Shape
  weights: Record<string, { shape: number[]; values: number[] }>
  nodes: Node[]
  metadata: Record<string, string | number>
}

const attribute = ([name, value]: [string, number | number[]]) =>
  Array.isArray(value)
    ? bytesField(
        5,
        bytesField(1, name),
        ...value.map((one) => intField(8, one)),
        intField(20, ATTRIBUTE_TYPE.ints),
      )
    : bytesField(5, bytesField(1, name), intField(3, value), intField(20, ATTRIBUTE_TYPE.int))

const node = ([op, inputs, output, attributes = {}]: Node) =>
  bytesField(
    1,
    ...inputs.map((name) => bytesField(1, name)),
    bytesField(2, output),
    bytesField(4, op),
    ...Object.entries(attributes).map(attribute),
  )

const weight = ([name, { shape, values }]: [string, OnnxModel['weights'][string]]) =>
  bytesField(
    5,
    ...shape.map((size) => intField(1, size)),
    intField(2, FLOAT),
    bytesField(8, name),
    bytesField(9, new Uint8Array(new Float32Array(values).buffer)),
  )

const port = (field: number, name: string, shape: Shape) => {
  const dimensions = shape.map((size) =>
    bytesField(1, typeof size === 'number' ? intField(1, size) : bytesField(2, size)),
  )
  return bytesField(
    field,
    bytesField(1, name),
    bytesField(2, bytesField(1, intField(1, FLOAT), bytesField(2, ...dimensions))),
  )
}

/**
 * The beginning of a model file of `size` bytes. Its last field is a text that fills the rest. So lengthening the file
 * with zeros to that size makes it a valid model.
 */
export const onnxFile = ({ input, output, weights, nodes, metadata }: OnnxModel, size: number): Buffer => {
  const graph = [...nodes.map(node), bytesField(2, 'tones'), ...Object.entries(weights).map(weight)]
  const model = Buffer.concat([
    intField(1, 7), // IR version
    bytesField(7, ...graph, port(11, 'x', input), port(12, 'y', output)),
    bytesField(8, intField(2, 13)), // operator set
    ...Object.entries(metadata).map(([key, value]) =>
      bytesField(14, bytesField(1, key), bytesField(2, String(value))),
    ),
    varint((6 << 3) | 2),
  ])
  const room = size - model.length
  return Buffer.concat([model, varint(room - varint(room).length)])
}
