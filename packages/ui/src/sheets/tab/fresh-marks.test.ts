/*
 * Feeds versions of one file to `FreshMarks` and checks which cells end up marked, and that
 * clearing one mark keeps the other.
 */
import { expect, test } from 'vitest'
import { sheetOf } from '../../../testing/sheet-files'
import { FreshMarks } from './fresh-marks'

test("only the other writer's cells are marked, in whatever order the versions arrive", () => {
  const marks = new FreshMarks()
  const see = (cells: object, updatedAt?: number) =>
    marks.record('a.json', JSON.stringify(cells), sheetOf({ name: 't', cells }), updatedAt)

  see({ A1: 1 }, 1)
  see({ A1: 1, B1: 'agent' }) // handed back by a conflict
  const merged = { A1: 'person', B1: 'agent' }
  marks.setOwnText(JSON.stringify(merged))
  see(merged, 3)
  // Time 2 is before the recorded 3, so this version is dropped. Otherwise the next comparison
  // would start from it and mark `t!A1` too.
  see({ A1: 1, B1: 'agent' }, 2) // a slow listing
  see({ ...merged, C1: 'agent' }, 4)
  expect([...marks.of('a.json')]).toEqual(['t!B1', 't!C1'])
  expect(marks.of('b.json').size).toBe(0)

  marks.clear('a.json', 't!B1')
  expect([...marks.of('a.json')]).toEqual(['t!C1'])
})
