/*
 * Drives `createBand` with a surface that records what it is told to show. Each step waits for its
 * drawing, so the record has the order of the steps.
 */
import { expect, test } from 'vitest'
import { createBand } from './band'

test('the band follows the holder, names only its application, and stops whoever holds the lease at the click', async () => {
  const seen: unknown[] = []
  const stopped: string[] = []
  const clicks: (() => void)[] = []
  const surface = {
    destroyed: false,
    show: async (app: string | null, { x, y }: { x: number; y: number }) => void seen.push([app, x, y]),
    hide: async () => void seen.push('hidden'),
  }
  const band = createBand({
    make: async (onStop) => {
      clicks.push(onStop)
      return surface
    },
    area: async () => ({ x: 100, y: 30, width: 1001, height: 800 }),
    stop: (key) => stopped.push(key),
  })
  const steps = [
    () => band.setHolder('a'),
    () => band.showApp('b', '메신저'),
    () => band.showApp('a', '메모'),
    () => band.showApp('a', '메모'),
    () => band.setHolder('b'),
    () => clicks[0]?.(),
    () => band.setHolder(null),
    () => clicks[0]?.(),
  ]
  for (const step of steps) {
    step()
    await band.rendered()
  }
  // x is 100 + (1001 - 490) / 2 = 355.5, rounded to 356, and y is 30 + 8 = 38. Steps two and four
  // draw nothing: "b" is not the holder, and the name is unchanged.
  expect(seen).toEqual([[null, 356, 38], ['메모', 356, 38], [null, 356, 38], 'hidden'])
  expect([stopped, clicks.length]).toEqual([['b'], 1])

  // A destroyed surface must be replaced, so `make` runs a second time.
  surface.destroyed = true
  band.setHolder('a')
  await band.rendered()
  expect(clicks).toHaveLength(2)
})
