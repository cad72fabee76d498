import { afterEach, expect, test, vi } from 'vitest'
import { itemAt, movedTo, slideOf } from '../../../testing/slide-records'
import { moveEdits, type SelectionChange } from '../props'
import { editorKeyOf } from './editor-keys'
import { fitScale, layoutOf, moveItem, stripOf } from './measures'
import { NUDGE_SETTLE_MS, NudgeWriter } from './nudge-writer'
import { SelectionChanges } from './selection-changes'

afterEach(() => void vi.useRealTimers())

test('the strip follows the width until the person chooses', () => {
  expect([0, 500, 800, 1200].map((width) => Object.values(stripOf(width, undefined)))).toEqual([
    [false, 144],
    [true, 88],
    [false, 88],
    [false, 144],
  ])
  expect([stripOf(500, 'open').folded, stripOf(1200, 'folded').folded]).toEqual([false, true])
})

test('a low editor leaves its height to the stage', () => {
  const sharing = { width: 520, height: 320 }
  expect(layoutOf(sharing, undefined)).toMatchObject({ low: true, panelOpen: false })
  expect(layoutOf(sharing, true)).toMatchObject({ panelOpen: true, panelBelow: false })
  expect(layoutOf({ width: 900, height: 320 }, undefined).panelOpen).toBe(true)
  expect(layoutOf({ width: 520, height: 700 }, undefined)).toEqual({
    low: false,
    panelOpen: true,
    panelBelow: true,
  })
})

test('the slide fits the stage, down to a least scale', () => {
  expect([fitScale(976, 556, 1920, 1080, 8), fitScale(16, 556, 1920, 1080, 8)]).toEqual([0.5, 0.05])
})

test('an item moves within its list only', () => {
  const list = ['a', 'b', 'c']
  expect(moveItem(list, 0, 2)).toEqual(['b', 'c', 'a'])
  for (const to of [-1, 0, 3]) expect(moveItem(list, 0, to)).toBe(list)
})

test.each([
  [{ key: 'ㅊ', code: 'KeyC' }, 'comment'],
  [{ key: 'ㅑ', code: 'KeyI' }, 'panel'],
  [{ key: 'c', ctrlKey: true }, undefined],
  [{ key: 'Z', metaKey: true, shiftKey: true }, 'redo'],
  [{ key: 'y', ctrlKey: true }, 'redo'],
  [{ key: 'ㅇ', code: 'KeyD', ctrlKey: true }, 'duplicate'],
  [{ key: 'D', ctrlKey: true, shiftKey: true }, undefined],
  [{ key: 'ArrowUp', altKey: true }, undefined],
  [{ key: 'Delete' }, 'delete'],
])('the key %j means %s', (press, meaning) => {
  const plain = { code: '', ctrlKey: false, metaKey: false, altKey: false, shiftKey: false }
  expect(editorKeyOf({ ...plain, ...press })).toBe(meaning)
})

const PAGE = slideOf('01.html', '<p>', 1)
const ITEMS = [itemAt(1, { tx: 5 }), itemAt(2)]
const BOLD = { at: 1, edit: { style: { 'font-weight': '700' } } }

const writing = () => {
  vi.useFakeTimers()
  const send = vi.fn(async () => {})
  return { sent: send.mock.calls, writer: new NudgeWriter(send) }
}

test('arrow keys add up to one write against the version of the first key', async () => {
  const { writer, sent } = writing()
  for (const [updatedAt, dx] of [1, 1, 10].entries()) {
    writer.nudge({ ...PAGE, updatedAt: updatedAt + 1 }, ITEMS, dx, 0)
    await vi.advanceTimersByTimeAsync(NUDGE_SETTLE_MS - 1)
  }
  await vi.runAllTimersAsync()
  for (const dx of [1, -1]) writer.nudge(PAGE, ITEMS, dx, 0)
  await vi.runAllTimersAsync()
  expect(sent).toEqual([[PAGE, [movedTo(1, 17, 0), movedTo(2, 12, 0)]]])
})

test('a change takes a pending move along, and one during a write follows it', async () => {
  const { writer, sent } = writing()
  writer.nudge(PAGE, ITEMS, 0, 1)
  writer.write(PAGE, [BOLD, movedTo(2, 40, 40)])
  writer.write(PAGE, [BOLD])
  await vi.runAllTimersAsync()
  expect(sent).toEqual([
    [PAGE, [movedTo(1, 5, 1), BOLD, movedTo(2, 40, 40)]],
    [PAGE, [BOLD]],
  ])
  expect(writer.isWriting).toBe(false)
})

const moveBy =
  (dx: number, dy: number): SelectionChange =>
  (items) =>
    moveEdits(items, dx, dy)

test('a change waits until the elements are measured, but not when others are selected', () => {
  const written: unknown[] = []
  const changes = new SelectionChanges(PAGE, [itemAt(1)], (page, edits) => written.push([page, edits]))
  changes.add(moveBy(10, 0))
  changes.writeNext()
  for (const change of [moveBy(0, 0), moveBy(0, 20), moveBy(5, 0)]) changes.add(change)
  const next = slideOf('01.html', '<p style>', 2)
  changes.setMeasured(next, [itemAt(4, { tx: 11 })])
  changes.writeNext()
  changes.end()
  changes.add(moveBy(0, 1))
  expect(written).toEqual([
    [PAGE, [movedTo(1, 10, 0)]],
    [next, [movedTo(4, 11, 20)]],
    [next, [movedTo(4, 16, 20)]],
    [next, [movedTo(4, 16, 21)]],
  ])
})
