/*
 * Runs a reorder in a separate process that is stopped at a later step each time, then reads the
 * deck through `slides.read`. The reading must repair whatever was left: a mixed order, a lost
 * slide or a leftover hidden file fails the test.
 */
import path from 'node:path'
import { writeFiles } from '@pelmoria/stand-ins/idle-repository'
import { expect, test } from 'vitest'
import { openDeck, readFiles } from '../../testing/deck-fixture'
import { testProgram } from '../../testing/test-program'
import { runProcess } from '../process'

const TAG = '0123456789ab'

test('killed at every step of a reorder, the deck is read in its old order or in the new one', async () => {
  const program = await testProgram('killed-reorder.ts')
  const { root, call } = openDeck(null)
  const orders: string[] = []
  // Each round uses a fresh deck. The first run that exits with code 0 ends the loop, and its
  // order is the last of the eight "CAB" entries.
  for (let step = 0, finished = false; !finished; step++) {
    const deck = `step-${step}`
    const dir = path.join(root, deck)
    writeFiles(dir, { '01.html': 'A', '02.html': 'B', '03.html': 'C' })
    const { code, stderr } = await runProcess(process.execPath, [program, dir, String(step)])
    expect(stderr).toBe('')
    finished = code === 0

    const { frames } = await call('slides.read', { deck })
    orders.push(frames.map(({ html }) => html).join(''))
    expect(Object.keys(readFiles(dir)).sort()).toEqual(['01.html', '02.html', '03.html'])
  }
  // In the first seven steps the old order still holds: three new file times, three hidden names and the plan. Then
  // come three links, three unlinks and the removal of the plan.
  expect(orders).toEqual([...Array(7).fill('ABC'), ...Array(8).fill('CAB')])
}, 90_000)

test('a hidden slide whose name the agent has taken meanwhile comes back beside it', async () => {
  const { call, files } = openDeck({
    '01.html': 'new',
    [`.01.html.${TAG}.reorder`]: 'old',
    [`.${TAG}.reorder-plan`]: '{"01.ht',
  })
  // The plan is cut off and cannot be parsed, so the hidden slide returns under its old name plus
  // the tag.
  expect((await call('slides.decks')).decks).toMatchObject([{ slides: 2 }])
  expect(files()).toEqual({ '01.html': 'new', [`01-${TAG}.html`]: 'old' })
})
