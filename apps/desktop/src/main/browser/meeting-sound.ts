// The browser cannot capture the sound of an embedded page. So a script in the call's page mixes the sound of its media
// players.
import { randomUUID } from 'node:crypto'
import type { SoundBlock } from '@pelmoria/contract'
import type { PageHandle } from '../platform'

const world = 'pelmoria-meeting'
const BLOCK_SAMPLES = 4096

const startJs = (name: string) => `{
  const context = new AudioContext()
  const mix = context.createScriptProcessor(${BLOCK_SAMPLES}, 1, 1)
  mix.connect(context.destination) // it runs only so, and adds nothing to what is heard
  const sources = new Map()
  const findTracks = () => {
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
    findTracks()
    blocks.push(btoa(String.fromCharCode(...new Uint8Array(inputBuffer.getChannelData(0).slice().buffer))))
    wake()
  }
  globalThis['${name}'] = {
    next: async () => {
      if (blocks.length === 0) await new Promise((resolve) => (wake = resolve))
      return blocks.splice(0)
    },
    stop: () => {
      context.close()
      wake()
    },
  }
  findTracks()
  context.resume()
  context.sampleRate
}`

/** Calls `onSound` with each block of the call's sound, and with null when the page is gone. Returns the stop function. */
export async function listenToMeeting(
  page: PageHandle,
  onSound: (block: SoundBlock | null) => void,
): Promise<() => void> {
  const name = randomUUID()
  const sampleRate = await page.run<number>(startJs(name), { world, gesture: true })
  let stopped = false
  const forwardBlocks = async () => {
    while (!stopped) {
      for (const block of await page.run<string[]>(`globalThis['${name}'].next()`, { world })) {
        const samples = new Float32Array(Uint8Array.from(Buffer.from(block, 'base64')).buffer)
        if (!stopped) onSound({ samples, sampleRate })
      }
    }
  }
  forwardBlocks().catch(() => stopped || onSound(null))
  return () => {
    stopped = true
    page.run(`globalThis['${name}'].stop()`, { world }).catch(() => {}) // the script has ended with its page
  }
}
