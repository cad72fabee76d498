// How to open every screen, with as many of its states visible as fit on it.
import {
  type Approval,
  type CheckRow,
  type ChecksView,
  type DispatchAgent,
  type DispatchOrder,
  SETUP_TOOLS,
  type VaultItemView,
} from '@pelmoria/contract'
import type { Page } from 'playwright-core'
import { APP_SETUP_SCREENS } from './app-setup-page'
import type { Answers, ApplicationPage } from './application-page'
import { CARD_ANSWERS, openBusinessCards, takePhoto } from './business-cards-page'
import { CANVAS_SCREENS } from './canvas-page'
import { CHAT_MEDIA_SCREENS } from './chat-media-page'
import { COORDINATING } from './coordination-answers'
import { twoDocs, withDocs } from './docs-page'
import { GENERATION_SCREENS } from './generation-page'
import { MAIL_ACCOUNTS, openMailTab } from './mail-page'
import { MEETING_SCREENS } from './meeting-page'
import { MODS, modAnswers } from './mod-answers'
import { openOffice } from './office-page'
import { openOtherPc, openWithOtherPcs, PHONE, pickPc, tellConnection } from './other-pc-page'
import {
  accountView,
  conversation,
  harnessStatus,
  message,
  projectView,
  sessionView,
  subagentView,
} from './records'
import { inRooms, openRoom, openTeamChat } from './room-page'
import { withSheets } from './sheet-page'
import { dragBeside } from './side-panel'
import { SLIDE_EDITOR_SCREENS } from './slide-editor-page'
import { SLIDES_SCREENS } from './slides-page'
import { openTaxTab } from './tax-page'
import { TIMELINE_SCREENS } from './timeline-page'

/**
 * Makes the rejection only when it is called, so nothing is rejected while the module loads.
 * Screens wait for the start of its text, '디스크가', to see that the error has reached the page.
 */
const refuse = () => Promise.reject(new Error('디스크가 가득 찼어요'))

/**
 * The tool's name is also the id. Two cards of the same tool on one screen therefore need their
 * own ids in `more`, which is spread last and wins.
 */
const approval = (tool: string, input: object, more?: Partial<Approval>): Approval => ({
  id: tool,
  sessionKey: 's1',
  tool,
  summary: '할 일',
  input,
  status: 'pending',
  ...more,
})
/**
 * The only approval here with a rule. The pop-up reuses it under two other ids.
 */
const COMMAND = approval('Bash', { command: 'cp a b' }, { rule: 'cp' })

/**
 * One message with a heading, link, inline code, quote, task list, table and code block. The `\n`
 * at the end of the first line and the line break after it together make the blank line that
 * separates the list from the table.
 */
const MARKDOWN = `## 메뉴\n[가게](https://shop.example)의 \`menu.md\`예요.\n\n> 인용\n\n- [x] 빵\n- [ ] 우유\n
| 빵 | 값 |\n|---|---|\n| 식빵 | 5,000 |\n\n\`\`\`sh\nls\n\`\`\``

/** A project's conversation in the middle of its work. */
const AT_WORK: Answers = {
  'project.list': () => ({
    projects: [projectView(), projectView({ id: 'old', name: '옛 가게', missing: true, starred: false })],
  }),
  'session.list': () => ({
    sessions: [
      sessionView({
        subagents: [subagentView(), subagentView({ id: 'a2', title: '사진', status: 'failed' })],
      }),
      sessionView({ key: 's2', title: '주문', lastTurnFailed: true }),
    ],
  }),
  'session.history': ({ key }) =>
    conversation({
      key,
      phase: 'running',
      messages: [
        message({ id: 'm1', role: 'user', text: '메뉴를 보여 줘' }),
        message({ id: 'm2', text: MARKDOWN }),
        message({ id: 'm3', role: 'user', text: '고쳐 줘' }),
        message({ id: 'm4', text: '고치다 말았어요', meta: { failed: true } }),
      ],
      createdFiles: ['/가게/menu.md'],
      todos: (['completed', 'in_progress', 'pending'] as const).map((status) => ({
        id: status,
        subject: '가격표',
        status,
      })),
    }),
  'session.sides': () => ({
    ready: true,
    items: (['done', 'failed', 'answering'] as const).map((status) => ({
      id: status,
      question: '왜?',
      status,
      answer: '그래서요',
      askedAt: 1,
    })),
  }),
  'session.subagent': () => ({ subagent: subagentView(), messages: [message({ text: '보는 중이에요' })] }),
  'github.status': () => ({ installed: true, site: 'https://github.example', login: 'me', accounts: [] }),
  'github.team.status': () => ({
    available: true,
    login: null,
    pending: { code: 'AB12-CD34', url: 'https://github.example/login/device' },
    error: null,
  }),
  'github.owners': () => ({ owners: ['me', 'team'] }),
  'github.repos': () => ({ repos: [{ name: 'me/shop', private: true, updatedAt: '' }] }),
}

