// Runs on the audio thread, so no sound is lost while the page is busy. Its output stays silent.
const BLOCK_FRAMES = 4096

registerProcessor(
  'blocks',
  class extends AudioWorkletProcessor {
    block = new Float32Array(BLOCK_FRAMES)
    filled = 0

    process([[input]], [[output]]) {
      if (input) this.block.set(input, this.filled)
      this.filled += output.length
      if (this.filled === BLOCK_FRAMES) {
        // The time is taken here, since a busy page receives the block late.
        this.port.postMessage({ samples: this.block, at: Date.now() }, [this.block.buffer])
        this.block = new Float32Array(BLOCK_FRAMES)
        this.filled = 0
      }
      return true
    }
  },
)
