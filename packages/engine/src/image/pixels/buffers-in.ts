/** The memory of encoded media, which moves to another thread instead of being copied. Small ones share theirs. */
export const buffersIn = (value: unknown): ArrayBuffer[] => {
  if (ArrayBuffer.isView(value)) {
    return value.buffer instanceof ArrayBuffer && value.byteLength === value.buffer.byteLength
      ? [value.buffer]
      : []
  }
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(buffersIn) : []
}