/**
 * The title is also the id, so titles within one list have to differ. `more` replaces whole
 * top-level fields: a check that changes only `scheduleText` keeps the schedule of nine o'clock.
 */
const check = (title: string, more?: Partial<CheckRow>): CheckRow => ({
  id: title,
  title,
  schedule: '0 9 * * *',
  scheduleText: '매일 09:00',
  enabled: true,
  briefing: true,
  running: false,
  nextAt: 1,
  lastRun: { at: 1, status: 'done', error: null },
  ...more,
})

/**
 * The three checks differ in `automation`: the first has none, the second has just a prompt, and
 * the third also has a declaration with a command to run again and a failed last run.
 */
const CHECKS: ChecksView = {
  briefingAt: '08:00',
  events: [{ id: 'release', title: '릴리스', project: '가게', last: null }],
  checks: [
    check('디스크 정리'),
    check('오늘 구울 빵', { automation: { prompt: '메뉴를 보고 오늘 구울 빵을 알려 주세요.' } }),
    check('메뉴판 인쇄', {
      scheduleText: '릴리스이(가) 끝난 뒤',
      automation: {
        prompt: '다시 해 주세요',
        declared: {
          project: '가게',
          dir: '/가게',
          rerun: 'bin/print.sh',
          about: '새 메뉴판을 인쇄해요.',
          last: { ok: false, at: 1, detail: 'exit 1' },
        },
      },
    }),
  ],
}

/**
 * Shared by the list of automations and the form. 'bin/print.sh' occurs only in the declared
 * check, so waiting for it shows that the details of that check are drawn too.
 */
const openAutomations = async (app: ApplicationPage) => {
  const page = await app.open({ 'checks.list': () => CHECKS })
  await app.button('자동화').click()
  return showing(page, 'bin/print.sh')
}

/**
 * Fills many sections at once, because 'the settings' looks at them in a single visit. The first
 * mail account is on and belongs to no other PC, and the rest are off and belong to 'laptop'.
 * `readToday` equals `dailyCap`, so the accounts are at their limit.
 */
const SETTINGS: Answers = {
  'mail.status': () => ({
    accounts: MAIL_ACCOUNTS.map(({ id: accountId, ...names }, at) => ({
      accountId,
      ...names,
      on: at === 0,
      dailyCap: 50,
      tone: '',
      readToday: 50,
      cappedToday: 2,
      otherPc: at === 0 ? null : 'laptop',
    })),
  }),
  'google.status': () => ({
    configured: true,
    accounts: MAIL_ACCOUNTS,
    builtIn: true,
    builtInAvailable: true,
  }),
  'auth.status': () => ({ signedIn: true, email: 'me@shop.example', userId: 'me' }),
  'pcs.me': () => ({ name: '노트북', pcId: 'laptop', relayHostId: 'laptop', isMain: false }),
  'remote.status': () => ({
    enabled: true,
    relay: 'online',
    devices: [{ id: 'phone', label: '내 폰', pairedAt: 1, lastSeenAt: 1, connected: true }],
  }),
  'checks.list': () => CHECKS,
  'accounts.list': () => ({
    auto: true,
    accounts: [accountView({ usagePct: 40 }), accountView({ id: 'b', label: 'B', status: 'limited' })],
  }),
  'zun.connections': () => ({
    account: null,
    checkedAt: 1,
    settled: true,
    servers: [
      { name: 'claude.ai Gmail', status: 'connected', tools: ['send_message'] },
      { name: 'mine', status: 'needs-auth', tools: [] },
      { name: 'pelmoria-ui', status: 'failed', tools: [] },
    ],
  }),
  'mcp.list': () => ({
    account: null,
    servers: [{ name: 'mine', scope: 'user', transport: 'http', url: 'https://x.invalid', projectId: null }],
  }),
  'approval.rules': () => ({ rules: ['cp'], auto: true, mode: 'all', managersAsk: true }),
  'harness.status': () =>
    harnessStatus({
      graphs: [{ projectId: 'shop', state: 'stale', updatedAt: 1 }],
      lessons: [{ projectId: 'shop', count: 2, dir: '/shop' }],
    }),
  'harness.lessons': () => ({
    lessons: [
      {
        name: 'b.md',
        cue: '예약 시간이 하루 밀렸을 때',
        lesson: '날짜는 한국 시간으로 계산해요.',
        date: '2026-03-09',
      },
      { name: 'a.md', cue: '빌드가 멈췄을 때', lesson: '', date: '2026-03-02' },
    ],
  }),
  'sessions.settings': () => ({ autoHide: true, handoffAuto: false, transcriptDays: 30 }),
  'project.list': () => ({
    projects: [
      projectView({
        tools: [
          { id: 'ui', on: true, available: true },
          { id: 'tax', on: true, available: false },
        ],
      }),
    ],
  }),
}

