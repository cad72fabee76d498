/**
 * Buffers of encoded media that can be transferred to another thread instead of copied. Small ones are skipped: Node
 * keeps many of them in one pool.
 */
export const buffersIn = (value: unknown): ArrayBuffer[] => {
  if (ArrayBuffer.isView(value)) {
    return value.buffer instanceof ArrayBuffer && value.byteLength === value.buffer.byteLength
      ? [value.buffer]
      : []
  }
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(buffersIn) : []
}
