/*
 * Follows pictures and files from a sent message to the agent and into the transcript. The agent
 * gets picture data and notes with paths on disk, while the stored message keeps the plain text
 * and short references. The later tests check that attachments also reach a second agent, after a
 * rate limit or a restart.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { writeLogin } from '../../../testing/logins'
import { openSession, takeUp } from '../../../testing/session-fixture'
import type { AgentEvent } from '../../agents'
import { resumeAfterRestart } from './after-restart'

const picture = { mediaType: 'image/png', data: 'AAAA' }
const letter = { name: '편지.txt', mediaType: 'text/plain', data: Buffer.from('안녕').toString('base64') }

test('the agent sees the pictures and is told where the files lie, which the transcript only names', () => {
  const { session, agent } = openSession()
  // Saved ahead of sending, so `send` gets a finished reference and does not store the file again.
  const uploaded = session.deps.attachments.saveFile({ ...letter, name: '긴 편지.txt' })
  session.send('읽어 줘', { images: [picture], files: [letter], uploaded: [uploaded] })

  const [sent] = agent().sent
  expect(sent?.images).toEqual([picture])
  expect(sent?.text).toMatch(/^읽어 줘\n\n\[첨부 파일\] .* 파일 2개를 첨부했어요/)
  const paths = [...(sent?.text ?? '').matchAll(/ bytes\): (.+)$/gm)].map(([, path]) => String(path))
  // Reading the paths back proves that the note names real files, whichever way they were
  // attached.
  expect(paths.map((path) => readFileSync(path, 'utf8'))).toEqual(['안녕', '안녕'])

  const [message] = session.history()
  // The size counts bytes, not characters: two Hangul syllables of 3 bytes each in UTF-8 make 6.
  expect(message).toMatchObject({
    text: '읽어 줘',
    meta: {
      images: [{ id: expect.any(String), mediaType: 'image/png' }],
      files: [{ name: '편지.txt', mediaType: 'text/plain', size: 6 }, uploaded.ref],
    },
  })
})

test('GPT and Gemini are told where a picture lies, or they could not put it into a page', () => {
  const { session, agent } = openSession()
  session.setProvider('codex')
  session.send('첫 화면에 넣어 줘', { images: [picture] })
  const [, path] =
    /^첫 화면에 넣어 줘\n\n\[첨부 이미지\] .*\n1번: (.+)$/.exec(agent().sent[0]?.text ?? '') ?? []
  expect(readFileSync(String(path), 'base64')).toBe(picture.data)
  expect(session.history()[0]?.text).toBe('첫 화면에 넣어 줘')
})

test('a picture without words names the conversation and is work like any other', async () => {
  const { session, agent, agents, settle } = openSession()
  // The rate limit needs a second account to move to; the agent started there must get the picture
  // again.
  for (const name of ['ann', 'ben']) await session.deps.accounts.add(writeLogin(name))
  session.send('', { images: [picture] })
  expect(session.title).toBe('이미지')
  takeUp(agent())
  agent().answer('', { ok: false, error: 'rate_limit' })
  await settle()
  expect(agents[1]?.sent).toMatchObject([{ images: [picture] }])
})

test('an agent that has lost the conversation gets the picture and the file of the question again', async () => {
  const first = openSession()
  first.session.send('무슨 글이야?', { images: [picture], files: [letter] })
  const taken: AgentEvent = { kind: 'picked-up', id: first.agent().sent[0]?.id ?? '' }
  first.agent().push({ kind: 'running' }, taken)
  await first.settle()

  const { db, cwd } = first
  // The attachment store is handed on along with the database, since the messages hold mere
  // references into it.
  const next = openSession({ db, cwd, attachments: first.session.deps.attachments })
  // A cutoff of 0 makes no difference here, as a cut turn is resumed regardless of it.
  resumeAfterRestart(next.session, 0)
  expect(next.agent().sent).toMatchObject([
    { images: [picture], text: expect.stringMatching(/무슨 글이야\?\n\n\[첨부 파일\] .*\n- 편지\.txt/) },
  ])
  // The old picture travels beside the request to continue and is not recorded as an attachment of
  // it.
  expect(next.session.history().at(-1)?.meta).toBeUndefined()
})
