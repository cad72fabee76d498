import { randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { type GoogleStandIn, startGoogle } from '../../google'
import type { DemoPart, Scene } from '../demo-part'
import { fillMailboxes, PERSONAL, SHOP } from './sample-mail'

let running: GoogleStandIn | undefined

/** The demo's Google, for parts that start after this one. Its first account is linked as "가게". */
export const demoGoogle = (): GoogleStandIn => {
  if (!running) throw new Error('The Google of the demo has not started yet.')
  return running
}

/** Writes an account with an expired token to the data folder. The application encrypts it at the first refresh. */
const writeLinkedAccount = async (dataDir: string, label: string, email: string): Promise<void> => {
  // The id is both the folder's name and a field of `account.json`, so the two must match.
  const id = randomUUID()
  const folder = path.join(dataDir, 'google', 'accounts', id)
  const tokens = {
    accessToken: '',
    refreshToken: demoGoogle().refreshTokenFor(email),
    expiresAt: 0,
    scope: '',
  }
  await mkdir(folder, { recursive: true })
  // The file holds a refresh token, so only its owner may read or write it.
  await writeFile(path.join(folder, 'token.json'), JSON.stringify(tokens), { mode: 0o600 })
  await writeFile(
    path.join(folder, 'account.json'),
    JSON.stringify({ id, label, email, createdAt: Date.now() }),
  )
}

/**
 * The attachment is the `menu.md` that the conversations part seeds into the project.
 */
const answerOrder: Scene = {
  sentence: '단체 주문 메일에 메뉴를 붙여서 답장해 줘',
  shows: 'a mail that is found, read and answered with a file',
  steps: [
    { tool: 'mcp__google__search_mail', input: { query: 'in:inbox subject:단체' } },
    ({ results }) => ({ tool: 'mcp__google__read_mail', input: { account: '가게', id: idIn(results[0]) } }),
    ({ results, project }) => ({
      tool: 'mcp__google__send_mail',
      input: {
        account: '가게',
        replyTo: idIn(results[0]),
        to: '김민준 <minjun.kim@hanbit.example>',
        subject: 'Re: 워크숍 간식 단체 주문 문의',
        body: '김민준 님, 안녕하세요.\n\n40인분 준비할 수 있습니다. 메뉴를 첨부하니 골라 주세요.\n\n홍길동 드림',
        attachments: [path.join(project, 'menu.md')],
      },
    }),
    '메뉴를 붙여서 답장했어요. 오른쪽의 "메일"에서 보낸편지함을 열어 보세요.',
  ],
  expected: '메뉴를 붙여서 답장했어요.',
}

/**
 * Takes the first id in the search result and expects a space after the colon, as in `"id": "a1"`,
 * which gives "a1". Without a match it returns an empty string.
 */
const idIn = (hits = '') => /"id": "(\w+)"/.exec(hits)?.[1] ?? ''

/** The bakery's Gmail, and a second account for the person to link. */
export const google: DemoPart = {
  async start({ home }) {
    running = await startGoogle({ email: SHOP })
    // The shop is linked below without a consent page, so consent is set to the personal account,
    // the one the person links by hand.
    running.consent.email = PERSONAL
    fillMailboxes(running)
    const clientFile = path.join(home, 'google-oauth.json')
    await writeFile(clientFile, running.clientJson)
    // Must come after `running` is set, because it asks `demoGoogle` for the refresh token.
    await writeLinkedAccount(String(process.env.PELMORIA_USER_DATA), '가게', SHOP)
    return { ...running.env, PELMORIA_GOOGLE_CLIENT_FILE: clientFile }
  },
  scenes: [answerOrder],
  hints: [
    'Read and answer mail in the tab "메일" beside a conversation, and link a second account under 설정 → 구글 계정.',
  ],
}
