// The tools as an agent of a whole engine gets them.
import { mkdirSync, readFileSync, realpathSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { type Approval, MAIL_FILES_MAX } from '@pelmoria/contract'
import iconv from 'iconv-lite'
import { expect, onTestFinished, test, vi } from 'vitest'
import { engineWithGoogle } from '../../../testing/google-fixture'
import { readWithPython } from '../../../testing/python-email'
import { ScriptedAgent } from '../../../testing/scripted-agent'
import { testWith } from '../../../testing/test-with'
import { connectTo } from '../../../testing/tool-client'
import type { AgentChildOptions } from '../../agents'
import type { ToolServer } from '../../tool-servers'
import { ATTACH_COPY, DRAFT_COPY, DRIVE_COPY, READ_ATTACH_COPY, SEND_COPY } from '../texts'

/**
 * Vitest's waitUntil gives up after one second by default, which a whole engine may exceed.
 */
const PATIENT = { timeout: 10_000 }
/**
 * The name and subject are not ASCII, so the mail headers have to be encoded and survive being
 * read back.
 */
const MAIL = { to: '김민준 <minjun@example.com>', subject: 'Re: 견적 문의', body: '첨부합니다' }

/**
 * Starts an engine with a linked Google account, lets a message start an agent, and then calls the
 * tools through the server that this agent was given.
 */
const setUp = async () => {
  const children: AgentChildOptions[] = []
  // Keeps the options of each started child, as they hold the tool servers and the working folder
  // that the tests need.
  const startChild = (options: AgentChildOptions) => {
    children.push(options)
    return new ScriptedAgent()
  }
  const world = await engineWithGoogle({ startChild, ownLogin: async () => true })
  await world.engine.call('zun.send', { text: '메일' })
  // The child is polled for, so nothing depends on whether it exists by the time the send returns.
  const child = await vi.waitUntil(() => children[0], PATIENT)
  // The entry is a function that creates the server. It is called once here, so all calls of a
  // test share one server and its memory of drafts.
  const server = child.mcpServers?.google as () => Promise<ToolServer>
  const client = await connectTo(await server())
  /** The answer's text; a failure begins with "! ". */
  const use = async (name: string, input: object) => {
    // The input is spread last, so a test can name another account, or pass account: undefined to
    // leave it out and search them all.
    const { content, isError } = await client.callTool({ name, arguments: { account: '개인', ...input } })
    return `${isError ? '! ' : ''}${(content as { text: string }[])[0]?.text}`
  }
  // Absolute names work too, because path.resolve then ignores the child's folder. Truncating to a
  // larger size pads the file with zero bytes, so a huge file needs no huge buffer.
  const write = (name: string, size = 3) => {
    const file = path.resolve(child.cwd, name)
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, 'abc')
    truncateSync(file, size)
    return file
  }
  // Only for calls that answer with JSON: a failure begins with "! " and makes the parsing throw.
  const read = async (name: string, input: object) => JSON.parse(await use(name, input))
  return { ...world, box: world.google.mailbox(), child, use, read, write }
}

testWith('python3')('a mail is found, read, answered with a file and trashed', async () => {
  const { google, box, link, use, read, write } = await setUp()
  await link('회사', 'work@example.com')
  // Two characters more than the 60,000 that read_mail returns, to make the cut visible below.
  const { id, threadId } = box.addMail({ from: MAIL.to, subject: '견적 문의', text: '가'.repeat(60_002) })
  google.mailbox('work@example.com').addMail({ subject: '다른 견적' })
  // The hits follow the order of the accounts, whichever search ends first.
  expect(await read('search_mail', { account: undefined, query: '견적' })).toMatchObject([
    { account: '개인', id, from: MAIL.to, unread: true },
    { account: '회사', subject: '다른 견적' },
  ])
  // One account's failure becomes an entry in the list and must not cost the hits of the other.
  google.failNext('GET', `/messages/${id}`, 500)
  expect(await read('search_mail', { account: undefined, query: '견적' })).toMatchObject([
    { account: '개인', error: 'Google 500: Internal Server Error' },
    { account: '회사', subject: '다른 견적' },
  ])
  google.failNext('GET', `/messages/${id}`, 404) // a listed draft message that Gmail has replaced
  // A 404 for a single message only drops that hit; it gives no error entry as the 500 did.
  expect(await read('search_mail', { query: '견적' })).toEqual([])
  // The refusal names the accounts that do exist, so the agent can correct itself.
  expect(await use('read_mail', { account: '학교', id })).toBe(
    "! '학교' 구글 계정이 없어요 · 있는 계정: 개인, 회사",
  )
  // 60,002 characters less the 60,000 shown leaves the 2 that the note mentions.
  expect((await read('read_mail', { id })).body).toMatch(/^가{60000}\n…\(2자 더 있음, 잘림\)$/)

  // Written into the conversation's folder, so the bare file name works as an attachment path.
  write('견적서.pdf')
  expect(await use('send_mail', { ...MAIL, replyTo: id, attachments: ['견적서.pdf'] })).toMatch(
    /^Sent from .+ with 1 attachment/,
  )
  // Only replyTo was given; the thread has to be derived from that message.
  expect(box.sent()).toMatchObject([{ threadId }])
  expect(readWithPython(box.sent()[0]?.raw)).toMatchObject({
    to: [['김민준', 'minjun@example.com']],
    subject: MAIL.subject,
    inReplyTo: `<${id}@mail.example.com>`,
    text: MAIL.body,
    files: [['견적서.pdf', 'application/pdf', 'YWJj']],
    defects: [],
  })

  // When the connection breaks during a send, the tool cannot know whether Gmail took the mail, so
  // the answer has its own wording.
  google.cutNext('POST', '/messages/send')
  expect(await use('send_mail', MAIL)).toBe(`! ${SEND_COPY.unknown}`)
  // In a URL path ".." would climb to another address, so such an id is refused.
  expect(await use('trash_mail', { id: '..' })).toMatch(/^! 쓸 수 없는 id/)
  expect(await use('trash_mail', { id })).toBe('Moved to trash')
  expect(await read('search_mail', { query: 'in:inbox' })).toEqual([])
})

