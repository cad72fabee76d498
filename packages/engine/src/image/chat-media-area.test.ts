/*
 * Reads media files through a whole engine, as a chat page does to show what an answer links to.
 * Each test seeds a conversation's messages, puts files in its folder and calls media.readChunk. A
 * file is served only if an assistant's answer names it as a link target and its content is a
 * picture or clip. The last test checks the link matching on its own.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { DEVICE_METHODS } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { tempFolder } from '../../testing/temp-db'
import { testWith } from '../../testing/test-with'
import { openDb } from '../core'
import { writtenAsTarget } from './media/chat-media'

const sessionKey = 'zun:pc'
const CHUNK = 4 * 1024 * 1024
const refused = '이 대화의 답에 적힌 이미지·동영상 파일만 보여 줄 수 있어요'

/** An engine whose assistant has given these answers in a conversation in `cwd`. */
const open = (answers: string[], question = '') => {
  // The messages are written and the database closed before the engine opens the same folder.
  const data = tempFolder()
  const db = openDb(path.join(data, 'engine.db'))
  const say = db.prepare(`INSERT INTO messages (id, session_key, role, text, ts) VALUES (?, ?, ?, ?, 1)`)
  answers.forEach((text, i) => void say.run(`answer ${i}`, sessionKey, 'assistant', text))
  say.run('question', sessionKey, 'user', question)
  db.close()
  const cwd = path.join(data, 'assistant')
  mkdirSync(cwd)
  const engine = openEngine(data)
  const read = (file: unknown, offset?: unknown, key = sessionKey) =>
    engine.call('media.readChunk', { sessionKey: key, path: file, offset } as never)
  const write = (name: string, head: string, size = head.length) => {
    // Only the head is written; truncateSync then extends the file with zero bytes, so a test can
    // have a clip of 200 MB without building it in memory.
    const file = path.join(cwd, name)
    writeFileSync(file, head, 'latin1')
    truncateSync(file, size)
    return file
  }
  return { cwd, read, write }
}

test('a linked clip is read piece by piece, on a phone too', async () => {
  const { cwd, read, write } = open(['다 됐어요 ![영상](clips/a.mp4 "첫 장면")'])
  mkdirSync(path.join(cwd, 'clips'))
  write('clips/a.mp4', '\0\0\0\x18ftypisom', 5_000_000)
  const first = await read('clips/a.mp4')
  // The offset may also arrive as text. The second piece is what remains: 5,000,000 - 4,194,304 =
  // 805,696 bytes.
  const second = await read('clips/a.mp4', String(CHUNK))
  expect([first.size, first.mediaType]).toEqual([5_000_000, 'video/mp4'])
  expect([first, second].map(({ data }) => Buffer.from(data, 'base64').length)).toEqual([CHUNK, 805_696])
  // An offset past the end is no error: it gives empty data, with the size still reported.
  expect(await read('clips/a.mp4', 6_000_000)).toEqual({ data: '', size: 5_000_000, mediaType: 'video/mp4' })
  expect(DEVICE_METHODS).toContain('media.readChunk')
})

test('only pictures and clips that an answer links to are shown', async () => {
  // All of these are linked. By contrast, plain.png is only mentioned in an answer, and asked.png
  // is linked by the person's question, not by an answer.
  const names = ['a.png', 'b.gif', 'c.mp3', 'd.txt', 'gone.png', 'big.mp4', 'folder']
  const { cwd, read, write } = open(
    [...names.map((name) => `[파일](${name})`), 'plain.png', '![](<//server/share/a.png>)'],
    '![](asked.png)',
  )
  const png = '\x89PNG\r\n\x1a\n'
  for (const name of ['a.png', 'plain.png', 'asked.png']) write(name, png)
  write('b.gif', 'GIF89a')
  write('c.mp3', 'ID3 sound')
  write('d.txt', 'secret text')
  // One byte above 200 MiB, the smallest size that must be refused.
  write('big.mp4', '\0\0\0\x18ftypisom', 200 * 1024 * 1024 + 1)
  mkdirSync(path.join(cwd, 'folder'))

  expect(await read('a.png')).toMatchObject({ data: Buffer.from(png, 'latin1').toString('base64') })
  expect(await read('b.gif')).toMatchObject({ mediaType: 'image/gif' })
  // All of these get the same message, whether the link, the type, the path or the offset is at
  // fault. A linked file that is gone or too big gets its own message below.
  for (const [file, offset] of [
    ['plain.png'],
    ['asked.png'],
    ['c.mp3'],
    ['d.txt'],
    ['folder'],
    ['//server/share/a.png'],
    [''],
    [7],
    ['a.png', -1],
    ['a.png', 1.5],
    ['a.png', 'x'],
  ])
    await expect(read(file, offset), `${file} at ${offset}`).rejects.toThrow(refused)
  await expect(read('gone.png')).rejects.toThrow('파일을 찾지 못했어요 · 지워졌거나 옮겨졌을 수 있어요')
  await expect(read('big.mp4')).rejects.toThrow('파일이 너무 커서 대화에서 보여 줄 수 없어요')
  await expect(read('a.png', 0, 'project:gone')).rejects.toThrow('대화를 찾을 수 없어요')
})

test('a file is found under the name that an answer gives it, escaped or put together', async () => {
  // "100%.png" is no valid percent-encoding, so it has to be taken literally. The last link turns
  // into a network path once decoded and must be refused like a plain one.
  const links = ['my%20pic.png', '%EA%B7%B8%EB%A6%BC.png', '그림.png', '100%.png', '%2F%2Fserver/a.png']
  const { cwd, read } = open(links.map((link) => `![](${link})`))
  // The Korean name is stored in decomposed form (NFD), while the links spell it composed, so a
  // comparison of the exact characters would miss it.
  for (const name of ['my pic.png', '그림.png'.normalize('NFD'), '100%.png']) {
    writeFileSync(path.join(cwd, name), 'GIF89a')
  }
  // The names end in .png but the type is image/gif, because it comes from the content.
  for (const link of links.slice(0, 4)) expect(await read(link)).toMatchObject({ mediaType: 'image/gif' })
  await expect(read('%2F%2Fserver/a.png')).rejects.toThrow(refused)
})

// Opening a pipe for reading normally waits for a writer, so a read that did not check the file's
// type first would hang here.
testWith('mkfifo')('a pipe with nobody at its other end is refused at once', async () => {
  const { cwd, read } = open(['![](pipe.png)'])
  execFileSync('mkfifo', [path.join(cwd, 'pipe.png')])
  await expect(read('pipe.png')).rejects.toThrow(refused)
})

// In the fourth row the first mention is plain text and only the second is a link, so the check
// may not stop at the first occurrence. The rows after it cover a longer name, another folder and
// unclosed brackets.
test.each([
  ['![그림](a.png)', true],
  ['[그림](<a.png>)', true],
  ['![그림](a.png "제목")', true],
  ['a.png, 그리고 ![](a.png)', true],
  ['a.png', false],
  ['![](a.png.exe)', false],
  ['![](b/a.png)', false],
  ['![](<a.png)', false],
  ['![](a.png', false],
])('%s links to a.png: %s', (answer, linked) => {
  expect(writtenAsTarget(answer, 'a.png')).toBe(linked)
})
