/*
 * Runs the file rules of team rooms against real files on disk: folders are filled with files of
 * given sizes, links are added, and the resulting cards are compared word for word. A file to post
 * is judged by its real path and the folders open at that moment, a file for an answer also by its
 * time. The last table shortens cards without touching the disk.
 */
import {
  linkSync,
  mkdirSync,
  realpathSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { roomAttachCard } from './attached-files'
import { fitCard } from './file-card'
import { checkRoomFile, roomFilesCard } from './posted-files'

const MB_100 = 104_857_600
const isSecret = (file: string) => file.endsWith('.key') || file.includes('secret')
/** Skipped on Windows, where creating links needs special rights. */
const withLinks = test.skipIf(process.platform === 'win32')

const folderWith = (files: Record<string, number>): string => {
  // The temporary folder may itself be reached through a link, while the card shows real paths, so
  // the expected text needs the resolved folder.
  const folder = realpathSync(tempFolder())
  for (const [name, size] of Object.entries(files)) {
    const file = path.join(folder, name)
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, '')
    // Lengthens the empty file, so a file of 100 MB needs no buffer of that size.
    truncateSync(file, size)
  }
  return folder
}

withLinks('a post takes only plain files out of open folders, by where they really lie', () => {
  // Files in the temporary folder may be posted, so the forbidden one must lie elsewhere.
  const forbidden = realpathSync('/etc/passwd')
  const home = folderWith({ 'Downloads/.cache/a.pdf': 1, 'OneDrive/바탕 화면/b.pdf': 1 })
  const cwd = folderWith({ 'menu.pdf': 1500, 'full.zip': MB_100, 'more.zip': MB_100 + 1, 'my.key': 1 })
  symlinkSync(forbidden, path.join(cwd, 'link.pdf'))
  const why = (file: string) => {
    const checked = checkRoomFile(path.resolve(cwd, file), { cwd, home, isSecret })
    return checked.ok ? checked.name : checked.why
  }
  // full.zip has exactly 104,857,600 bytes and passes; one byte more is too big. link.pdf lies in
  // cwd but is judged by its target.
  expect(['menu.pdf', 'full.zip', 'more.zip', 'my.key', 'link.pdf', 'none', '.'].map(why)).toEqual([
    'menu.pdf',
    'full.zip',
    'too_big',
    'secret',
    'outside',
    'not_found',
    'folder',
  ])
  expect(why(path.join(home, 'Downloads/.cache/a.pdf'))).toBe('hidden')

  onTestFinished(() => void vi.unstubAllEnvs())
  // Both folders lie in the temporary folder, which is open as a whole. With that narrowed to cwd,
  // the file on the desktop is outside until the OneDrive variable opens its folder.
  vi.stubEnv('TMPDIR', cwd)
  const desktop = path.join(home, 'OneDrive/바탕 화면/b.pdf')
  expect(why(desktop)).toBe('outside')
  vi.stubEnv('OneDrive', path.join(home, 'OneDrive'))
  expect(why(desktop)).toBe('b.pdf')

  const card = (files: unknown) => roomFilesCard({ files }, { cwd, home, isSecret })
  // The total is that of menu.pdf alone, as a refused file adds 0. The line break in a name
  // becomes a space, so a name cannot add a line to the card.
  expect(card([path.join(cwd, 'menu.pdf'), 'a\nb.pdf'])).toBe(
    `파일 2개 · 합계 1.5 KB (이 PC에서 방의 서버 보관함으로 올라가 30일 보관돼요)
· menu.pdf (1.5 KB) — ${cwd}/menu.pdf
· a b.pdf — 보내지 않아요: 이 PC의 절대 경로가 아니에요`,
  )
  expect(card('a.pdf')).toBe('파일: "a.pdf" — 목록 모양이 아니라 보내지 않아요')
  expect([card(undefined), card(null)]).toEqual([null, null])
})

withLinks('an answer takes only files that were made for it, in the room', () => {
  const cwd = folderWith({
    'made.pdf': 12_345,
    'old.pdf': 1,
    'twice.pdf': 1,
    'report.key': 1,
    'secret.txt': 1,
    '.git/a.md': 1,
    'real/in.md': 1,
  })
  linkSync(path.join(cwd, 'twice.pdf'), path.join(cwd, 'twin.pdf'))
  symlinkSync(path.join(cwd, 'real'), path.join(cwd, 'linked'))
  // made.pdf is 500 ms older than this moment and still accepted; old.pdf, 2000 ms older, is
  // refused.
  const since = statSync(path.join(cwd, 'made.pdf')).mtimeMs + 500
  utimesSync(path.join(cwd, 'old.pdf'), new Date(since - 2000), new Date(since - 2000))
  const lines = (files: unknown, from: number | null = since) =>
    roomAttachCard({ files }, { cwd, since: from, isSecret }).split('\n')

  const given = ['made.pdf', 'old.pdf', 'twice.pdf', 'report.key', 'secret.txt', '.git/a.md', 'linked/in.md']
  expect(lines([...given, 'real/../made.pdf', '/etc/passwd', 'none.md'])).toEqual([
    'AI 답 아래에 파일 10개를 이 방에 올려요 · 합계 12 KB (서버 보관함에 30일)',
    '· made.pdf (12 KB)',
    '· old.pdf — 올리지 않아요: 이번 요청에서 만들거나 고친 파일이 아니에요',
    '· twice.pdf — 올리지 않아요: 다른 곳의 파일과 이어진 하드 링크예요',
    expect.stringMatching(
      /^· report\.key — 올리지 않아요: 올릴 수 있는 형식이 아니에요\(pdf, pptx, .*, wav\)$/,
    ),
    '· secret.txt — 올리지 않아요: 키나 자격 증명 파일이에요',
    '· .git/a.md — 올리지 않아요: 숨은 폴더나 숨은 파일(.으로 시작)이에요',
    '· linked/in.md — 올리지 않아요: 심볼릭 링크를 거치거나 경로 글자가 실제와 달라요',
    '· real/../made.pdf — 올리지 않아요: 경로에 ..가 있어요',
    '· /etc/passwd — 올리지 않아요: 이 방의 폴더 밖이에요',
    '· none.md — 올리지 않아요: 찾지 못했어요',
  ])
  expect(lines(['made.pdf'], null)[1]).toBe('· made.pdf — 올리지 않아요: 방 요청의 턴이 아니에요')
  expect(lines([])).toEqual(['파일: 1..10개의 경로 목록이 아니라 올리지 않아요'])
})

// With a limit of 70, two lines take 41 characters and the note 19, together 60; a third line
// would make 81. A single line of 80 has no whole line to drop, so 69 characters and the ellipsis
// remain.
test.each([
  ['short\ncard', 'short\ncard'],
  [
    ['가', '나', '다', '라', '마'].map((letter) => letter.repeat(20)).join('\n'),
    `${'가'.repeat(20)}\n${'나'.repeat(20)}\n… 외 3줄 (PC 카드에 전체)`,
  ],
  ['긴'.repeat(80), `${'긴'.repeat(69)}…`],
])('a room shows %j as %j', (summary, card) => {
  expect(fitCard(summary, 70)).toBe(card)
})