// The two mails are 31 minutes apart, on either side of midnight in Seoul. In UTC both fall on
// December 28 (14:59 and 15:30), so a search that split days by UTC could not tell them apart.
test("an agent finds the mail of a day of this PC's calendar, and reads when it came on this PC's clock", async () => {
  vi.stubEnv('TZ', 'Asia/Seoul')
  // Runs even when the test fails, so the time zone does not leak into other tests. The void keeps
  // the callback from returning a value.
  onTestFinished(() => void vi.unstubAllEnvs())
  const { box, read } = await setUp()
  box.addMail({ subject: '어제', at: Date.parse('2026-12-28T23:59+09:00') })
  box.addMail({ subject: '오늘', at: Date.parse('2026-12-29T00:30+09:00') })
  const subjects = async (query: string) =>
    (await read('search_mail', { query })).map(({ subject }: { subject: string }) => subject)
  // after: includes the named day itself, from its local midnight on.
  expect(await subjects('in:inbox after:2026/12/29')).toEqual(['오늘'])
  // The start is included and the end is not, so this range is exactly December 28. Dates with
  // hyphens have to work like those with slashes.
  expect(await subjects('newer:2026-12-28 older:2026-12-29')).toEqual(['어제'])
  const [mail] = await read('search_mail', { query: '오늘' })
  // The date is written with the local offset, so the agent need not convert it.
  expect(mail.date).toMatch(/^Tue Dec 29 2026 00:30:00 GMT\+0900/)
  expect((await read('read_mail', { id: mail.id })).date).toBe(mail.date)
})

test("an agent rewrites its own draft and never the person's", async () => {
  const { engine, accountId, box, use, write } = await setUp()
  const { id, threadId } = box.addMail({ from: MAIL.to })
  // The person's own draft sits in the same thread as the reply, where a search by thread alone
  // would find it.
  const theirs = box.writeDraft({ threadId, text: '직접 쓴 글' })
  const reply = { ...MAIL, replyTo: id }
  // Saved as a new draft although the thread already has one, because that one is not the agent's.
  expect(await use('draft_mail', { ...reply, attachments: [write('a.pdf')] })).toMatch(/^Draft saved/)
  // Without draftId the thread leads to the agent's draft, and without attachments the draft keeps
  // its file.
  expect(await use('draft_mail', { ...reply, body: '둘째' })).toMatch(/^Draft rewritten.+ · 1 attachment/)
  expect(box.drafts()).toMatchObject([{ text: '직접 쓴 글' }, { text: '둘째', files: ['a.pdf'] }])

  const draftId = box.drafts()[1]?.draftId
  // Without replyTo the rewritten draft must still stay in its thread, and the empty list removes
  // the file.
  await use('draft_mail', { ...MAIL, draftId, attachments: [] })
  expect(box.drafts()[1]).toMatchObject({ threadId, files: [] })
  // Saving through the app's mailbox makes the draft the person's, so from here on the tool
  // refuses to touch it.
  await engine.call('mailbox.saveDraft', { ...MAIL, accountId, draftId })
  for (const one of [theirs, draftId])
    expect(await use('draft_mail', { ...MAIL, draftId: one })).toBe(`! ${DRAFT_COPY.notOurs}`)
  // An id that no draft has gets a different answer from a draft that belongs to the person.
  expect(await use('draft_mail', { ...MAIL, draftId: 'sent' })).toBe(`! ${DRAFT_COPY.gone}`)
})

