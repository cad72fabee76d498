import { expect, test } from 'vitest'
import skill from '../../../../plugins/pelmoria/skills/whiteboards/SKILL.md?raw'
import { type BoardFile, parseBoard, serializeBoard, titleOf } from './board-file'
import { boardBounds, layoutBoard, moveOps, newNotePoint } from './board-layout'
import { applyBoardOp, type BoardOp, boardChanges, editedBoardText } from './board-ops'
import { boardToMarkdown, selectionPrompt } from './board-text'

const read = (content: object) => parseBoard(JSON.stringify(content)) as BoardFile
const noteOf = (note: object) => read({ notes: [note] }).notes[0]
const group = (id: string, more = {}) => ({ id, ...more })
const members = (id: string, count: number) => Array.from({ length: count }, () => ({ group: id }))

test("the skill's example needs no repair, and may begin with a byte-order mark", () => {
  const [, text = ''] = /```json\n(.+)```/s.exec(skill) ?? []
  expect(parseBoard(`\uFEFF${text}`)).toEqual(JSON.parse(text))
})

test.each([
  ['{', 'JSON으로 읽지 못했어요'],
  ['[]', 'JSON 객체가 아니에요'],
  ['null', 'JSON 객체가 아니에요'],
])('%s is unreadable and never edited', (text, error) => {
  expect(parseBoard(text)).toEqual({ error })
  expect(editedBoardText(text, [{ op: 'title', title: 'a' }])).toBe(null)
  expect(titleOf({ name: 'plan.JSON', text, updatedAt: 1 })).toBe('plan')
})

test('entries without an id of their own get one that the file does not name', () => {
  const { notes, groups } = read({
    groups: [7, {}],
    notes: [{ id: 'x' }, { id: 'x' }, { id: 'n1' }, 3, '글', { id: 'g1' }],
  })
  expect([...groups, ...notes].map(({ id }) => id)).toEqual(['g2', 'x', 'n2', 'n1', 'n3', 'g1'])
  expect([groups[0]?.title, notes[3]]).toEqual(['묶음', { id: 'n3', text: '글', color: 'yellow' }])
})

test.each([
  [{ color: 'Blue' }, { color: 'purple' }],
  [{ color: 'Green' }, {}],
  [{ color: 'constructor' }, {}],
  [{ due: ' 2025-03-01 ' }, { due: '2025-03-01' }],
  [{ due: '2025-3-1', owner: ' ', done: 1, group: 'gone', x: '1' }, {}],
  [
    { x: -1.5, y: 2.5, more: [1] },
    { x: -1, y: 3, more: [1] },
  ],
])('the note %j reads as %j', (note, expected) =>
  expect(noteOf(note)).toStrictEqual({ id: 'n1', text: '', color: 'yellow', ...expected }),
)

test('fields keep their order, and unknown ones are written back', () => {
  const text = serializeBoard(read({ error: 1, notes: [{ color: 'red', by: 'ai', text: 'a' }] }))
  expect(text.replace(/\s/g, '')).toBe(
    '{"error":1,"notes":[{"color":"red","by":"ai","text":"a","id":"n1"}],"title":"","groups":[]}',
  )
  expect(text.endsWith('\n}\n')).toBe(true)
})

test('a save keeps what the screens cut off, and an operation that does not apply writes nothing', () => {
  const long = { text: 'x'.repeat(3000), owner: 'o'.repeat(70), due: '다음 주' }
  const text = JSON.stringify({ notes: [long, ...Array(599).fill('메모')] })
  const shown = parseBoard(text) as BoardFile
  expect([shown.notes.length, shown.notes[0]?.text.length]).toEqual([500, 2000])

  const { notes } = JSON.parse(
    editedBoardText(text, [{ op: 'move', places: [{ id: 'n1', x: 1, y: 2 }] }]) ?? '',
  )
  expect([notes.length, notes[0]]).toMatchObject([600, { ...long, x: 1, y: 2 }])

  const misses: BoardOp[] = [
    { op: 'edit', id: 'gone', patch: { text: 'a' } },
    { op: 'move', places: [{ id: 'gone', x: 0, y: 0 }] },
    { op: 'remove', ids: ['gone'] },
    { op: 'editGroup', id: 'gone', x: 1 },
    { op: 'removeGroup', id: 'gone' },
  ]
  for (const op of misses) expect(applyBoardOp(shown, op)).toBe(shown)
  expect(editedBoardText(text, misses)).toBe(null)
})

