// The browser cannot capture the sound of an embedded page. So a script in the call's page mixes the sound of its media
// players.
import { randomUUID } from 'node:crypto'
import type { SoundBlock } from '@pelmoria/contract'
import type { PageHandle } from '../platform'
import { mixSound } from './page-scripts/in-page/meeting-sound.js'

const world = 'pelmoria-meeting'
const BLOCK_SAMPLES = 4096

/** Calls `onSound` with each block of the call's sound, and with null when the page is gone. Returns the stop function. */
export async function listenToMeeting(
  page: PageHandle,
  onSound: (block: SoundBlock | null) => void,
): Promise<() => void> {
  const name = randomUUID()
  const sampleRate = await page.run<number>(`(${mixSound})('${name}', ${BLOCK_SAMPLES})`, {
    world,
    gesture: true,
  })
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
