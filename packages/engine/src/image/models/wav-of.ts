const HEADER_BYTES = 44

/** Adds a WAV header to raw 16-bit samples. */
export const wavOf = (samples: Uint8Array, rate: number, channels: number): Uint8Array => {
  const wav = Buffer.alloc(HEADER_BYTES + samples.length)
  wav.write('RIFF\0\0\0\0WAVEfmt \x10\0\0\0\x01', 'latin1')
  wav.writeUInt32LE(wav.length - 8, 4)
  wav.writeUInt16LE(channels, 22)
  wav.writeUInt32LE(rate, 24)
  wav.writeUInt32LE(rate * channels * 2, 28)
  wav.writeUInt16LE(channels * 2, 32)
  wav.writeUInt16LE(16, 34)
  wav.write('data', 36, 'latin1')
  wav.writeUInt32LE(samples.length, 40)
  wav.set(samples, HEADER_BYTES)
  return wav
}
