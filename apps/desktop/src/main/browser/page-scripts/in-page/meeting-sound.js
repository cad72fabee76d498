// @ts-nocheck -- runs in a page; the process is compiled without the types of the DOM

/**
 * Mixes the sound of the live streams that the page plays, and offers it in blocks in the global variable `name`.
 * Returns the sample rate.
 */
export function mixSound(name, blockSamples) {
  const context = new AudioContext()
  const mix = context.createScriptProcessor(blockSamples, 1, 1)
  mix.connect(context.destination) // an unconnected processor does not run; its own output is silent
  const sources = new Map()
  const updateSources = () => {
    const players = [...document.querySelectorAll('audio, video')].filter((player) => !player.muted)
    const tracks = new Set(players.flatMap((player) => player.srcObject?.getAudioTracks?.() ?? []))
    for (const [track, source] of sources) {
      if (tracks.has(track)) continue
      source.disconnect()
      sources.delete(track)
    }
    for (const track of tracks) {
      if (sources.has(track)) continue
      sources.set(track, context.createMediaStreamSource(new MediaStream([track])))
      sources.get(track).connect(mix)
    }
  }
  const blocks = []
  let wake = () => {}
  mix.onaudioprocess = ({ inputBuffer }) => {
    updateSources()
    blocks.push(btoa(String.fromCharCode(...new Uint8Array(inputBuffer.getChannelData(0).slice().buffer))))
    wake()
  }
  globalThis[name] = {
    next: async () => {
      if (blocks.length === 0) await new Promise((resolve) => (wake = resolve))
      return blocks.splice(0)
    },
    stop: () => {
      context.close()
      wake()
    },
  }
  updateSources()
  context.resume()
  return context.sampleRate
}
