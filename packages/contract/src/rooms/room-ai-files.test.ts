/*
 * Checks that the message about an AI answer's files parses back, that near misses count as
 * ordinary messages, and which names pass.
 */
import { expect, test } from 'vitest'
import { roomAiFileOk, roomAiFilesBody, roomAiFilesNote } from './room-ai-files'

test('the note about changed files reads back as it was written', () => {
  expect(roomAiFilesNote(roomAiFilesBody([]))).toEqual({ note: null })
  // The comma must go because ", " separates the names in the note.
  const body = roomAiFilesBody(['표, 최종.xlsx', 'a\u200bb.pdf'])
  expect(roomAiFilesNote(body)).toEqual({
    note: '승인 뒤 바뀌어 올리지 않았어요: 표_ 최종.xlsx, a_b.pdf',
  })
})

test.each([
  'AI가 만든 파일 ',
  'AI가 만든 파일\n승인 뒤 바뀌어 올리지 않았어요: a.pdf\n더',
  'AI가 만든 파일\n승인 뒤 바뀌어 올리지 않았어요: a.exe',
  'AI가 만든 파일\n승인 뒤 바뀌어 올리지 않았어요: ',
  'AI가 만든 파일\n여기로 오세요: a.pdf',
])('a person who writes %j is no AI', (body) => {
  expect(roomAiFilesNote(body)).toBeNull()
})

test('only documents and media go into a room by themselves', () => {
  // A name needs something before its last period, so ".pdf" at index 0 fails.
  expect(['a.PDF', 'b.hwpx', '.pdf', 'run.sh', 'pdf'].map(roomAiFileOk)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})
