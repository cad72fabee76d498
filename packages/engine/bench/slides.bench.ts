import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { type DeckRef, MAX_FRAME_NAMES } from '@pelmoria/contract'
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import { createEngine } from '../src/assembly/create-engine'

const root = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))

const zunDir = path.join(root, 'assistant')
const engine = createEngine({ dataDir: path.join(root, 'data'), pcId: 'pc', deps: { zunDir } })
export const close = () => engine.stop()

for (const slides of [10, 200]) writeSampleDeck(zunDir, { deck: `of-${slides}`, slides })

/** Opens a deck; returns the number of its slides. */
type Open = (ref: DeckRef) => Promise<number>

const whole: Open = async (ref) => (await engine.call('slides.read', ref)).frames.length

const inPieces: Open = async (ref) => {
  const waiting = (await engine.call('slides.outline', ref)).slides.map(({ name }) => name)
  let count = 0
  while (waiting.length > 0) {
    const names = waiting.splice(0, MAX_FRAME_NAMES)
    count += (await engine.call('slides.frames', { ...ref, names })).frames.length
  }
  return count
}

/**
 * Opens the deck repeatedly until 200 slides have been read. In a shorter measurement, random pauses of the machine
 * would distort the result.
 */
const timeFor200 = async (open: Open, slides: number): Promise<number> => {
  const begin = performance.now()
  for (let opened = 0; opened < 200; opened += slides) {
    const count = await open({ sessionKey: 'zun:pc', deck: `of-${slides}` })
    if (count !== slides) throw new Error(`${count} of ${slides} slides came`)
  }
  return performance.now() - begin
}

/** The median of nine rounds, after one that only loads the code. */
const longAgainstShort = (open: Open) => ({
  aim: 100,
  unit: '%',
  run: async () => {
    const ratios: number[] = []
    for (let round = 0; round < 10; round++) {
      ratios.push((await timeFor200(open, 200)) / (await timeFor200(open, 10)))
    }
    return 100 * (ratios.slice(1).sort((a, b) => a - b)[4] ?? Number.NaN)
  },
})

export default {
  'a slide of a deck of 200 against one of 10, read whole': longAgainstShort(whole),
  'a slide of a deck of 200 against one of 10, read in pieces': longAgainstShort(inPieces),
}