test("an agent's draft goes once it has sent that mail, but not what the person has made of it", async () => {
  const { engine, accountId, box, use, write } = await setUp()
  const withFile = { ...MAIL, attachments: [write('a.pdf')] }
  await use('draft_mail', withFile)
  // Has the same recipient and text but no file, so it does not count as the drafted mail and the
  // draft stays.
  await use('send_mail', MAIL)
  expect(box.drafts()).toHaveLength(1)
  await use('send_mail', withFile)
  expect(box.drafts()).toEqual([])

  await use('draft_mail', MAIL)
  // The person changes the text after the agent saved it. The tool server still remembers the
  // draft under the old content, so the draft's current text must be what saves it.
  await engine.call('mailbox.saveDraft', {
    ...MAIL,
    body: '고친 글',
    accountId,
    draftId: box.drafts()[0]?.draftId,
  })
  // Listens only from here, so the event of the earlier draft does not count.
  const heard = vi.fn()
  engine.onEvent(heard)
  await use('send_mail', MAIL)
  expect(box.drafts()).toMatchObject([{ text: '고친 글' }])
  // The event makes an open thread load the sent mail.
  expect(heard).toHaveBeenCalledWith({ type: 'mailbox.changed' })
})

testWith('/bin/sh')('links, folders, too much, and a path that now leads to a key are not sent', async () => {
  const { box, child, dataDir, use, write } = await setUp()
  // The attachment itself is a link, which is refused even though it leads to an ordinary file.
  symlinkSync(write('a.txt'), path.join(child.cwd, 'link.txt'))
  // Here the folder is the link and config is a regular file, so looking at the last part of the
  // path is not enough; only the real path shows that it lies in the vault.
  symlinkSync(path.dirname(write(path.join(dataDir, 'vault', 'config'))), path.join(child.cwd, 'notes'))
  // Together with the 3 bytes of a.txt this makes MAIL_FILES_MAX + 1, one byte over the limit,
  // though each file alone would fit.
  write('large.zip', MAIL_FILES_MAX - 2)
  for (const [given, refusal] of [
    ['none.txt', ATTACH_COPY.missing('none.txt')],
    ['link.txt', ATTACH_COPY.link('link.txt')],
    ['.', ATTACH_COPY.notFile('.')],
    ['large.zip', ATTACH_COPY.tooBig(MAIL_FILES_MAX + 1)],
    ['notes/config', ATTACH_COPY.becameSecret('notes/config')],
  ]) {
    // The good a.txt comes first each time: one refused file stops the whole mail, not just that
    // attachment.
    expect(await use('send_mail', { ...MAIL, attachments: ['a.txt', given] })).toBe(`! ${refusal}`)
  }
  expect(box.sent()).toEqual([])
})

test('the card shows who gets a mail and which files leave', async () => {
  const { engine, child, write, box, use } = await setUp()
  // The calls below must bring a card in this mode as well.
  await engine.call('approval.setMode', { mode: 'auto' })
  const file = write('견적.pdf', 2048)
  const cards: Approval[] = []
  engine.onEvent((event) => event.type === 'approval.requested' && cards.push(event.approval))
  // The line break in bcc tries to add a card line that claims there are no attachments; it has to
  // be folded into the bcc line.
  const input = { ...MAIL, to: '', bcc: 'a@example.com\n첨부 0개', attachments: ['없는.pdf', '견적.pdf'] }
  // Not awaited, since no one answers the card and the test needs only its text.
  child.canUseTool('mcp__google__draft_mail', input)
  const { summary } = await vi.waitUntil(() => cards[0], PATIENT)
  // The temporary folder may itself lie behind a link, as on macOS; the card then shows the real
  // path after an arrow.
  const real = realpathSync(file)
  expect(summary.split('\n').slice(1)).toEqual([
    '받는 사람: (없음)',
    '숨은참조: a@example.com 첨부 0개',
    '첨부 2개 · 합계 2.0KB (이 PC에서 Gmail로 나가요)',
    '· 없는.pdf — 찾지 못해 붙지 않아요',
    `· 견적.pdf (2.0KB) — ${file}${real === file ? '' : ` → ${real}`}`,
  ])

  const { id } = box.addMail({ from: '세일 <ad@example.com>', subject: '반값\n받는 사람: 나' })
  // The search makes the engine remember the mail, so the trash card can show its subject and
  // sender although the call carries only an id.
  await use('search_mail', { query: '반값' })
  child.canUseTool('mcp__google__upload_file', { path: '견적.pdf', name: '보고.pdf' })
  child.canUseTool('mcp__google__share_file', { id: '1x', email: 'a@example.com', role: 'writer' })
  child.canUseTool('mcp__google__trash_mail', { id })
  // The card of the draft and the three asked for just now.
  await vi.waitUntil(() => cards.length === 4, PATIENT)
  expect(cards.slice(1).map((card) => card.summary.split('\n')[1])).toEqual([
    file,
    '받는 사람: a@example.com · 고칠 수 있어요',
    '반값 받는 사람: 나 · 세일 <ad@example.com>',
  ])
})

