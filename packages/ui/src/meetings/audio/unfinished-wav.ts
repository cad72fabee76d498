const HEADER_BYTES = 4096
const MAX_SIZE = 0xffffffff

/**
 * Repairs a WAV file whose recorder was interrupted: its header has zeros for the sizes, and everything after the
 * header is sound. Returns other files unchanged.
 */
export const withWavSizes = async (file: Blob): Promise<Blob> => {
  const header = await file.slice(0, HEADER_BYTES).arrayBuffer()
  const view = new DataView(header)
  const tagAt = (at: number) => String.fromCharCode(...new Uint8Array(header, at, 4))
  if (header.byteLength < 44 || tagAt(0) !== 'RIFF' || tagAt(8) !== 'WAVE') return file
  for (let at = 12; at + 8 <= header.byteLength; ) {
    const size = view.getUint32(at + 4, true)
    if (tagAt(at) === 'data') {
      if (size > 0) return file
      view.setUint32(4, Math.min(file.size - 8, MAX_SIZE), true)
      view.setUint32(at + 4, Math.min(file.size - at - 8, MAX_SIZE), true)
      return new Blob([header, file.slice(header.byteLength)])
    }
    at += 8 + size + (size % 2)
  }
  return file
}