test('operations change a copy, and the changes name what they touched', () => {
  const board = read({ groups: [{}], notes: [{ x: 1, y: 2, owner: '민지', done: true, group: 'g1' }, 'b'] })
  const original = structuredClone(board)
  const after = (op: BoardOp) => applyBoardOp(board, op)

  expect(after({ op: 'add', text: 'c', x: 0.6, y: 0, group: 'gone' }).notes[2]).toStrictEqual({
    id: 'n4',
    text: 'c',
    x: 1,
    y: 0,
    color: 'yellow',
  })
  const twice = ['c', 'd'].reduce((now, text) => applyBoardOp(now, { op: 'add', text, x: 9, y: 9 }), board)
  expect(twice.notes.slice(2)).toMatchObject([
    { x: 9, y: 9 },
    { x: 33, y: 33 },
  ])
  const edited = after({
    op: 'edit',
    id: 'n1',
    patch: { owner: ' ', group: null, done: false, due: '2025-01-02' },
  })
  expect(edited.notes[0]).toStrictEqual({
    id: 'n1',
    text: '',
    color: 'yellow',
    x: 1,
    y: 2,
    due: '2025-01-02',
  })
  const grouped = after({ op: 'addGroup', title: ' ', ids: ['n1'] })
  expect([grouped.groups[1], grouped.notes[0]?.group, grouped.notes[0]?.x]).toEqual([
    { id: 'g4', title: '묶음' },
    'g4',
    undefined,
  ])
  expect(applyBoardOp(grouped, { op: 'addGroup', title: '묶음', ids: ['n1'] })).toBe(grouped)
  expect(after({ op: 'removeGroup', id: 'g1' }).notes[0]).not.toHaveProperty('group')
  const restore: BoardOp = { op: 'restore', notes: [...board.notes.entries()].slice(0, 1) }
  expect(applyBoardOp(after({ op: 'remove', ids: ['n1'] }), restore)).toEqual(board)
  expect(after(restore)).toEqual(board)
  const reused = after({ op: 'edit', id: 'n1', patch: { text: 'added since' } })
  expect(applyBoardOp(reused, restore).notes.map(({ text }) => text)).toEqual(
    expect.arrayContaining([board.notes[0]?.text, 'added since']),
  )

  expect([
    boardChanges(undefined, edited),
    boardChanges(board, edited),
    boardChanges(board, grouped),
  ]).toEqual([new Set(), new Set(['n1']), new Set(['n1', 'g4'])])
  expect(board).toEqual(original)
})

test('groups stand on shelves, with the loose notes in rows below', () => {
  const ids = ['a', 'b', 'c']
  const { groups, notes } = layoutBoard(
    read({ groups: ids.map((id) => group(id)), notes: [...members('b', 1), ...Array(5).fill('')] }),
  )
  expect([...groups.values()]).toEqual([0, 212, 424].map((y) => ({ x: 0, y, w: 400, h: 180 })))
  expect(['n1', 'n2', 'n5', 'n6'].map((id) => notes.get(id))).toEqual([
    { x: 16, y: 248 },
    { x: 0, y: 652 },
    { x: 576, y: 652 },
    { x: 0, y: 780 },
  ])
})

test('a placed group pushes others down, and a placed member leaves a hole', () => {
  const { groups, notes } = layoutBoard(
    read({
      groups: [group('a', { w: 50 }), group('b', { x: 10, y: 10 }), group('c', { x: 20, y: 20 })],
      notes: [{ group: 'a', x: 900, y: 0 }, ...members('a', 4)],
    }),
  )
  expect([...groups.values()]).toMatchObject([{ y: 434, w: 400, h: 436 }, { y: 10 }, { y: 222 }])
  expect([notes.get('n1'), notes.get('n2')]).toEqual([
    { x: 900, y: 0 },
    { x: 208, y: 470 },
  ])
})

test('the bounds hold the origin, and a new note goes under everything', () => {
  const board = read({ notes: [{ x: -100, y: 40 }] })
  expect([boardBounds(board), newNotePoint(board), newNotePoint(read({}))]).toEqual([
    { x: -100, y: 0, w: 452, h: 152 },
    { x: 0, y: 184 },
    { x: 0, y: 32 },
  ])
})

test('a dragged group takes along its placed notes that were not dragged themselves', () => {
  const placed = { group: 'g', x: 20, y: 40 }
  const board = read({ groups: [group('g')], notes: [placed, placed, { group: 'g' }] })
  expect(
    moveOps(board, [
      { id: 'g', type: 'theme', x: 100, y: 10 },
      { id: 'n2', type: 'note', x: 1, y: 2 },
    ]),
  ).toEqual([
    { op: 'editGroup', id: 'g', x: 100, y: 10 },
    {
      op: 'move',
      places: [
        { id: 'n1', x: 120, y: 50 },
        { id: 'n2', x: 1, y: 2 },
      ],
    },
  ])
})

test('a whiteboard is written out as a document and as a request', () => {
  const board = read({
    groups: [group('g', { title: '홍보' }), group('empty')],
    notes: [
      { text: 'a |\n b', group: 'g', owner: '민지|준호' },
      { due: '2025-03-01', done: true },
    ],
  })
  expect(boardToMarkdown(board)).toBe(`# 화이트보드

## 홍보

- [ ] a | b — 담당 민지|준호

## 그 밖의 메모

- [x] (빈 메모) — 기한 2025-03-01

## 일정

| 할 일 | 담당 | 기한 | 완료 |
| --- | --- | --- | --- |
|  |  | 2025-03-01 | ✓ |
| a \\| b | 민지\\|준호 |  |  |
`)
  expect(selectionPrompt('a.json', board, ['n1', 'g'])).toBe(
    '화이트보드 a.json에서 고른 메모 1개:\n- n1: a | b (묶음: 홍보)\n\n이 메모들만 대상으로: ',
  )
})