/** The parts of the shell that the settings show. */
const updaterAndNotices = (status: object) => `Object.assign(pelmoriaShell, {
  updates: { status: async () => (${JSON.stringify({ version: '1.0.0', ...status })}), onStatus: () => () => {} },
  notices: {
    settings: async () => ({ rooms: true, waits: false, popup: true, blocked: true }),
    viewing: () => {},
    onOpen: () => () => {},
  },
})`

/**
 * Describes a secret without holding its value: the field has a name and a size of 7, but no
 * content. The grant is for the same origin as the login, and the last use was through a grant.
 * The note is the text that `openVault` waits for.
 */
const LOGIN: VaultItemView = {
  id: 'shop',
  name: 'shop',
  kind: 'login',
  note: '가게 관리자',
  origins: ['https://shop.example'],
  fields: [{ name: 'password', type: 'text', secret: true, size: 7 }],
  grants: [
    {
      id: 'g',
      use: { kind: 'fill', origin: 'https://shop.example', fields: ['password'] },
      createdAt: 0,
      uses: 1,
      lastUsedAt: 1,
    },
  ],
  createdAt: 0,
  updatedAt: 0,
  lastUsedAt: 1,
  lastUsedBy: { sessionKey: 'zun', title: '주문', how: 'grant' },
}

/** Returns the page once each of the texts is visible. */
const showing = async (page: Page, ...texts: string[]) => {
  // A text can occur several times, also in hidden elements, and Playwright refuses to wait for a
  // locator with several matches. So hidden ones are dropped and the first of the rest is taken. A
  // string matches as part of a longer text, which is why '디스크가' is enough for the whole error.
  // The texts are checked one after another, and a missing one ends in a timeout.
  for (const text of texts) await page.getByText(text).filter({ visible: true }).first().waitFor()
  return page
}

/**
 * Clicks every tab before the caller looks for texts. A screen that names several tabs, such as
 * 'the to-dos, files and side questions', thus passes only if its texts can be seen after the last
 * click.
 */
const openTabs = async (app: ApplicationPage, ...names: string[]) => {
  const page = await app.openConversation(AT_WORK)
  for (const name of names) await page.getByRole('tab', { name }).click()
  return page
}

/**
 * Returns right after the click on the tab, without waiting for the document. The callers wait for
 * what they need.
 */
const openDocs = async (app: ApplicationPage) => {
  const page = await app.openConversation(withDocs(twoDocs()))
  await page.getByRole('tab', { name: '문서' }).click()
  return page
}

const openVault = async (app: ApplicationPage) => {
  // One login and one site for which nothing is to be saved. The three screens of the vault start
  // from this state.
  const page = await app.open({
    'vault.list': () => ({ state: 'ok', secrets: [LOGIN], neverSave: ['https://bank.example'] }),
  })
  await app.button('비밀 보관함').click()
  // The note comes from `vault.list`, so the list has arrived before a caller opens a form, an
  // import or a deletion on top of it.
  return showing(page, '가게 관리자')
}

/**
 * Starts from a conversation, not from the plain start page, and leaves the waiting to the two
 * screens that use it.
 */
const openRadar = async (app: ApplicationPage) => {
  const page = await app.openConversation(COORDINATING)
  await app.button('레이더').click()
  return page
}

