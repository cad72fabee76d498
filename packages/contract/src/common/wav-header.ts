/** The 44 bytes in front of a WAV file's 16-bit samples. */
export const wavHeader = (dataBytes: number, rate: number, channels = 1): Uint8Array => {
  const start = 'RIFF\0\0\0\0WAVEfmt \x10\0\0\0\x01\0' // 16 bytes of format follow, for uncompressed samples
  const header = new TextEncoder().encode(`${start.padEnd(36, '\0')}data\0\0\0\0`)
  const view = new DataView(header.buffer, header.byteOffset)
  view.setUint32(4, 36 + dataBytes, true)
  view.setUint16(22, channels, true)
  view.setUint32(24, rate, true)
  view.setUint32(28, rate * channels * 2, true)
  view.setUint16(32, channels * 2, true)
  view.setUint16(34, 16, true)
  view.setUint32(40, dataBytes, true)
  return header
}
