/*
 * Pins the limits of `EditHistory` and how histories move along with renamed files.
 */
import { expect, test } from 'vitest'
import { EditHistory } from './edit-history'

test('a file keeps 50 steps, and 40 files keep theirs', () => {
  const history = new EditHistory()
  for (let n = 0; n < 40; n++) history.push(`file ${n}`, 'old', 'new')
  // Also makes file 0 the latest one, so file 1 is the oldest when file 40 arrives.
  for (let n = 0; n < 60; n++) history.push('file 0', `${n}`, `${n + 1}`)
  history.push('file 40', 'old', 'new')
  expect([1, 2].map((n) => history.undo(`file ${n}`, 'new'))).toEqual([null, 'old'])

  // Of its 61 steps the last 50 remain, from 10→11 to 59→60.
  for (let n = 60; n > 10; n--) expect(history.undo('file 0', `${n}`)).toBe(`${n - 1}`)
  expect(history.undo('file 0', '10')).toBeNull()
  // The failed undo before this found no step, which leaves the redo steps in place.
  expect(history.redo('file 0', '10')).toBe('11')
})

test('histories follow renamed files, and a file without one clears that of its new name', () => {
  const history = new EditHistory()
  for (const name of ['a', 'b', 'c']) history.push(name, `old ${name}`, 'new')
  history.move([
    ['a', 'b'],
    ['b', 'a'],
    ['unedited', 'c'],
  ])
  expect(['a', 'b', 'c'].map((name) => history.undo(name, 'new'))).toEqual(['old b', 'old a', null])
})