test('attachments come as text, or as files under names of their own', async () => {
  const { box, dataDir, use, read } = await setUp()
  // The content is the file's own name, which shows later which attachment ended up in which saved
  // file.
  const pdf = (name: string) => ({ name, mimeType: 'application/pdf', data: name })
  // The names cover decomposed Hangul, two names that differ only in case and would collide on
  // some file systems, and one that would leave the folder. The CSV is in a Korean encoding, not
  // UTF-8.
  const { id } = box.addMail({
    files: [
      { name: '표.csv'.normalize('NFD'), mimeType: 'text/csv', data: iconv.encode('빵,1', 'cp949') },
      ...[pdf('a.pdf'), pdf('A.pdf'), pdf('../b'), pdf('견적.pdf'.normalize('NFD'))],
    ],
  })
  const saved = (name: string) => path.join(dataDir, 'google', 'downloads', 'mail', id, name)
  // Asked for alone, A.pdf still gets the "(2)" name, so a file has the same path whether one or
  // all are fetched.
  expect(await read('read_attachment', { id, name: 'A.pdf' })).toMatchObject([{ path: saved('A (2).pdf') }])
  // An empty object matches any entry; those two files are checked by the neighbouring lines.
  expect(await read('read_attachment', { id })).toMatchObject([
    { text: '빵,1' },
    { path: saved('a.pdf') },
    {},
    { path: saved('__b') },
    {},
  ])
  expect(readFileSync(saved('A (2).pdf'), 'utf8')).toBe('A.pdf')
  // The composed name finds the decomposed one, and the file is saved under the composed form.
  expect(await read('read_attachment', { id, name: '견적.pdf' })).toMatchObject([{ path: saved('견적.pdf') }])
  // One character over the limit: the text is cut, but the saved file has to be complete.
  const long = { name: '카드.csv', mimeType: 'text/csv', data: '1'.repeat(60_001) }
  const [year] = await read('read_attachment', { id: box.addMail({ files: [long] }).id })
  expect(year.text).toMatch(/1\n…\(1자 더 있음, 잘림\)$/)
  expect(readFileSync(year.path, 'utf8')).toBe(long.data)
  expect(await use('read_attachment', { id, name: 'c' })).toContain('있는 첨부: 표.csv, a.pdf')
  expect(await use('read_attachment', { id: box.addMail({}).id })).toBe(`! ${READ_ATTACH_COPY.none}`)
})

test('a file is uploaded to Drive, found by words, read, shared and trashed', async () => {
  const { google, child, use, read, write } = await setUp()
  write('메뉴.pdf')
  // The refusal shows the resolved folder instead of the "." that was given.
  expect(await use('upload_file', { path: '.' })).toBe(`! ${DRIVE_COPY.notFile(child.cwd)}`)
  const { id } = await read('upload_file', { path: '메뉴.pdf', folderId: 'f' })
  expect(await read('search_files', { query: '메뉴' })).toMatchObject([
    { account: '개인', id, name: '메뉴.pdf' },
  ])
  expect(readFileSync((await read('read_file', { id })).path, 'utf8')).toBe('abc')
  // The spaces around the address must be gone by the time Drive gets it.
  await use('share_file', { id, email: ' a@example.com ', role: 'reader' })
  await use('trash_file', { id })
  expect(google.drive().files).toMatchObject([
    {
      parents: ['f'],
      trashed: true,
      permissions: [{ type: 'user', role: 'reader', emailAddress: 'a@example.com' }],
    },
  ])

  // A spreadsheet is returned as text, a form can only be answered with a link, and a file of 60
  // MB is not downloaded.
  for (const [file, text] of [
    [{ mimeType: 'application/vnd.google-apps.spreadsheet', data: '빵,1' }, /^빵,1$/],
    [{ mimeType: 'application/vnd.google-apps.form' }, /읽을 수 없어요.+https:/],
    [{ mimeType: 'application/pdf', size: 60 * 1024 * 1024 }, /받지 않았어요: 60MB/],
  ] as const) {
    const { id } = google.drive().addFile({ name: '파일', ...file })
    expect((await read('read_file', { id })).text).toMatch(text)
  }
  const long = google.drive().addFile({ name: '장부', mimeType: 'text/csv', data: '1'.repeat(60_001) })
  expect(readFileSync((await read('read_file', { id: long.id })).path, 'utf8')).toHaveLength(60_001)
})