/** How to get to each screen. A new screen, tab or dialog adds its entry. */
export const SCREENS: Record<string, (app: ApplicationPage) => Promise<Page>> = {
  'the setup': async (app) => {
    // Only git counts as installed, so the list shows both states. `as const` keeps 'run' a
    // literal type; as a plain string it would not fit the type of the answers.
    const items = SETUP_TOOLS.map((tool) => ({
      tool,
      installed: tool === 'git',
      version: null,
      how: 'run' as const,
      command: `install ${tool}`,
      note: null,
    }))
    // `ready: false` keeps the setup on the screen. The refused install supplies the error text
    // that is awaited below, and this entry clicks no install button itself.
    const answers: Answers = {
      'setup.status': () => ({ ready: false, items, login: 'unknown' }),
      'setup.install': refuse,
    }
    return showing(await app.open(answers, { newPc: true }), '디스크가')
  },

  'the first start': async (app) =>
    showing(await app.open({ 'project.list': () => ({ projects: [] }) }), '폴더 하나를'),

  'a conversation': async (app) => showing(await app.openConversation(AT_WORK), '식빵', '일하는 중'),

  'the approval cards': async (app) => {
    // Each input has a different shape: a command, an edit with old and new text, a question with
    // options, and a request for a secret. The tools differ as well, so their names can serve as
    // ids.
    const approvals = [
      COMMAND,
      approval('Edit', { file_path: '/가게/menu.md', old_string: '빵', new_string: '식빵' }),
      approval('AskUserQuestion', {
        questions: [{ question: '어디로?', options: [{ label: '산', description: '높아요' }] }],
      }),
      approval('mcp__pelmoria-vault__secret_request', { name: 'shop', kind: 'token', fields: ['KEY'] }),
    ]
    // The history repeats the key it was asked for, so the approvals show up in whichever
    // conversation the page opens.
    const page = await app.openConversation({
      'session.history': ({ key }) => conversation({ key, phase: 'running', approvals }),
      'vault.requestFilled': () => ({ fields: [], from: {} }),
    })
    // Puts one card into its editing state and leaves the others as they are. '고친 대로 올리기' below
    // belongs to that state, while '어디로?' comes from the question's card.
    await app.button('고쳐서 올리기').first().click()
    return showing(page, '어디로?', '보관함에 저장', '고친 대로 올리기')
  },

  'the choice of the AI': async (app) => {
    // The conversation uses claude and is not locked to it. Codex is there but needs a login, and
    // its note is the text that proves the menu is open.
    const page = await app.openConversation({
      'session.list': () => ({
        sessions: [sessionView({ provider: { id: 'claude', locked: false, lacks: [] } })],
      }),
      'providers.status': () => ({
        providers: [
          { id: 'claude', state: 'ready', version: null, note: null },
          { id: 'codex', state: 'login', version: '1', note: '로그인이 필요해요' },
        ],
      }),
    })
    // The pattern is tied to the end of the name, so whatever stands before the colon does not
    // matter.
    await app.button(/: Claude$/).click()
    return showing(page, '로그인이 필요해요')
  },

  'the to-dos, files and side questions': async (app) =>
    showing(await openTabs(app, '할 일', '파일', '곁질문'), '가격표', '바뀐 파일', '답하는 중…'),

  'the background work and the project': async (app) =>
    showing(await openTabs(app, '백그라운드', '정보'), '완료 1', 'AB12-CD34'),

  'a document': async (app) => showing(await openDocs(app), '포스터 붙이기'),

  'a document in the editor': async (app) => {
    const page = await openDocs(app)
    await app.button('편집').click()
    // Waits by role and not with `showing`, because '문서 내용' is the accessible name of the editor,
    // which a search for visible text need not find.
    await page.getByRole('textbox', { name: '문서 내용' }).waitFor()
    return page
  },

  'a sheet': async (app) => {
    const page = await app.openConversation(withSheets())
    // `exact` keeps out tabs whose names merely contain this word.
    await page.getByRole('tab', { name: '시트', exact: true }).click()
    return showing(page, '합계')
  },

  'a side panel': async (app) => {
    const page = await app.openConversation(AT_WORK)
    // The panel is opened by dragging an entry beside the conversation, not by a click, so both
    // are on the page afterwards.
    await dragBeside(app.button(/^타모/))
    return showing(page, '이 PC에서 일해요')
  },

  'a sub-agent': async (app) => {
    const page = await openTabs(app, '백그라운드')
    // Searches only the main area, so a button of the same name elsewhere, such as in a list at
    // the side, cannot be clicked instead.
    await page.getByRole('main').getByRole('button', { name: '가격 비교' }).click()
    return showing(page, '보는 중이에요')
  },

  'the import from GitHub': async (app) => {
    // `AT_WORK` also answers `github.owners` and `github.repos`, which is where the awaited
    // 'me/shop' comes from.
    const page = await app.open(AT_WORK)
    await app.button('프로젝트 추가').click()
    await page.getByRole('menuitem', { name: 'GitHub에서 가져오기' }).click()
    return showing(page, 'me/shop')
  },

  'the folder list': async (app) => {
    // `onAsk` calls its listener at once with '/', as if a folder had been asked for, and returns
    // a function that does nothing for the end of the subscription. So the list opens without a
    // click. `list` gives the same single folder for any path.
    const script = `pelmoriaShell.folderList = {
      onAsk: (listener) => (listener('/'), () => {}),
      list: async (path) => ({ path, parent: null, folders: [{ name: '빵집', path: '/빵집' }] }),
    }`
    await app.open({}, { script, newPc: true })
    return showing(app.page, '빵집')
  },

  'the settings': async (app) => {
    // `state: 'ready'` with a next version gives the page an update that waits for a restart, next
    // to the blocked notifications from the same script.
    const page = await app.open(SETTINGS, { script: updaterAndNotices({ state: 'ready', next: '1.0.1' }) })
    // Opens the settings; the clicks after it unfold parts that are closed at first. All of them
    // come before the wait, because texts such as '하루 밀렸을 때', the end of a lesson's cue, are
    // looked for only once everything is open.
    await app.button(/사용 중/).click()
    await app.button(/^가게 .+ 켜짐/).click()
    await app.button('교훈 보기').click()
    await app.button('터미널 Claude에도 설치').click()
    await app.button('내 OAuth 클라이언트 쓰기 (고급)').click()
    return showing(
      page,
      '한도 닿음',
      'Gmail',
      '알림을 막고',
      '다시 시작해서',
      '낡음',
      '하루 밀렸을 때',
      '세금 장부',
      '내 폰',
      'x.invalid',
      '아침 브리핑 시각',
    )
  },

  'a required update': async (app) =>
    showing(
      await app.open({}, { script: updaterAndNotices({ state: 'error', required: true }) }),
      '업데이트가 필요해요',
    ),

  'the apps': async (app) => {
    // Both apps share their description and needs and differ in `installed`, so the page offers
    // one to install and one to remove.
    const about = { description: '설명', needs: ['키'] }
    const page = await app.open({
      'apps.list': () => ({
        apps: [
          { ...about, id: 'image', name: '그림', installed: false },
          { ...about, id: 'tax', name: '세금', installed: true },
        ],
      }),
    })
    // The order matters: the list has to open first. The answers above contain nothing but
    // `apps.list`, and 'unknown method' is the error expected from the attempt to install. The
    // removal stops at its question.
    for (const name of ['앱', '설치', '제거…']) await app.button(name).click()
    return showing(page, 'unknown method', '제거할까요?')
  },

  'the mail tab': async (app) => showing(await openMailTab(app), '읽지 못했어요', '자동 답장 초안'),

  'a thread of mail': async (app) => {
    const page = await openMailTab(app)
    // Opens the thread and then asks to delete the draft, but does not confirm. The question stays
    // open while the next click starts the editing, so both states are on the screen together.
    for (const name of [/밀가루 단가/, '지우기']) await app.button(name).first().click()
    await app.button('고치기').click()
    return showing(page, '단가표.csv', '이 초안을 지울까요?', '글꼴·서식은 빠져요')
  },

  'the automations': openAutomations,

  'the form of an automation': async (app) => {
    // Starts from the finished list, so the form opens for an automation that already has its
    // data.
    const page = await openAutomations(app)
    await app.button('고치기').click()
    return showing(page, '다른 일이 끝난 뒤')
  },

  'the cards of checks': async (app) => {
    // The first message carries its whole check in `meta`, and the awaited heading of its card
    // includes that check's title. The briefing has the same title as a Markdown heading in its
    // text.
    const messages = [
      message({
        id: 'c',
        text: '캐시 **3.2 GB**를 비웠어요.',
        meta: { kind: 'check', check: check('디스크 정리') },
      }),
      message({ id: 'b', text: '### 디스크 정리\n\n넉넉해요.', meta: { kind: 'briefing' } }),
    ]
    // These messages belong to `zun.history`, so the start page shows them and no project's
    // conversation is opened.
    const page = await app.open({ 'zun.history': () => conversation({ messages }) })
    return showing(page, '먼저 챙겨 드려요 · 디스크 정리', '아침 브리핑', '넉넉해요')
  },

  'the office with a picked seat': async (app) => {
    const page = await openOffice(app)
    // The name of a seat has the title first and the state second. The awaited text is a detail
    // that appears once the seat is picked.
    await app.button('가격표 고치기 · 승인 기다림').click()
    return showing(page, '가격을 다시 셌어요')
  },

  'the office as a list': async (app) => {
    const page = await openOffice(app)
    // The office changes to a list in a narrow window. The list names the state before the title,
    // the reverse of a seat's name, so the wait below cannot be met by a seat that is still there.
    await page.setViewportSize({ width: 900, height: 900 })
    return showing(page, '승인 기다림 · 가격표 고치기')
  },

  'the office beside a conversation': async (app) => {
    const page = await openOffice(app)
    // Goes through a desk to a conversation first, and only then opens the office in a tab beside
    // it.
    await app.button(/타모 책상/).click()
    await page.getByRole('tab', { name: '오피스' }).click()
    return showing(page, '옆자리 승인 기다림')
  },

  'the cards of the mail autopilot': async (app) => {
    // The details that a card can display about the mail. Only one of the two approvals below gets
    // them.
    const show = {
      accountLabel: '가게',
      accountEmail: 'shop@bakery.example',
      to: 'sujin@dalbit.example',
      from: '이수진 <sujin@dalbit.example>',
      subject: '금요일 식빵',
      summary: '금요일 아침에 식빵 20개를 받을 수 있는지 물어요.',
      category: '답장 필요',
      threadId: 't',
    }
    // What both approvals share: the account, the message, the version of the draft and its text.
    const draft = {
      accountId: 'shop',
      messageId: 'm',
      draftVersion: 1,
      body: '안녕하세요.\n\n준비해 둘게요.',
    }
    const summary = "메일 '가게'(shop@bakery.example)에서 sujin@dalbit.example에게 답장을 보낼까요?"
    // Two cards of one tool, hence the explicit ids; without them both would be 'mail:reply'. The
    // first has its details and a summary, and the second has neither and keeps the default
    // summary '할 일'.
    const approvals = [
      approval('mail:reply', { ...draft, show }, { id: 'whole', summary }),
      approval('mail:reply', draft, { id: 'bare' }),
    ]
    // The asterisks are part of the test: `showing` waits for '**단수** 안내' with them, so text from
    // a mail has to appear as it is and not as bold type. The cards of checks, in contrast, are
    // given Markdown.
    const text = '새 메일 1통 — 일정 1\n· [가게] 관리실 — **단수** 안내: 수요일 새벽이에요.'
    const page = await app.open({
      'zun.history': () => conversation({ messages: [message({ text, meta: { kind: 'mail' } })], approvals }),
      'mail.updateDraft': refuse,
    })
    // The preview is opened with the first matching button and the editing with the last. The
    // original draft can thus stay readable while the other text is changed, and the refused save
    // adds its error.
    await app.button('답장 초안 보기').first().click()
    await app.button('고치기').last().click()
    await page.getByLabel('답장 초안 고치기').fill('아니요')
    await app.button('고친 초안 저장').click()
    return showing(
      page,
      '**단수** 안내',
      '준비해 둘게요',
      'Gmail에서 열기',
      '초안을 고치지 못했어요 · 디스크가',
    )
  },

  'the dispatch screen': async (app) => {
    // Shared by the paired agents and the one that still waits to be paired, which has a name and
    // a time of expiry of its own.
    const identity = {
      name: '부산 지점',
      os: 'windows',
      version: '0.1.0',
      fingerprint: '4F2A-91C0-77DE-0B13',
    }
    // Online but switched off at its own place, which are two separate facts here. The second
    // agent is a copy that has been revoked.
    const agent: DispatchAgent = {
      ...identity,
      id: 'a1',
      state: 'active',
      online: true,
      pairedAt: 1,
      revokedAt: null,
      lastSeen: 1,
      off: true,
      actions: ['events.recent', 'app.logs'],
      choices: { hosts: [], services: [], apps: [] },
      allowError: null,
    }
    // A second attempt that has reported back: it asked for 20 lines and the result has 20. Its
    // copy in the list failed with `off_here`, the case to which the awaited '현장에서 꺼 둬서 하지 않았어요'
    // belongs.
    const order: DispatchOrder = {
      id: 'o1',
      agent: 'a1',
      action: 'app.logs',
      args: { app: 'pos', lines: 20 },
      state: 'reported',
      created: 1,
      updated: 1,
      deadline: 1,
      result: { lines: Array(20).fill('09:03 첫 주문') },
      error: null,
      note: null,
      attempt: 2,
      retryOf: 'o0',
    }
    // `dispatch` has to be listed as installed, since the first click below is on its entry. The
    // pairing code expires 600,000 ms, or ten minutes, after it is asked for, so it is still valid
    // when the screen is looked at. A fixed time like the others would be long past.
    const page = await app.open({
      'apps.list': () => ({
        apps: [{ id: 'dispatch', name: '지시함', description: '', needs: [], installed: true }],
      }),
      'dispatch.list': () => ({
        central: null,
        agents: [agent, { ...agent, id: 'a2', name: '옛 지점', state: 'revoked', revokedAt: 1 }],
        pending: [{ ...identity, id: 'a3', name: '대구 지점', at: 1, expiresAt: 2 }],
        orders: [order, { ...order, id: 'o2', state: 'failed', error: 'off_here', attempt: 1 }],
      }),
      'dispatch.pairCode': () => ({
        code: 'K7Q2-9XMA',
        expiresAt: Date.now() + 600_000,
        central: '9B10-5C7E',
      }),
    })
    for (const name of ['지시함', '에이전트 추가']) await app.button(name).click()
    return showing(page, 'K7Q2-9XMA', '현장에서 꺼 둬서 하지 않았어요')
  },

  "the morning card and a teammate's message": async (app) => showing(await app.open(COORDINATING), '4일째'),

  'the decision box': async (app) => {
    const page = await app.open(COORDINATING)
    // Matches only the start of the name, so a number after it does no harm.
    await app.button(/^결정함/).click()
    return showing(page, '까지 미뤘어요')
  },

  'the radar': async (app) => {
    const page = await openRadar(app)
    // The `^` matters here: the button '비밀 보관함', which `openVault` uses, contains the same word
    // but does not start with it.
    await app.button(/^보관함/).click()
    return showing(page, '간판')
  },

  'the radar with a conversation': async (app) => {
    const page = await openRadar(app)
    // Opens the conversation from the keyboard: `press` focuses the entry and sends Enter.
    await app.button('메뉴 · 가게 · 나를 기다림').press('Enter')
    return showing(page, '내 결정')
  },

  'the menu of computers': async (app) => {
    const page = await app.openConversation(COORDINATING)
    // Typing '@' opens the menu, and nothing is sent. The region limits the search to the text
    // field of this one project.
    await page.getByRole('region', { name: '가게', exact: true }).getByRole('textbox').fill('@')
    return showing(page, '꺼져 있어요')
  },

  'the vault with its form': async (app) => {
    const page = await openVault(app)
    // Only opens the form. The login from `openVault` stays in the list behind it.
    await app.button('로그인 추가').click()
    return showing(page, '인증 앱 키 더하기')
  },

  'the import into the vault': async (app) => {
    const page = await openVault(app)
    // A header and one row, built in memory so that no file is needed. The row's site, a.example,
    // is not that of the stored login, so it counts as new.
    const buffer = Buffer.from('url,id,pw\na.example,me,hunter2')
    // Playwright can give a file to an input that is hidden, so no file dialog opens. The selector
    // finds the input by the start of its list of accepted types.
    await page.locator('input[accept^=".csv"]').setInputFiles({ name: 'a.csv', mimeType: 'text/csv', buffer })
    return showing(page, '새로 넣을 로그인')
  },

  'a question before a deletion': async (app) => {
    const page = await openVault(app)
    // Stops at the question. The deletion is never confirmed, so it needs no answer here.
    await app.button('shop 삭제').click()
    return showing(page, '지울까요?')
  },

  'the team chat before a sign-in': async (app) => {
    // The sign-in is offered inside the team chat and fails with the error of `refuse`, so the
    // screen shows the offer together with its failure.
    const page = await app.open({ 'auth.signIn': refuse })
    for (const name of ['팀 채팅', 'pelmoria에 로그인']) await app.button(name).click()
    return showing(page, '디스크가')
  },

  'the tax year': async (app) => showing(await openTaxTab(app, '현황'), '확인을 기다려요'),

  'the tax ledger': async (app) => showing(await openTaxTab(app, '내역'), 'AI가 읽음'),

  'the tax plan': async (app) => {
    const page = await openTaxTab(app, '계산해 보기')
    // The page works on what is entered here, so the field and the button come before the wait for
    // the results.
    await page.getByRole('textbox', { name: '업종' }).fill('우주')
    await app.button(/^간편장부 기장/).click()
    return showing(page, '일부만', '복식부기 의무 기준', '사업 수입')
  },

  'the business cards': async (app) => showing(await openBusinessCards(app), '박서준'),

  'a business card that was just read': async (app) => {
    const page = await openBusinessCards(app)
    // The photo is taken on the open page of cards. The awaited text tells which reader was used,
    // and it appears only after the reading.
    await takePhoto(page)
    return showing(page, 'CLOVA가 읽었어요')
  },

  'a business card about to be removed': async (app) => {
    const page = await openBusinessCards(app)
    // The card has to be open before its delete button can be clicked. As with the vault, the
    // screen ends at the question.
    for (const name of [/^박서준/, '지우기']) await app.button(name).click()
    return showing(page, '이 명함을 지울까요?')
  },

  'the setup of the business cards': async (app) => {
    // Uses the answers directly instead of `openBusinessCards`, because the setup is reached
    // through the list of apps and not through the cards.
    const page = await app.open(CARD_ANSWERS)
    await app.button('앱').click()
    return showing(page, 'CLOVA 키가 들어 있어요')
  },

  'the team chat': async (app) => {
    const page = await openTeamChat(app)
    // Opens the form for an invitation and submits it without typing a link. 'GitHub ben' comes
    // from the member list in the room helpers, so the people and the failed entry are visible
    // together.
    for (const name of ['초대 링크로 들어가기', '들어가기']) await app.button(name).click()
    return showing(page, 'GitHub ben', '기한이 지났어요')
  },

  'a room in the team chat': async (app) => {
    const page = await openTeamChat(app)
    // Stays in the small view, whereas `openRoom` goes on to the large one. '입력하고 있어요' comes from
    // the typing event that answers the page's watch.
    await app.button(/^빵집/).click()
    return showing(page, '할까요?', '입력하고 있어요')
  },

  'a room': async (app) => showing(await openRoom(app), '할까요?', 'PC 꺼짐', '불러오지 못했어요'),

  "a room's document": async (app) => {
    const page = await openRoom(app)
    // First the room's list of documents, then the minutes. '정한 것' is a heading in their body, so
    // it shows that the document itself is open and not just its title.
    for (const name of ['문서', /^월요일 회의/]) await app.button(name).click()
    return showing(page, '정한 것')
  },

  "a phone's list with its rooms": async (app) => {
    const page = await openOtherPc(app, inRooms(app))
    // The window is made as small as a phone only after the other PC is open, so the helper works
    // at the usual size. 'GitHub team/shop' is the repository of the project room.
    await page.setViewportSize(PHONE)
    await app.button('대화').click()
    return showing(page, 'GitHub team/shop')
  },

  'mods around a chat and in its rail': async (app) => {
    const page = await app.open(modAnswers(Object.values(MODS)))
    // A slash in the message box brings up the suggestions. They are awaited by role, because
    // their texts depend on the mods.
    await app.messageBox().fill('/')
    await page.getByRole('option').first().waitFor()
    return showing(page, '이 모드가 받는 데이터')
  },

  'the mods and skills in the settings': async (app) => {
    const page = await app.open(modAnswers(Object.values(MODS)))
    await app.button(/사용 중/).click()
    // Waits for the skills separately, so that the section further down has been drawn before the
    // button of the mods is looked for.
    await page.getByText('내가 설치한 스킬').waitFor()
    return showing(page, '모두 끄기')
  },

  "another PC's mods": async (app) => {
    const page = await openOtherPc(app, modAnswers(Object.values(MODS)))
    await page.setViewportSize(PHONE)
    await app.button('모드 켤까요?').click()
    // `exact` is needed for such a short word: names like '모드 켤까요?', clicked just before, contain
    // it.
    await page.getByRole('dialog').getByRole('button', { name: '모드', exact: true }).click()
    return showing(page, '이 모드가 받는 데이터')
  },

  'the choice of the PC': async (app) => {
    const page = await openWithOtherPcs(app)
    // Picks the computer that is switched off, so the choice ends in a notice and not in a
    // connection.
    await pickPc(app, '옛 PC')
    return showing(page, '꺼져 있어요')
  },

  'a pairing that this PC asks for': async (app) => {
    const page = await openWithOtherPcs(app)
    // This computer can be reached but has not allowed the connection yet, so the page shows the
    // code for the pairing.
    await pickPc(app, '작업실 PC')
    return showing(page, '042 917')
  },

  'a pairing that a device asks for': async (app) => {
    const page = await app.open()
    // The request comes from outside, so it is told to a page that is already open. The code is
    // sent as '042917' and awaited as '042 917': the page splits it into two groups of three.
    await app.tell({
      type: 'remote.pairing',
      request: { id: 'p', label: '내 폰', code: '042917', expiresAt: 0 },
    })
    return showing(page, '042 917')
  },

  "another PC's assistant": (app) => openOtherPc(app),

  "another PC's list": async (app) => {
    const page = await openOtherPc(app, AT_WORK)
    await page.setViewportSize(PHONE)
    // Looks only in the phone's row of tabs, since the word can also be the name of a button
    // elsewhere. '주문', awaited below, is the second conversation of `AT_WORK`.
    await page.locator('[data-phone-tabs]').getByRole('button', { name: '대화' }).click()
    await app.button('가게').click()
    return showing(page, '주문')
  },

  "another PC's settings": async (app) => {
    const page = await openOtherPc(app)
    await app.button(/사용 중/).click()
    return showing(page, '사무실 PC 연결')
  },

  'a PC that took its permission back': async (app) => {
    const page = await openOtherPc(app)
    // The permission is lost while the other PC is open. The state is told after the opening,
    // because opening needs a working connection.
    await tellConnection(app, 'needs-approval')
    return showing(page, '다시 허락 요청')
  },

  ...CANVAS_SCREENS,
  ...SLIDES_SCREENS,
  ...SLIDE_EDITOR_SCREENS,
  ...APP_SETUP_SCREENS,
  ...CHAT_MEDIA_SCREENS,
  ...GENERATION_SCREENS,
  ...TIMELINE_SCREENS,

  ...MEETING_SCREENS,

  'the approval pop-up': async (app) => {
    // Two cards with the same command under different ids, so the pop-up has more than one to
    // show.
    const cards = ['a', 'b'].map((id) => ({
      approval: { ...COMMAND, id },
      where: { project: '가게', title: '메뉴' },
    }))
    // Sets the whole shell object, whereas the other scripts here add to an existing one. The
    // cards are written into the script as JSON because it runs in the page, where the test's
    // variables do not exist.
    const script = `globalThis.pelmoriaShell = {
      approvalPopup: { cards: async () => ${JSON.stringify(cards)}, onCards: () => () => {}, size: () => {} },
    }`
    // `addInitScript` affects only pages loaded after it, so it is passed as `prepare`. The
    // awaited text is the command from `COMMAND`.
    return showing(
      await app.openBuilt('popup.html', { prepare: async (page) => void (await page.addInitScript(script)) }),
      'cp a b',
    )
  },

  'a panel window': async (app) => {
    // The window learns from `self` that it is a panel, and for which tool and conversation. It
    // therefore shows the document without a click on a tab.
    const script = `pelmoriaShell.panels = { self: async () => ({ tool: 'doc', sessionKey: 's1', title: '가게' }) }`
    return showing(await app.open(withDocs(twoDocs()), { script, newPc: true }), '패널로 돌려놓기', '포스터')
  },
}
